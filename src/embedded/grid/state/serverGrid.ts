import type { JsonObject } from "../../../shared/core/json.ts";

/** A header and the headers below it. `id` is the header's key in `headerMap`. */
export interface HeaderNode {
  readonly id: string;
  readonly children?: readonly HeaderNode[];
}

export interface ServerMenuItem {
  readonly name: string;
  /** Offered while the user is editing the dashboard. */
  readonly editor?: boolean;
  /** Offered while the user is only viewing the dashboard. */
  readonly viewer?: boolean;
  readonly checked?: boolean;
}

export interface SparklineStyle {
  readonly sparklineSeriesType?: string;
  readonly fillColor?: string;
  readonly strokeColor?: string;
  readonly strokeWidth?: number | string;
  /** The minimum and maximum of the value axis. Null means that the figures determine it. */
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

/** A header of a column or row, as the server describes it. */
export interface HeaderInfo {
  /** The id of the column, and the name of the field in the rows that contains its cells. */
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
  /** The column stays at the right edge. Only for totals. */
  readonly locked?: boolean;
  /** The columns with which this one can be compared. `item1` is the name, and `item2` the id. */
  readonly deltaIds?: readonly { readonly item1: string; readonly item2: string }[];
  readonly coloredRanges?: ColoredRanges;
  readonly hasFilter?: boolean;
  readonly hasSparkChart?: boolean;
  readonly sparkLineOptions?: SparklineStyle;
  readonly isShowBarcode?: boolean;
  /** If the column shows the names of members: their level. */
  readonly groupBy?: number;
  /** If members are columns, `hostcode` and the next three fields describe the member of this column. */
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
  /** Shows the headers of rows in separate columns. Only for rows. */
  readonly renderHeaders?: boolean;
}

/** A row as the server sends it. The texts of its cells have the `dataIndex` of their columns as keys. */
export interface ServerRow {
  readonly rowId?: string;
  /** JSON with the members from the first level down to the member of this row. */
  readonly path?: string;
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly member?: string;
  readonly memberDescription?: string;
  /** The level of the row, starting with 1. */
  readonly groupBy?: number;
  readonly leaf?: boolean;
  readonly expanded?: boolean;
  readonly children?: readonly ServerRow[];
  /** Undefined if the row has no checkbox. */
  readonly checked?: boolean;
  /** If the rows are dates: one date, or two that are compared. */
  readonly dates?: readonly string[];
  readonly [field: string]: unknown;
}

export interface PagingInfo {
  /** Starts with 1. */
  readonly currentPage: number;
  readonly totalPages?: number;
  readonly pageSize?: number;
  readonly totalRecords?: number;
}

export interface SortInfo {
  readonly field?: string;
  readonly direction?: string;
  /** By the id of the column. "hostCode" sorts by the members' codes, anything else by the displayed text. */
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
