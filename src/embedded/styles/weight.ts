/** More than the selectors of pages have. Each selector of ours gets as many, which no element has. */
const IDS = 5;

/** Is true of each element. */
export const OUTWEIGHING = `:not(${"#_".repeat(IDS)})`;
