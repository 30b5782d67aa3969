import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  readList,
  readLooseObject,
  readNumber,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { HostRecord } from "../../host/HostApi.ts";
import type { WidgetRecord } from "../../host/hostPage.ts";
import { addHeaders, type NeededColumns } from "../columns/addHeaders.ts";
import { buildColumnGroupOrder, type ColumnGroupOrder } from "./columnGroupOrder.ts";
import type {
  GridData,
  SelectedMember,
  SwapGridRecord,
  ViewFlags,
  WidgetData,
} from "./GridStateValue.ts";
import { readHeaders, readPaging, readSortInfo } from "./readHeaders.ts";
import { readRows } from "./readRows.ts";
import type { GroupingLevel, HeaderInfo, HeaderStructure, ServerMenuItem } from "./serverGrid.ts";

export const VIEW_PROPERTIES = [
  "displayAnyGridSummaryRow",
  "hideGridAverages",
  "hideGridSecondaryAverages",
  "hideGridTotals",
  "hideGridSecondaryTotals",
  "hideGridCheckedTotals",
  "showGridToolbar",
  "displayTotalsAtTop",
] as const;

function usesInfiniteScrolling(record: HostRecord): boolean {
  return (
    Boolean(record.getPath("properties.infiniteGridScrolling")) &&
    !record.getPath("context.selectedFirstBy.isExpanded") &&
    !hasNonMemberRows(record) &&
    widgetTypeOf(record) !== "trend"
  );
}

/** Whether the rows are not members, but for example measures. Servers then send all rows at once. */
export function hasNonMemberRows(record: HostRecord): boolean {
  return hasMembersAsColumns(record) || Boolean(record.getPath("gridProperties.isScorecardGrid"));
}

export function hasMembersAsColumns(record: HostRecord): boolean {
  return Boolean(record.getPath("gridProperties.isSwappedGrid"));
}

export function widgetTypeOf(record: HostRecord): string {
  return String(record.get("type") ?? "").toLowerCase();
}

export function readGridRecord(record: WidgetRecord): SwapGridRecord | undefined {
  return (record.get("swapGrid") as SwapGridRecord | null) ?? undefined;
}

/**
 * Reads the data of a grid from the host page's record. `needed` contains additional columns for expanded
 * rows.
 */
export function readGridData(record: WidgetRecord, needed: NeededColumns): GridData {
  const read = (field: string) => record.getPath(`swapGrid.${field}`);
  const graphIndicators = read("graphIndicators");
  const readSide = (side: "columns" | "rows") =>
    updateGraphTicks(readHeaders(read(side)), toObject(graphIndicators));
  const columns = readSide("columns");
  const message = read("message");
  return {
    columns: addHeaders(columns, needed, readColumnOrder(record)) ?? columns,
    rows: readSide("rows"),
    pageData: readPaging(read("paging")),
    records: readRows(read("records")),
    rowTotals: read("rowTotals") ? readRows(read("rowTotals")) : undefined,
    sortInfo: readSortInfo(read("sortInfo")),
    graphIndicators,
    byName: readTextOrNumber(read("byName")),
    message: typeof message === "string" ? message : undefined,
    numCheckedMembers: readCheckedMemberCount(record),
    columnDefs: [],
  };
}

/**
 * Updates the checkmarks of "Show on Graph" in the menus. When one changes, servers send only
 * `graphIndicators`, so the headers in the host page's record still have the old checkmark.
 */
function updateGraphTicks(
  structure: HeaderStructure | undefined,
  indicators: JsonObject,
): HeaderStructure | undefined {
  const tick = (header: HeaderInfo): HeaderInfo => {
    const { dataIndex = "", menuItems } = header;
    if (!(dataIndex in indicators) || !menuItems) return header;
    const checked = Boolean(indicators[dataIndex]);
    const tickItem = (item: ServerMenuItem) =>
      item.name === "showGraph" ? { ...item, checked } : item;
    return { ...header, menuItems: menuItems.map(tickItem) };
  };
  const headers = Object.entries(structure?.headerMap ?? {});
  const headerMap = Object.fromEntries(headers.map(([id, header]) => [id, tick(header)]));
  return structure && { ...structure, headerMap };
}

export function readCheckedMemberCount(record: HostRecord): number {
  return Number(record.getPath("context.numCheckedMembers") ?? 0);
}

export function readViewFlags(record: HostRecord): ViewFlags {
  const flags = VIEW_PROPERTIES.map((name) => [
    name,
    Boolean(record.getPath(`properties.${name}`)),
  ]);
  return {
    ...(Object.fromEntries(flags) as Record<(typeof VIEW_PROPERTIES)[number], boolean>),
    renderHeaders: record.getPath("swapGrid.rows.renderHeaders") === true,
    infiniteGridScrolling: usesInfiniteScrolling(record),
  };
}

export function readWidgetData(record: HostRecord): WidgetData {
  return {
    selectedMember: (record.get("selectedMember") as SelectedMember | null) ?? undefined,
    groupingLevels: readGroupingLevels(record),
    columnGroupOrder: readColumnOrder(record),
  };
}

function readColumnOrder(record: HostRecord): ColumnGroupOrder {
  return buildColumnGroupOrder(record.getPath("context.columnGroupOrder"));
}

const readSelectedByList = readList(
  readLooseObject<Pick<GroupingLevel, "drillOrder">>({ drillOrder: readNumber }),
);

export function readGroupingLevels(record: HostRecord): readonly GroupingLevel[] | undefined {
  return readSelectedByList(record.get("selectedBys"));
}
