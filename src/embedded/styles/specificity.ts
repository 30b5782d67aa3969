/**
 * Returns a selector that matches all elements and has the specificity of this many ids. It gives a rule
 * precedence over those of the page.
 */
const specificitySelector = (ids: number) => `:not(${"#_".repeat(ids)})`;

/** For the rules that reset the page's styles inside the views. */
export const BASE_SPECIFICITY = specificitySelector(4);

/** For the views' own styles, which must take precedence over the reset. */
export const VIEW_SPECIFICITY = specificitySelector(5);
