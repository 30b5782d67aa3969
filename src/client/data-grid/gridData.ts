import { type JsonObject, toList, toObject, withoutNulls } from "../../shared/core/json.ts";
import { readNumber, readTextOrNumber } from "../../shared/core/readers.ts";

/** The server's description of a column, a group of columns, or the header of a row. */
export interface HeaderDescriptor {
  /**
   * The field of the rows that the column shows. Servers may also send one for groups (strict: `addGroupDataIndexes`).
   */
  readonly dataIndex?: string;
  readonly text?: string;
  /** The level of the members in a column of names, from 1. Undefined for figures. */
  readonly groupBy?: number;
  readonly headerType?: string;
  readonly headerSubType?: string;
  readonly align?: string;
  readonly sortable?: boolean;
  /**
   * For the header of a row: the kind of its `dataIndex`, such as "field". Requests that sort by a row
   * contain it.
   */
  readonly type?: string;
  readonly seriesId?: string;
  readonly groupDataIndex?: string;
  readonly span?: number;
  readonly mobileMenuItems?: unknown;
  readonly isShowBarcode?: boolean;
  readonly canSpawn?: boolean;
  readonly [name: string]: unknown;
}

export interface HeaderNode {
  /** The server's id, or the `dataIndex` if there is none. */
  readonly id: string;
  /** Whether the id comes from the server. Only such ids identify columns with totals and averages. */
  readonly hasServerId?: boolean;
  readonly header: HeaderDescriptor;
  /** Undefined if the header isn't a group. Never empty. */
  readonly children?: readonly HeaderNode[];
}

/** A row as the server sends it: the texts of its cells by column, and fields about the row itself. */
export interface GridRow {
  readonly member?: string;
  readonly rowType?: string;
  readonly rowId?: string;
  readonly headerId?: string;
  readonly hostcode?: string;
  /** The members from the first level down to the row's own member. `decodePath` reads its formats. */
  readonly path?: unknown;
  readonly parentPath?: unknown;
  readonly parentHostCode?: string;
  /** The level of the row's own member. By default, 1. */
  readonly groupBy?: number;
  readonly leaf?: boolean;
  readonly isExpanded?: boolean;
  readonly isFocused?: boolean;
  readonly children?: readonly GridRow[];
  readonly [field: string]: unknown;
}

export interface SortInfo {
  readonly field: string;
  readonly direction: "ASC" | "DESC";
}

interface RowsWithTotals {
  readonly records: readonly GridRow[];
  readonly rowTotals: readonly GridRow[];
}

/** The grid of a widget, in the same format for old and new servers. */
export interface GridData extends RowsWithTotals {
  readonly columns: readonly HeaderNode[];
  /** Only in a swapped grid, in which the members are columns and the measures are rows. */
  readonly rowHeaders: readonly HeaderNode[] | undefined;
  readonly pinned: (RowsWithTotals & { readonly columns: readonly HeaderNode[] }) | undefined;
  readonly sortInfo: SortInfo | undefined;
  /** The index of the member that the server has focused, for example after a search. Otherwise, -1. */
  readonly focusIndex: number;
  readonly keyDimensions: readonly JsonObject[];
  readonly byName: string | undefined;
  /** The additional columns for rows that were already expanded when the server sent the grid. */
  readonly expansionColumns: readonly HeaderDescriptor[];
  readonly expandedPaths: readonly unknown[];
}

/** The rows below members that were just expanded, and the columns that they need. */
export interface ExpandedRows {
  readonly columns: readonly HeaderDescriptor[];
  readonly expansions: readonly { readonly path: unknown; readonly records: readonly GridRow[] }[];
  readonly keyDimensions: readonly JsonObject[];
}

export function readExpandedRows(data: JsonObject): ExpandedRows {
  const { headerMap, leafHeaders } = toObject(data.columns);
  // Servers that send no `columnGroupOrder` send all columns of the grid again, as names and a map of their
  // headers.
  const allColumns = toList<string>(leafHeaders).map((name) => toObject(headerMap)[name]);
  const columns = Array.isArray(data.columns) ? data.columns : allColumns;
  return {
    columns: columns.map(readHeader),
    expansions: toList<JsonObject>(data.expansions).map(({ path, records }) => ({
      path,
      records: readChildren(records),
    })),
    keyDimensions: toList(data.keyDimensions),
  };
}

