/** What can become a number while it is typed. */
const TYPED = /^-?[\d,]*(\.\d*)?$/;

/** With commas between the thousands of its whole part. */
export function groupThousands(text: string): string {
  const [whole = "", ...decimals] = text.replaceAll(",", "").split(".");
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...decimals].join(".");
}

/** What was typed or pasted, as it is shown; undefined for what can't be part of a number. */
export function readTyped(text: string): string | undefined {
  const trimmed = text.trim();
  return TYPED.test(trimmed) ? groupThousands(trimmed) : undefined;
}

/** A sign or a point alone is none yet. */
export function isAmount(text: string): boolean {
  return /\d/.test(text);
}
