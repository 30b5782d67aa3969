import type { JsonObject } from "../../../shared/core/json.ts";

/** A header, by its id, and those below it. */
export interface HeaderNode {
  readonly id: string;
  readonly children?: readonly HeaderNode[];
}

/** What a server offers in the menu of a column. */
export interface ServerMenuItem {
  readonly name: string;
  /** Offered while the dashboard is edited. */
  readonly editor?: boolean;
  /** Offered while it is viewed. */
  readonly viewer?: boolean;
  readonly checked?: boolean;
}

/** How a column of small trends is drawn. */
export interface SparklineLook {
  readonly sparklineSeriesType?: string;
  readonly fillColor?: string;
  readonly strokeColor?: string;
  readonly strokeWidth?: number | string;
  /** Null for an end that follows the figures. */
  readonly valueAxisDomain?: readonly (number | null)[];
  readonly labelOptions?: {
    readonly enabled?: boolean;
    readonly color?: string;
    readonly placement?: string;
    /** A text of its own, with `{name}` and `{value}` in it. */
    readonly labelFormatter?: string;
  };
}

interface ColoredRanges {
  readonly highlightTotalsAndAveragesCells?: boolean;
  readonly [name: string]: unknown;
}

/** What the server says of a header. */
export interface HeaderInfo {
  /** The id of its column, and the field of each row that it shows. */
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
  /** As the user has set it; 0 for none. */
  readonly userWidth?: number;
  readonly align?: string;
  readonly tooltip?: string;
  readonly isExpanded?: boolean;
  /** A column of totals that stays at the right edge. */
  readonly locked?: boolean;
  /** What the column can be compared with. */
  readonly deltaIds?: readonly { readonly item1: string; readonly item2: string }[];
  readonly coloredRanges?: ColoredRanges;
  readonly hasFilter?: boolean;
  readonly hasSparkChart?: boolean;
  readonly sparkLineOptions?: SparklineLook;
  readonly isShowBarcode?: boolean;
  /** The level of the members that it names. */
  readonly groupBy?: number;
  /** These are told where members stand in the columns. */
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly name?: string;
  readonly rowIndex?: number;
  /** One, or two that are compared. */
  readonly dates?: readonly string[];
  readonly menuItems?: readonly ServerMenuItem[];
  readonly [name: string]: unknown;
}

export type HeaderMap = Readonly<Record<string, HeaderInfo>>;

export interface HeaderStructure {
  readonly headerTrees?: readonly HeaderNode[] | null;
  readonly headerMap?: HeaderMap | null;
  /** Of rows alone: their headers stand in columns of their own. */
  readonly renderHeaders?: boolean;
}

/** One row as the server sends it, its texts by the columns' `dataIndex`. */
export interface GridRecord {
  readonly rowId?: string;
  /** JSON of the members from the first level down to the row's own. */
  readonly path?: string;
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly member?: string;
  readonly memberDescription?: string;
  /** The level of the row, of which the first is 1. */
  readonly groupBy?: number;
  readonly leaf?: boolean;
  readonly expanded?: boolean;
  readonly children?: readonly GridRecord[];
  /** Missing on rows that can't be checked. */
  readonly checked?: boolean;
  /** Where dates stand in the rows. */
  readonly dates?: readonly string[];
  readonly [field: string]: unknown;
}

export interface PageData {
  /** The first is 1. */
  readonly currentPage: number;
  readonly totalPages?: number;
  readonly pageSize?: number;
  readonly totalRecords?: number;
}

export interface SortInfo {
  readonly field?: string;
  readonly direction?: string;
  /** By column, "hostCode" or another way to sort. */
  readonly memberSortTypes?: Readonly<Record<string, string>>;
  readonly isUserSet?: boolean;
  readonly sorts?: readonly JsonObject[];
}

/** An entry of what a widget is grouped by. */
export interface SelectedBy {
  readonly keyId?: unknown;
  readonly dimId?: unknown;
  readonly collectionId?: unknown;
  readonly byType?: unknown;
  readonly cubeId?: unknown;
  readonly drillOrder?: number;
  readonly [name: string]: unknown;
}