/** Returns the columns themselves, without their groups. */
export function listLeafHeaders(headers: readonly HeaderNode[]): readonly HeaderDescriptor[] {
  return headers.flatMap(({ header, children }) =>
    children ? listLeafHeaders(children) : [header],
  );
}

export function readGridData(data: JsonObject): GridData {
  const rows = toObject(data.rows);
  const pinned = data.pinnedData ? toObject(data.pinnedData) : undefined;
  const expandedPaths = data.expandedHostCodes ?? data.expandedSelectedMembers;
  return {
    columns: readHeaders(data.columns),
    rowHeaders: rows.renderHeaders === true ? readHeaders(rows) : undefined,
    records: readRows(data.records ?? data.rows),
    rowTotals: readRows(data.rowTotals),
    pinned: pinned && {
      records: readRows(pinned.records),
      rowTotals: readRows(pinned.rowTotals),
      columns: readHeaders(pinned.columns),
    },
    sortInfo: readSortInfo(data.sortInfo),
    focusIndex: Number(toObject(data.paging).foundIndex ?? -1),
    keyDimensions: toList(data.keyDimensions),
    byName: readTextOrNumber(data.byName),
    expansionColumns: toList(data.expansionColumns).map(readHeader),
    expandedPaths: toList(expandedPaths),
  };
}

/**
 * The fields about the row itself, in which null means missing. All other fields are cells, in which null
 * means empty.
 */
const ROW_FIELDS = [
  "rowType",
  "rowId",
  "headerId",
  "hostcode",
  "path",
  "parentPath",
  "parentHostCode",
  "groupBy",
  "leaf",
  "isExpanded",
  "isFocused",
];

/** Changes the rows in place. Copying thousands of them would triple the time until a grid appears. */
function readRows(data: unknown): readonly GridRow[] {
  const rows = toList<{ [field: string]: unknown }>(data);
  for (const row of rows) {
    for (const name of ROW_FIELDS) if (row[name] === null) row[name] = undefined;
    if (row.groupBy !== undefined) row.groupBy = readNumber(row.groupBy);
  }
  return rows;
}

/**
 * Removes fields that are null. Otherwise, they would replace the names that each row copies from its parent.
 */
function readChildren(data: unknown): readonly GridRow[] {
  return toList<GridRow>(data).map((row) => {
    const { children, groupBy, ...others } = withoutNulls(row);
    const own = { ...others, ...(groupBy !== undefined && { groupBy: Number(groupBy) }) };
    return children ? { ...own, children: readChildren(children) } : own;
  });
}

/** Reads headers in both formats: trees with a separate `headerMap`, or a plain list of columns. */
export function readHeaders(data: unknown): readonly HeaderNode[] {
  const descriptor = toObject(data);
  const headerMap = toObject(descriptor.headerMap);
  const trees = Array.isArray(data) ? data : toList<JsonObject>(descriptor.headerTrees);
  return trees.map((tree) => readHeaderNode(toObject(tree), headerMap));
}

function readHeaderNode(tree: JsonObject, headerMap: JsonObject): HeaderNode {
  const { id, children, columns, ...own } = withoutNulls(tree);
  const header = readHeader({ ...toObject(headerMap[String(id)]), ...own });
  const inner = toList<unknown>(children ?? columns);
  return {
    id: String(id ?? header.dataIndex ?? ""),
    hasServerId: id !== undefined,
    header,
    ...(inner.length > 0 && {
      children: inner.map((child) => readHeaderNode(toObject(child), headerMap)),
    }),
  };
}

function readHeader(data: unknown): HeaderDescriptor {
  const { text, groupBy, ...others } = withoutNulls(toObject(data));
  const headerText = readTextOrNumber(text);
  const level = readNumber(groupBy);
  return {
    ...others,
    ...(headerText !== undefined && { text: headerText }),
    ...(level !== undefined && { groupBy: level }),
  };
}

function readSortInfo(data: unknown): SortInfo | undefined {
  const { field, direction } = toObject(data);
  if (typeof field !== "string") return undefined;
  return { field, direction: direction === "ASC" ? "ASC" : "DESC" };
}
