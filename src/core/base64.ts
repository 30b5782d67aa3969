/** The base64 of a text's UTF-8 bytes: `btoa` alone refuses any letter beyond Latin. */
export function encodeBase64(text: string): string {
  const bytes = new TextEncoder().encode(text);
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
}
