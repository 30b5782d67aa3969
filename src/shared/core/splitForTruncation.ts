const LAST_WORD = /^(.{6,})(\s\S{2,9})$/su;
/**
 * The end of a name without spaces. It never separates a combining mark from its letter, as in Thai, or
 * connected Arabic letters.
 */
const LAST_LETTERS = /^(.{6,})(?<!\p{M})([^\p{M}\p{Script=Arabic}].{5,})$/su;

/**
 * Splits a name into `text` and `end`. If there is no room, views shorten only `text`, because long names
 * often differ only at the end. Line breaks become spaces.
 */
export function splitForTruncation(name: string): { readonly text: string; readonly end: string } {
  const line = name.replace(/\s+/g, " ");
  const [, text = line, end = ""] = LAST_WORD.exec(line) ?? LAST_LETTERS.exec(line) ?? [];
  return { text, end };
}
