/** Clients send some codes as base64. Codes may hold any letter, so it is their UTF-8 that counts. */
export function encodeHostCode(hostCode: string): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(hostCode)));
}

/** Nothing for a text that is not encoded. */
export function decodeHostCode(encoded: string): string | undefined {
  try {
    const bytes = Uint8Array.from(atob(encoded), (letter) => letter.charCodeAt(0));
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
