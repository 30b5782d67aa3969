/** All sizes in this file are in pixels. The style sheets use them, too. */
export const FONT_SIZE = 12;
export const ROW_HEIGHT = 22;
/** The space on both sides of a text. */
export const CELL_PADDING = 8;
/**
 * The arrow of a name that can be expanded, including the padding before the name. The names below are
 * indented by the same width.
 */
export const ARROW_WIDTH = 22;
/** The room for the icon after a value that is marked as good or bad. */
export const ICON_WIDTH = 15;
/** The room for the arrow in a header that shows the sort order. */
export const SORT_ARROW_WIDTH = 11;

/** The sizes in this file, as custom properties for the style sheets. */
export const SIZE_PROPERTIES = {
  "--font-size": `${FONT_SIZE}px`,
  "--row-height": `${ROW_HEIGHT}px`,
  "--cell-padding": `${CELL_PADDING}px`,
  "--arrow-width": `${ARROW_WIDTH}px`,
  "--sign-width": `${ICON_WIDTH}px`,
  "--sort-arrow-width": `${SORT_ARROW_WIDTH}px`,
};
