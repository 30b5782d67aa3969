/** A text as lists compare it with what is typed, whatever the capitals and accents of both. */
export function fold(text: string): string {
  return text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();
}
