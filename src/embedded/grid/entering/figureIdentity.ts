import { format } from "../../../shared/text/texts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { isEditable } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import {
  type CellMember,
  type FocusStep,
  findCellMember,
  findGroupingLevel,
  focusPathOf,
  keyDimensionOf,
  memberSideOf,
} from "../members/cellMember.ts";
import { findHeader } from "../state/findHeader.ts";

/** Returns the member and the measure of a cell, as the server expects them with an entered figure. */
export function figureIdentityOf(grid: GridWidget, cell: GridCell) {
  const side = memberSideOf(grid, "dateTime");
  const focusPath = focusPathOf(grid, cell, side);
  const member = findCellMember(grid, cell, side);
  return {
    focusId: member.hostcode,
    focusPath,
    ...(focusPath ? {} : buildFocusWithoutPath(grid, member)),
    measureName: findMeasureName(grid, cell, side),
  };
}

/**
 * The maximum length of a text that a message repeats, in characters. Users may paste all cells of a
 * spreadsheet.
 */
const MAX_SHOWN_LENGTH = 30;

/** Returns a message such as "12 was not saved for France." */
export function makeUnsavedFigureMessage(
  grid: GridWidget,
  cell: GridCell | undefined,
  text: string,
) {
  const name = cell ? findMemberName(cell) : grid.host.widgetRecord.get("title");
  const start = text.length > MAX_SHOWN_LENGTH ? `${text.slice(0, MAX_SHOWN_LENGTH)}…` : text;
  return format(getResourceText("FIGURE_NOT_SAVED"), String(name ?? ""), start);
}

/**
 * Returns the name of the member to which the cell belongs. It is in the row or, if the measures are rows, in
 * the column.
 */
function findMemberName({ line, def }: GridCell): unknown {
  return isEditable(def) ? line.row?.member : def.headerName;
}

/** Returns the server's name of the measure to which the cell belongs. */
function findMeasureName({ state }: GridWidget, { def, line }: GridCell, side: "row" | "column") {
  const { columns, rows } = state.gridData;
  const isOfColumn = side === "row";
  const key = isOfColumn ? def.colId : String(line.row?.["member-field"]);
  const structures = isOfColumn ? [columns, rows] : [rows, columns];
  return findHeader(key, ...structures)?.userDefinedVariableName;
}

/** Whether the grid contains one of these measures, in its columns or rows. */
export function containsMeasure({ state }: GridWidget, names: ReadonlySet<unknown>): boolean {
  const { columns, rows } = state.gridData;
  const headers = [columns, rows].flatMap((side) => Object.values(side?.headerMap ?? {}));
  return headers.some(({ userDefinedVariableName }) => names.has(userDefinedVariableName));
}

/**
 * Returns the id and path for a cell that belongs to a line item or a date. These are not members and have no
 * path, but the server expects one.
 */
function buildFocusWithoutPath(grid: GridWidget, { memberName, dates }: CellMember) {
  const groupingLevel = findGroupingLevel(grid, 1);
  const isLineItem = groupingLevel?.byType === "lineItem";
  const hostCode = isLineItem ? memberName : dates?.[0];
  if (hostCode === undefined) return {};
  const focusPath: readonly FocusStep[] = [{ hostCode, keyDim: keyDimensionOf(grid, 1) }];
  return { focusId: hostCode, focusPath };
}
