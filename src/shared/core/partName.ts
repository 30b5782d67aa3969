const LAST_WORD = /^(.{6,})(\s\S{2,9})$/su;
/** Marks stay with their letters, as in Thai, and Arabic letters hang together. */
const LAST_LETTERS = /^(.{6,})(?<!\p{M})([^\p{M}\p{Script=Arabic}].{5,})$/su;

/**
 * Long names often differ at their end alone, so it is the middle that gives way. All stands on one line,
 * also of a name that was entered on several.
 */
export function partName(name: string): { readonly text: string; readonly end: string } {
  const line = name.replace(/\s+/g, " ");
  const [, text = line, end = ""] = LAST_WORD.exec(line) ?? LAST_LETTERS.exec(line) ?? [];
  return { text, end };
}
