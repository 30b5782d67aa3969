import { parseJson, toFields, toList } from "../../widgets/json.ts";
import type { HandlerCall } from "../dataHandler.ts";
import { canAdd, idOfAdded } from "./addedColumns.ts";
import type { AddedColumn, ColumnSettings } from "./ColumnSettings.ts";
import { findColumn, GONE, listColumns } from "./findColumn.ts";

/** Adds, removes or expands a column. Returns undefined if the request is about something else. */
export function changeColumns(call: HandlerCall): unknown {
  const { dashboard, widgetId, fields } = call;
  const { removedColumnDataIndex, expandedColumnDataIndex, addedColumnType } = fields;
  if (removedColumnDataIndex !== undefined) return removeColumn(call, removedColumnDataIndex);
  if (addedColumnType !== undefined) return addColumn(call, addedColumnType);
  if (expandedColumnDataIndex === undefined) return undefined;
  return dashboard.redefine(widgetId, (widget) => {
    const expanded = toggle(widget.grid?.expanded, expandedColumnDataIndex);
    return { ...widget, grid: { ...widget.grid, expanded } };
  });
}

function removeColumn(call: HandlerCall, id: string): unknown {
  const { added = [], removed = [], sparklines = {} } = settingsOf(call);
  const isOther = (one: AddedColumn) => idOfAdded(one) !== id;
  if (!added.every(isOther)) return change(call, { added: added.filter(isOther) });
  const source = id.replace(/^trend_/, "");
  if (source !== id) {
    const { [source]: _, ...others } = sparklines;
    return change(call, { sparklines: others });
  }
  const known = listColumns(call.dashboard, call.widgetId);
  if (!known.some(({ dataIndex }) => dataIndex === id)) return { errorMessage: GONE };
  if (known.length === 1) return { errorMessage: "A grid needs at least one column of figures." };
  return change(call, { removed: [...removed, id] });
}

/** The options of a new trend column whose points are members. */
const SPARKLINE = {
  analysisType: 1,
  pageSize: 10,
  sparklineSeriesType: "column",
  fillColor: "#5179d6",
  strokeColor: "#5179d6",
  strokeWidth: 1,
  valueAxisDomain: [0, 100],
};

function addColumn(call: HandlerCall, kind: string): unknown {
  const { dashboard, widgetId, fields } = call;
  const { dataIndex = "", dataIndex2, addedColumnSubType } = fields;
  if (!findColumn(dashboard, widgetId, dataIndex)) return { errorMessage: GONE };
  const { added = [], sparklines } = settingsOf(call);
  if (kind === "groupBySpark") {
    return change(call, { sparklines: { ...sparklines, [dataIndex]: SPARKLINE } });
  }
  if (!canAdd(kind)) return { errorMessage: `There is no column of the kind ${kind}.` };
  const other = dataIndex2 === "null" ? undefined : dataIndex2;
  const column = { kind, dataIndex, other, mix: addedColumnSubType || undefined };
  const isKnown = added.some((one) => idOfAdded(one) === idOfAdded(column));
  const answer = change(call, { added: isKnown ? added : [...added, column] });
  return isKnown ? answer : (putBehind(call, idOfAdded(column), dataIndex) ?? answer);
}

/**
 * Moves a new column behind the one from which it is calculated, because the user may have moved that one.
 * Returns undefined if they are already together.
 */
function putBehind(call: HandlerCall, id: string, sourceId: string): unknown {
  const ids = listColumns(call.dashboard, call.widgetId).map((column) => column.dataIndex);
  const [from, source] = [ids.indexOf(id), ids.indexOf(sourceId)];
  const neighbour = from < source ? sourceId : ids[source + 1];
  if (from < 0 || neighbour === undefined || neighbour === id) return undefined;
  return change(call, { moves: [...(settingsOf(call).moves ?? []), { id, neighbour }] });
}

/** By the `action` of the request. */
export const columnActions = {
  togglegraphmarker: (call: HandlerCall) =>
    change(call, { unmarked: toggle(settingsOf(call).unmarked, call.fields.dataIndex) }),
  togglebarcode: (call: HandlerCall) =>
    change(call, { withoutBars: toggle(settingsOf(call).withoutBars, call.fields.dataIndex) }),
  userColumnResized: (call: HandlerCall) => setWidths(call, ({ newWidth }) => Number(newWidth)),
  resetUserColumnSize: (call: HandlerCall) => setWidths(call, () => 0),
  movecolumns(call: HandlerCall) {
    const { oldIndex: id = "", newIndex: neighbour = "" } = call.fields;
    return change(call, { moves: [...(settingsOf(call).moves ?? []), { id, neighbour }] });
  },
};

/** Only stores the widths. The widget's content doesn't change, so the answer is just true. */
function setWidths(
  call: HandlerCall,
  read: (column: ReturnType<typeof toFields>) => number,
): unknown {
  const columns = toList(parseJson(call.fields.columns)).map(toFields);
  const own = Object.fromEntries(columns.map((column) => [String(column.columnId), read(column)]));
  const answer = change(call, { widths: { ...settingsOf(call).widths, ...own } });
  return toFields(answer).errorMessage ? answer : true;
}

function settingsOf({ dashboard, widgetId }: HandlerCall): ColumnSettings {
  return dashboard.changesOf(widgetId).columns ?? {};
}

function change({ dashboard, widgetId }: HandlerCall, columns: ColumnSettings): unknown {
  return dashboard.change(widgetId, { columns });
}

function toggle(names: readonly string[] = [], name = ""): readonly string[] {
  return names.includes(name) ? names.filter((other) => other !== name) : [...names, name];
}
