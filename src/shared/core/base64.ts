/** The base64 of a text's UTF-8 bytes: `btoa` alone refuses any letter beyond Latin. */
export function encodeBase64(text: string): string {
  return encodeBytes(new TextEncoder().encode(text));
}

export function encodeBytes(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}

export function decodeBytes(value: string): Uint8Array {
  return Uint8Array.from(atob(value), (letter) => letter.charCodeAt(0));
}

/**
 * Host codes may arrive as base64 or as they are, and nothing tells which. What decodes to no
 * sound text was none, and numbers never are; but a plain code of four letters that the client has
 * not sent itself can still be taken for base64.
 */
export function decodeBase64(value: string): string {
  if (/^\d*$/.test(value) || !/^(?:[\w+/]{4})*(?:[\w+/]{2}==|[\w+/]{3}=)?$/.test(value))
    return value;
  try {
    const decoded = new TextDecoder("utf-8", { fatal: true }).decode(decodeBytes(value));
    return /\p{Cc}/u.test(decoded) ? value : decoded;
  } catch {
    return value;
  }
}
