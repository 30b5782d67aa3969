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

/** What a figure is about, as the server is told. */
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

/** No figure is longer. The cells of a whole sheet may have been pasted in its place. */
const MOST_SIGNS = 30;

/** Tells the user which figure is lost. */
export function describeUnsaved(grid: GridWidget, place: GridPlace | undefined, text: string) {
  const name = place ? nameMember(place) : grid.host.widgetRecord.get("title");
  const start = text.length > MOST_SIGNS ? `${text.slice(0, MOST_SIGNS)}…` : text;
  return format(getResourceText("FIGURE_NOT_SAVED"), String(name ?? ""), start);
}

/** Where the measure has a row, its member has the column. */
function nameMember({ line, def }: GridPlace): unknown {
  return isEditable(def) ? line.row?.member : def.headerName;
}

/** The variable that the figure belongs to. */
function findMeasure({ state }: GridWidget, { def, line }: GridPlace, side: "row" | "column") {
  const { columns, rows } = state.gridData;
  const isOfColumn = side === "row";
  const key = isOfColumn ? def.colId : String(line.row?.["member-field"]);
  const structures = isOfColumn ? [columns, rows] : [rows, columns];
  return findHeader(key, ...structures)?.userDefinedVariableName;
}

/** Whether one of some variables stands in a grid, be it in columns or in rows. */
export function hasMeasure({ state }: GridWidget, names: ReadonlySet<unknown>): boolean {
  const { columns, rows } = state.gridData;
  const headers = [columns, rows].flatMap((side) => Object.values(side?.headerMap ?? {}));
  return headers.some(({ userDefinedVariableName }) => names.has(userDefinedVariableName));
}

/** Rows of line items and of dates are no members. */
function nameWithoutPath(grid: GridWidget, { memberName, dates }: CellMember) {
  const selectedBy = findSelectedBy(grid, 1);
  const isLineItem = selectedBy?.byType === "lineItem";
  const hostCode = isLineItem ? memberName : dates?.[0];
  if (hostCode === undefined) return {};
  const focusPath: readonly FocusStep[] = [{ hostCode, keyDim: keyDimensionOf(grid, 1) }];
  return { focusId: hostCode, focusPath };
}
