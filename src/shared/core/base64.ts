/** Encodes the text as UTF-8 first, because `btoa` throws on characters outside of Latin-1. */
export function encodeBase64(text: string): string {
  return bytesToBase64(new TextEncoder().encode(text));
}

export function bytesToBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}

export function base64ToBytes(value: string): Uint8Array {
  return Uint8Array.from(atob(value), (letter) => letter.charCodeAt(0));
}

/**
 * Decodes a host code. Servers send them in base64 or plain, without saying which. A value is returned
 * unchanged if it is a number or doesn't decode to valid text. A plain code such as "US01" can still be
 * mistaken for base64.
 */
export function decodeHostCode(value: string): string {
  if (/^\d*$/.test(value) || !/^(?:[\w+/]{4})*(?:[\w+/]{2}==|[\w+/]{3}=)?$/.test(value))
    return value;
  try {
    const decoded = new TextDecoder("utf-8", { fatal: true }).decode(base64ToBytes(value));
    return /\p{Cc}/u.test(decoded) ? value : decoded;
  } catch {
    return value;
  }
}
