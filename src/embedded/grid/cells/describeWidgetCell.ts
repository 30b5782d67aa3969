import { sanitizeStyle } from "../../../shared/grid-cells/sanitizeStyle.ts";
import { formatNumber } from "../../text/pageTexts.ts";
import { isEditable, isMemberColumn } from "../columns/ColumnDef.ts";
import type { GridColumn } from "../columns/GridColumns.ts";
import { readCellValue } from "../columns/rowHeaders.ts";
import type { GridLine } from "../rows/GridLine.ts";
import type { TotalsRow } from "../rows/listTotals.ts";
import type { HeaderStructure, ServerRow } from "../state/serverGrid.ts";
import { readSparklinePoints } from "./sparklines.ts";
import type { Sparkline, WidgetCellLook } from "./WidgetCellLook.ts";

interface GridContext {
  readonly rowHeaders: HeaderStructure;
  canOpen(line: GridLine): boolean;
}

const INDENT_PX = 16;
/** The width of the arrow that expands a row. */
const ARROW_PX = 18;
/** The width of the checkbox before a name, with its margins. */
const CHECKBOX_PX = 22;
const PADDING_PX = 6;

/**
 * Returns the content and style of a cell, except in rows of totals. Returns undefined if the row has not
 * loaded yet.
 */
export function describeWidgetCell(
  line: GridLine,
  column: GridColumn,
  context: GridContext,
): WidgetCellLook | undefined {
  const { row } = line;
  if (!row) return undefined;
  const { def } = column;
  const look = describeValue(row, column, context.rowHeaders);
  if (isEditable(def)) return { ...look, className: "is-for-figures" };
  if (def.kind !== "member")
    return def.kind === "sparkline" ? addSparkline(row, column, look) : look;
  const canOpen = context.canOpen(line);
  const control = def.hasChildRows && !canOpen ? ARROW_PX : 0;
  // Rows below an expanded one have no checkbox. Indent their names by its width. Otherwise, they would start
  // further left than the name of the expanded row.
  const box =
    line.isChecked === undefined && line.topLevelLine.isChecked !== undefined ? CHECKBOX_PX : 0;
  const start = PADDING_PX + (line.level - 1) * INDENT_PX + control + box;
  const memberControls = {
    isExpanded: canOpen ? line.isExpanded : undefined,
    isChecked: line.isChecked,
    hasMenu: false,
    hasCheckedTotalsButton: false,
  };
  return { ...look, style: `padding-inline-start:${start}px;${look.style}`, memberControls };
}

/**
 * Returns the content and style of a cell in a row of totals. The first cell also gets a menu in which the
 * user chooses the visible totals.
 */
export function describeTotalsCell(
  row: TotalsRow,
  column: GridColumn,
  rowHeaders: HeaderStructure,
): WidgetCellLook {
  const look = describeValue(row, column, rowHeaders);
  const { colId, kind } = column.def;
  if (kind === "sparkline") return addSparkline(row, column, look);
  if (!isMemberColumn(colId)) return look;
  const hasCheckedTotalsButton = row.showSubtotalIcon === true;
  const memberControls = {
    isExpanded: undefined,
    isChecked: undefined,
    hasMenu: true,
    hasCheckedTotalsButton,
  };
  return { ...look, memberControls };
}

function describeValue(
  row: ServerRow,
  { def }: GridColumn,
  headers: HeaderStructure,
): WidgetCellLook {
  const value = readCellValue(row, def);
  const isBarcode = def.kind === "barcode" && Boolean(value);
  const style = readCellStyle(row, def.colId, def, headers);
  const text = typeof value === "number" ? formatNumber(value) : joinLines(value);
  return { text, className: "", style, ...(isBarcode && { isBarcode }) };
}

/** Replaces line breaks with spaces, because a row has room for only one line. */
export function joinLines(name: unknown): string {
  return String(name ?? "").replace(/\s*\n\s*/g, " ");
}

type Styled = Pick<GridColumn["def"], "color" | "header">;

/**
 * Returns the style that the server has sent for the cell or, if there is none, the colour of its column.
 * Cells in totals only have a style if highlighting is switched on for them.
 */
function readCellStyle(
  row: ServerRow,
  field: string,
  { color, header }: Styled,
  headers: HeaderStructure,
): string {
  // Read the header directly. `findHeader` would be too slow for each cell that is drawn.
  const isSum = headers.headerMap?.[row.rowId ?? ""]?.headerSubType === "totalData";
  if (isSum && !header.coloredRanges?.highlightTotalsAndAveragesCells) return "";
  const own = row[`${field}_inlineStyle`];
  if (own) return sanitizeStyle(String(own));
  return color ? sanitizeStyle(`color:${color}`) : "";
}

/**
 * The data of small charts that were drawn before, because scrolling draws the same cells again and again.
 * Each change of a column creates a new `GridColumn`, so the data is never outdated.
 */
const decodedSparklines = new WeakMap<ServerRow, WeakMap<GridColumn, Sparkline | undefined>>();

function addSparkline(row: ServerRow, column: GridColumn, look: WidgetCellLook) {
  const known = decodedSparklines.get(row) ?? new WeakMap<GridColumn, Sparkline | undefined>();
  decodedSparklines.set(row, known);
  if (!known.has(column)) {
    const { def, width } = column;
    const points = readSparklinePoints(row[def.colId]);
    known.set(column, points && { points, options: def.header.sparkLineOptions ?? {}, width });
  }
  return { ...look, text: "", sparkline: known.get(column) };
}
