/** The sizes that the layout of grids and their style sheets share, in pixels. */
export const FONT_SIZE = 12;
export const ROW_HEIGHT = 22;
/** On either side of a text. */
export const CELL_PADDING = 8;
/**
 * The arrow replaces the padding before a name that can be expanded. The names below it are indented by the
 * same width.
 */
export const ARROW_WIDTH = 22;
/** The room for the icon after a value that is marked as good or bad. */
export const SIGN_WIDTH = 15;
/** The room for the arrow in the header by which the grid is sorted. */
export const SORT_ARROW_WIDTH = 11;

/** The sizes above, as custom properties for the style sheets. */
export const SIZE_PROPERTIES = {
  "--font-size": `${FONT_SIZE}px`,
  "--row-height": `${ROW_HEIGHT}px`,
  "--cell-padding": `${CELL_PADDING}px`,
  "--arrow-width": `${ARROW_WIDTH}px`,
  "--sign-width": `${SIGN_WIDTH}px`,
  "--sort-arrow-width": `${SORT_ARROW_WIDTH}px`,
};
