/** The ids of an element that doesn't exist: true of all others, and heavier than a page's selectors. */
const weigh = (ids: number) => `:not(${"#_".repeat(ids)})`;

/** For the rules that undo what the page says. */
export const BASE_WEIGHT = weigh(4);

/** For all other styles of the views. */
export const WEIGHT = weigh(5);
