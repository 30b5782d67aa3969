/**
 * Returns a selector that matches all elements and has the specificity of this many ids. With it, a rule wins
 * over those of the page.
 */
const specificitySelector = (ids: number) => `:not(${"#_".repeat(ids)})`;

/** For the rules that reset the page's styles. */
export const BASE_SPECIFICITY = specificitySelector(4);

/** For all other styles of the views. */
export const VIEW_SPECIFICITY = specificitySelector(5);
