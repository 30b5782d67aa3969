import type { WidgetRecord } from "../../host/hostPage.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { ColumnGroupOrder } from "./columnGroupOrder.ts";
import type {
  GroupingLevel,
  HeaderStructure,
  PagingInfo,
  ServerRow,
  SortInfo,
} from "./serverGrid.ts";

/**
 * The part of the host page's record that describes the grid. `apply` updates it with the fields of an
 * answer.
 */
export type SwapGridRecord = Pick<WidgetRecord, "get" | "getPath" | "apply">;

export interface GridData {
  readonly columns: HeaderStructure | undefined;
  readonly rows: HeaderStructure | undefined;
  readonly pageData: PagingInfo | undefined;
  /** The rows of the current page or, in an endless grid, of the block that was loaded last. */
  readonly records: readonly ServerRow[];
  readonly rowTotals: readonly ServerRow[] | undefined;
  readonly sortInfo: SortInfo | undefined;
  /** Whether the chart of the widget shows a measure, by the `dataIndex` of the measure. */
  readonly graphIndicators: unknown;
  /** The text above the last column of row headers. */
  readonly byName: string | undefined;
  /** The grid shows this text instead of rows. */
  readonly message: string | undefined;
  readonly numCheckedMembers: number;
  readonly columnDefs: readonly ColumnDef[];
}

export interface ViewFlags {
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

/** The flags that hide one kind of totals or averages. The widget's properties have the same names. */
export type TotalsFlag = Extract<keyof ViewFlags, `hide${string}`>;

export type HiddenTotals = Partial<Readonly<Record<TotalsFlag, boolean>>>;

export interface SelectedMember {
  readonly index?: number | string;
  readonly hostCode?: string;
  readonly encodedHostCode?: string;
  readonly name?: string;
}

export interface WidgetData {
  readonly selectedMember: SelectedMember | undefined;
  readonly groupingLevels: readonly GroupingLevel[] | undefined;
  readonly columnGroupOrder: ColumnGroupOrder;
}

/** Everything that is needed to draw a grid. Parts that an answer doesn't change stay the same objects. */
export interface GridStateValue {
  /** The grid's part of the host page's record. A new object after each answer that has changed the grid. */
  readonly gridRecord: SwapGridRecord | undefined;
  readonly gridData: GridData;
  readonly viewFlags: ViewFlags;
  readonly widgetData: WidgetData;
  /** What expanded rows need: additional columns, and more width for others. */
  readonly neededColumns: NeededColumns;
  /** The columns that contain row headers. They come before `dataColumnDefs` in `gridData.columnDefs`. */
  readonly rowColumnDefs: readonly ColumnDef[];
  readonly dataColumnDefs: readonly ColumnDef[];
}
