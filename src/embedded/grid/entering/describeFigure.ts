import { format } from "../../../shared/text/texts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { isEditable } from "../columns/ColumnDef.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import {
  type CellMember,
  type FocusStep,
  findSelectedBy,
  focusPathOf,
  keyDimensionOf,
  memberOf,
  sideOf,
} from "../members/cellMember.ts";
import { findHeader } from "../state/findHeader.ts";

/** Returns the member and the measure of a figure, as the server expects them. */
export function describeFigure(grid: GridWidget, place: GridPlace) {
  const side = sideOf(grid, "dateTime");
  const focusPath = focusPathOf(grid, place, side);
  const member = memberOf(grid, place, side);
  return {
    focusId: member.hostcode,
    focusPath,
    ...(focusPath ? {} : nameWithoutPath(grid, member)),
    measureName: findMeasure(grid, place, side),
  };
}

/** No figure is longer than this, but users may paste all cells of a spreadsheet. */
const MOST_SIGNS = 30;

/** Returns the message that a figure was not saved. */
export function describeUnsaved(grid: GridWidget, place: GridPlace | undefined, text: string) {
  const name = place ? nameMember(place) : grid.host.widgetRecord.get("title");
  const start = text.length > MOST_SIGNS ? `${text.slice(0, MOST_SIGNS)}…` : text;
  return format(getResourceText("FIGURE_NOT_SAVED"), String(name ?? ""), start);
}

/** If the measures are rows, the members are columns. */
function nameMember({ line, def }: GridPlace): unknown {
  return isEditable(def) ? line.row?.member : def.headerName;
}

/** Returns the name of the variable that the figure belongs to. */
function findMeasure({ state }: GridWidget, { def, line }: GridPlace, side: "row" | "column") {
  const { columns, rows } = state.gridData;
  const isOfColumn = side === "row";
  const key = isOfColumn ? def.colId : String(line.row?.["member-field"]);
  const structures = isOfColumn ? [columns, rows] : [rows, columns];
  return findHeader(key, ...structures)?.userDefinedVariableName;
}

/** Whether the grid contains one of these variables, in its columns or rows. */
export function hasMeasure({ state }: GridWidget, names: ReadonlySet<unknown>): boolean {
  const { columns, rows } = state.gridData;
  const headers = [columns, rows].flatMap((side) => Object.values(side?.headerMap ?? {}));
  return headers.some(({ userDefinedVariableName }) => names.has(userDefinedVariableName));
}

/** Line items and dates are not members and have no path, but the server expects one. */
function nameWithoutPath(grid: GridWidget, { memberName, dates }: CellMember) {
  const selectedBy = findSelectedBy(grid, 1);
  const isLineItem = selectedBy?.byType === "lineItem";
  const hostCode = isLineItem ? memberName : dates?.[0];
  if (hostCode === undefined) return {};
  const focusPath: readonly FocusStep[] = [{ hostCode, keyDim: keyDimensionOf(grid, 1) }];
  return { focusId: hostCode, focusPath };
}
