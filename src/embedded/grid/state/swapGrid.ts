import type { JsonObject } from "../../../shared/core/json.ts";

/** A header and the headers below it. `id` is its key in `headerMap`. */
export interface HeaderNode {
  readonly id: string;
  readonly children?: readonly HeaderNode[];
}

export interface ServerMenuItem {
  readonly name: string;
  /** Offered while the dashboard is being edited. */
  readonly editor?: boolean;
  /** Offered while the dashboard is only viewed. */
  readonly viewer?: boolean;
  readonly checked?: boolean;
}

export interface SparklineLook {
  readonly sparklineSeriesType?: string;
  readonly fillColor?: string;
  readonly strokeColor?: string;
  readonly strokeWidth?: number | string;
  /** The minimum and maximum of the value axis. If one of them is null, the data decides. */
  readonly valueAxisDomain?: readonly (number | null)[];
  readonly labelOptions?: {
    readonly enabled?: boolean;
    readonly color?: string;
    readonly placement?: string;
    /** A template with the placeholders `{name}` and `{value}`. */
    readonly labelFormatter?: string;
  };
}

interface ColoredRanges {
  readonly highlightTotalsAndAveragesCells?: boolean;
  readonly [name: string]: unknown;
}

/** The server's description of a header. */
export interface HeaderInfo {
  /** The id of the column, and the field of the rows that it shows. */
  readonly dataIndex?: string;
  readonly text?: string;
  readonly color?: string;
  readonly hidden?: boolean;
  readonly sortable?: boolean;
  readonly isMeasureFieldParam?: boolean;
  readonly headerType?: string;
  readonly headerSubType?: string;
  readonly userDefinedVariableName?: string;
  readonly width?: number;
  /** The width that the user has chosen, or 0. */
  readonly userWidth?: number;
  readonly align?: string;
  readonly tooltip?: string;
  readonly isExpanded?: boolean;
  /** Keeps a column of totals at the right edge. */
  readonly locked?: boolean;
  /** The columns with which this one can be compared. `item1` is the name, `item2` the id. */
  readonly deltaIds?: readonly { readonly item1: string; readonly item2: string }[];
  readonly coloredRanges?: ColoredRanges;
  readonly hasFilter?: boolean;
  readonly hasSparkChart?: boolean;
  readonly sparkLineOptions?: SparklineLook;
  readonly isShowBarcode?: boolean;
  /** The level of the members whose names the column shows. */
  readonly groupBy?: number;
  /** This field and the next three describe the member of the column, if members are columns. */
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly name?: string;
  readonly rowIndex?: number;
  /** One date, or two that are compared. */
  readonly dates?: readonly string[];
  readonly menuItems?: readonly ServerMenuItem[];
  readonly [name: string]: unknown;
}

export type HeaderMap = Readonly<Record<string, HeaderInfo>>;

export interface HeaderStructure {
  readonly headerTrees?: readonly HeaderNode[] | null;
  readonly headerMap?: HeaderMap | null;
  /** Only for rows: their headers are shown in separate columns. */
  readonly renderHeaders?: boolean;
}

/** A row as the server sends it. The texts of its cells have the `dataIndex` of their columns as keys. */
export interface GridRecord {
  readonly rowId?: string;
  /** JSON with the members from the first level down to that of this row. */
  readonly path?: string;
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly member?: string;
  readonly memberDescription?: string;
  /** The level of the row. The first level is 1. */
  readonly groupBy?: number;
  readonly leaf?: boolean;
  readonly expanded?: boolean;
  readonly children?: readonly GridRecord[];
  /** Undefined if the row can't be checked. */
  readonly checked?: boolean;
  /** The dates of the row, if the rows are dates. */
  readonly dates?: readonly string[];
  readonly [field: string]: unknown;
}

export interface PageData {
  /** The first page is 1. */
  readonly currentPage: number;
  readonly totalPages?: number;
  readonly pageSize?: number;
  readonly totalRecords?: number;
}

export interface SortInfo {
  readonly field?: string;
  readonly direction?: string;
  /** For each column, "hostCode" or another way to sort. */
  readonly memberSortTypes?: Readonly<Record<string, string>>;
  readonly isUserSet?: boolean;
  readonly sorts?: readonly JsonObject[];
}

/** One level of a widget's grouping. */
export interface SelectedBy {
  readonly keyId?: unknown;
  readonly dimId?: unknown;
  readonly collectionId?: unknown;
  readonly byType?: unknown;
  readonly cubeId?: unknown;
  readonly drillOrder?: number;
  readonly [name: string]: unknown;
}
