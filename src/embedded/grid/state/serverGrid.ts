import type { JsonObject } from "../../../shared/core/json.ts";

/** A header and the headers below it. The `id` is a key of `headerMap`, which contains the header itself. */
export interface HeaderNode {
  readonly id: string;
  readonly children?: readonly HeaderNode[];
}

export interface ServerMenuItem {
  readonly name: string;
  /** Whether the item is offered while the user is editing the dashboard. */
  readonly editor?: boolean;
  /** Whether the item is offered while the user is only viewing the dashboard. */
  readonly viewer?: boolean;
  readonly checked?: boolean;
}

export interface SparklineStyle {
  readonly sparklineSeriesType?: string;
  readonly fillColor?: string;
  readonly strokeColor?: string;
  readonly strokeWidth?: number | string;
  /**
   * The minimum and maximum of the value axis. Null means that the lowest or highest figure determines it.
   */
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
  /** The id of the column. In each row, the field with this name contains the cell. */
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
  /** The width that the user has chosen. 0 or missing if they have not chosen any. */
  readonly userWidth?: number;
  readonly align?: string;
  readonly tooltip?: string;
  readonly isExpanded?: boolean;
  /** Whether the column stays at the right edge. Only for totals. */
  readonly locked?: boolean;
  /** The columns with which this one can be compared: `item1` is the name of a column, and `item2` its id. */
  readonly deltaIds?: readonly { readonly item1: string; readonly item2: string }[];
  readonly coloredRanges?: ColoredRanges;
  readonly hasFilter?: boolean;
  readonly hasSparkChart?: boolean;
  readonly sparkLineOptions?: SparklineStyle;
  readonly isShowBarcode?: boolean;
  /** The level of the members whose names the column shows. Missing in other columns. */
  readonly groupBy?: number;
  /** If the column is a member, `hostcode` and the next three fields describe this member. */
  readonly hostcode?: string;
  readonly encodedHostcode?: string;
  readonly name?: string;
  readonly rowIndex?: number;
  /** If the column is a date: this date, or two dates that are compared. */
  readonly dates?: readonly string[];
  readonly menuItems?: readonly ServerMenuItem[];
  readonly [name: string]: unknown;
}

export type HeaderMap = Readonly<Record<string, HeaderInfo>>;

export interface HeaderStructure {
  readonly headerTrees?: readonly HeaderNode[] | null;
  readonly headerMap?: HeaderMap | null;
  /** Whether the grid shows row headers in separate columns. Only in the structure for rows. */
  readonly renderHeaders?: boolean;
}

/**
 * A row as the server sends it. The field with the content of a cell is named after the `dataIndex` of its
 * column.
 */
export interface ServerRow {
  readonly rowId?: string;
  /** The members from the first level down to that of this row, as JSON. */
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
  /** If the row is a date: this date, or two dates that are compared. */
  readonly dates?: readonly string[];
  readonly [field: string]: unknown;
}

export interface PagingInfo {
  /** The first page is 1. */
  readonly currentPage: number;
  readonly totalPages?: number;
  readonly pageSize?: number;
  readonly totalRecords?: number;
}

export interface SortInfo {
  readonly field?: string;
  readonly direction?: string;
  /**
   * What a column sorts by, for each column id: "hostCode" stands for the members' host codes, any other
   * value for the displayed text.
   */
  readonly memberSortTypes?: Readonly<Record<string, string>>;
  readonly isUserSet?: boolean;
  readonly sorts?: readonly JsonObject[];
}

/** One level of a widget's grouping, such as the stores below each region. */
export interface GroupingLevel {
  readonly keyId?: unknown;
  readonly dimId?: unknown;
  readonly collectionId?: unknown;
  readonly byType?: unknown;
  readonly cubeId?: unknown;
  readonly drillOrder?: number;
  readonly [name: string]: unknown;
}
