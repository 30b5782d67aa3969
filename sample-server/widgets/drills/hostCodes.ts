/**
 * Returns the code in base64, as clients send some codes. Codes may contain any character, so this uses
 * UTF-8.
 */
export function encodeHostCode(hostCode: string): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(hostCode)));
}

/** Returns undefined if the text can't be decoded. */
export function decodeHostCode(encoded: string): string | undefined {
  try {
    const bytes = Uint8Array.from(atob(encoded), (letter) => letter.charCodeAt(0));
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
