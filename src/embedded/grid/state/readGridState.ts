import { readAmount, readList, readWithin } from "../../../shared/core/readers.ts";
import type { HostRecord } from "../../host/HostApi.ts";
import type { WidgetRecord } from "../../host/hostPage.ts";
import { addHeaders, type Needed } from "../columns/addHeaders.ts";
import { buildColumnGroupOrder, type ColumnGroupOrder } from "./columnGroupOrder.ts";
import type { DrillOrderChange } from "./drillOrder.ts";
import type {
  GridData,
  GridViewFlags,
  SelectedMember,
  SwapGridRecord,
  WidgetData,
} from "./GridStateValue.ts";
import { readHeaders, readPaging, readSortInfo } from "./readHeaders.ts";
import { readRecords } from "./readRecords.ts";
import type { SelectedBy } from "./swapGrid.ts";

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

/** Whether rows come in blocks while somebody scrolls. */
function usesInfiniteScrolling(record: HostRecord): boolean {
  return (
    Boolean(record.getPath("properties.infiniteGridScrolling")) &&
    !record.getPath("context.selectedFirstBy.isExpanded") &&
    !isListOfRows(record) &&
    typeOf(record) !== "trend"
  );
}

/** Grids whose rows are no members, and come all at once. */
export function isListOfRows(record: HostRecord): boolean {
  return isSwapped(record) || Boolean(record.getPath("gridProperties.isScorecardGrid"));
}

export function isSwapped(record: HostRecord): boolean {
  return Boolean(record.getPath("gridProperties.isSwappedGrid"));
}

export function typeOf(record: HostRecord): string {
  return String(record.get("type") ?? "").toLowerCase();
}

export function readGridRecord(record: WidgetRecord): SwapGridRecord | undefined {
  return (record.get("swapGrid") as SwapGridRecord | null) ?? undefined;
}

/** With the columns that opened rows need. */
export function readGridData(record: WidgetRecord, needed: Needed): GridData {
  const read = (field: string) => record.getPath(`swapGrid.${field}`);
  const columns = readHeaders(read("columns"));
  const { message, byName } = { message: read("message"), byName: read("byName") };
  return {
    columns: addHeaders(columns, needed, readColumnOrder(record)) ?? columns,
    rows: readHeaders(read("rows")),
    pageData: readPaging(read("paging")),
    records: readRecords(read("records")),
    rowTotals: read("rowTotals") ? readRecords(read("rowTotals")) : undefined,
    sortInfo: readSortInfo(read("sortInfo")),
    graphIndicators: read("graphIndicators"),
    byName: typeof byName === "string" ? byName : undefined,
    message: typeof message === "string" ? message : undefined,
    numCheckedMembers: readCheckedCount(record),
    columnDefs: [],
  };
}

export function readCheckedCount(record: HostRecord): number {
  return Number(record.getPath("context.numCheckedMembers") ?? 0);
}

export function readGridView(record: HostRecord): GridViewFlags {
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

export function readWidgetData(record: HostRecord, change: DrillOrderChange): WidgetData {
  return {
    ...change,
    selectedMember: (record.get("selectedMember") as SelectedMember | null) ?? undefined,
    selectedBys: readSelectedBys(record),
    columnGroupOrder: readColumnOrder(record),
  };
}

function readColumnOrder(record: HostRecord): ColumnGroupOrder {
  return buildColumnGroupOrder(record.getPath("context.columnGroupOrder"));
}

const readBys = readList(readWithin<Pick<SelectedBy, "drillOrder">>({ drillOrder: readAmount }));

export function readSelectedBys(record: HostRecord): readonly SelectedBy[] | undefined {
  return readBys(record.get("selectedBys"));
}
