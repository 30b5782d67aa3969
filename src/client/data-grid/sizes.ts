/** The sizes that the layout of grids and their style sheets share, in pixels. */
export const FONT_SIZE = 12;
export const ROW_HEIGHT = 22;
/** On either side of a text. */
export const CELL_PADDING = 8;
/** Takes the place of the padding before a name that can be expanded, and before those below it. */
export const ARROW_WIDTH = 22;
/** Behind a value that is marked as good or bad. */
export const SIGN_WIDTH = 15;
/** Behind the header that a grid is sorted by. */
export const SORT_ARROW_WIDTH = 11;

/** The same sizes for the style sheets. */
export const SIZE_PROPERTIES = {
  "--font-size": `${FONT_SIZE}px`,
  "--row-height": `${ROW_HEIGHT}px`,
  "--cell-padding": `${CELL_PADDING}px`,
  "--arrow-width": `${ARROW_WIDTH}px`,
  "--sign-width": `${SIGN_WIDTH}px`,
  "--sort-arrow-width": `${SORT_ARROW_WIDTH}px`,
};
