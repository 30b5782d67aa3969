import type { WidgetRecord } from "../../host/hostPage.ts";
import type { Needed } from "../columns/addHeaders.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { ColumnGroupOrder } from "./columnGroupOrder.ts";
import type { DrillOrderChange } from "./drillOrder.ts";
import type { GridRecord, HeaderStructure, PageData, SelectedBy, SortInfo } from "./swapGrid.ts";

/** The page's record of the grid, which takes over answers by itself. */
export type SwapGridRecord = Pick<WidgetRecord, "get" | "getPath" | "apply">;

export interface GridData {
  readonly columns: HeaderStructure | undefined;
  readonly rows: HeaderStructure | undefined;
  readonly pageData: PageData | undefined;
  /** Of the page that is shown. */
  readonly records: readonly GridRecord[];
  readonly rowTotals: readonly GridRecord[] | undefined;
  readonly sortInfo: SortInfo | undefined;
  /** By data index, whether a measure is marked on the chart. */
  readonly graphIndicators: unknown;
  /** The header of the member column behind row headers. */
  readonly byName: string | undefined;
  /** Takes the place of the grid. */
  readonly message: string | undefined;
  readonly numCheckedMembers: number;
  readonly columnDefs: readonly ColumnDef[];
}

/** What of the grid is on show. */
export interface GridViewFlags {
  readonly displayAnyGridSummaryRow: boolean;
  readonly hideGridAverages: boolean;
  readonly hideGridSecondaryAverages: boolean;
  readonly hideGridTotals: boolean;
  readonly hideGridSecondaryTotals: boolean;
  readonly hideGridCheckedTotals: boolean;
  readonly showGridToolbar: boolean;
  readonly displayTotalsAtTop: boolean;
  readonly renderHeaders: boolean;
  readonly infiniteGridScrolling: boolean;
}

/** Says that sums of one kind are hidden. The widget's properties have the same names. */
export type SumFlag = Extract<keyof GridViewFlags, `hide${string}`>;

export type HiddenSums = Partial<Readonly<Record<SumFlag, boolean>>>;

export interface SelectedMember {
  readonly index?: number | string;
  readonly hostCode?: string;
  readonly encodedHostCode?: string;
  readonly name?: string;
}

export interface WidgetData extends DrillOrderChange {
  readonly selectedMember: SelectedMember | undefined;
  readonly selectedBys: readonly SelectedBy[] | undefined;
  readonly columnGroupOrder: ColumnGroupOrder;
}

/** What a grid is drawn from. A part that no answer has changed stays the same object. */
export interface GridStateValue {
  /** Another one with each answer that brings another grid. */
  readonly gridRecord: SwapGridRecord | undefined;
  readonly gridData: GridData;
  readonly gridView: GridViewFlags;
  readonly widgetData: WidgetData;
  /** Opened rows have columns of their own, which lie over those that the server tells of the grid. */
  readonly needed: Needed;
  /** What `columnDefs` are put together from. */
  readonly rowColumnDefs: readonly ColumnDef[];
  readonly dataColumnDefs: readonly ColumnDef[];
}
