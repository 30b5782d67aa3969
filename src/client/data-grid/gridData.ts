import { type JsonObject, toList, toObject, withoutNulls } from "../../shared/core/json.ts";
import { readAmount, readWord } from "../../shared/core/readers.ts";

/** What the server says of a column, a group of columns or the header of a row. */
export interface HeaderDescriptor {
  /** The field of every row that the column shows. Groups may have one, too (strict: `nameGroups`). */
  readonly dataIndex?: string;
  readonly text?: string;
  /** The level of the members that the column names; the first counts as 1. */
  readonly groupBy?: number;
  readonly headerType?: string;
  readonly headerSubType?: string;
  readonly align?: string;
  readonly sortable?: boolean;
  /** The kind of sort that the server understands under this name. */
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
  /** The data index, where the server gives no name. */
  readonly id: string;
  /** The server has named it. By their names it knows the columns that sum up others. */
  readonly hasName?: boolean;
  readonly header: HeaderDescriptor;
  /** Of a group only; there is at least one. */
  readonly children?: readonly HeaderNode[];
}

/** One row as the server sends it: the texts of its cells by column, and what it is. */
export interface GridRow {
  readonly member?: string;
  readonly rowType?: string;
  readonly rowId?: string;
  readonly headerId?: string;
  readonly hostcode?: string;
  /** The members from the first level down to the row's own. */
  readonly path?: unknown;
  readonly parentPath?: unknown;
  readonly parentHostCode?: string;
  /** The level of the row's own member; without it, the first. */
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

interface Band {
  readonly records: readonly GridRow[];
  readonly rowTotals: readonly GridRow[];
}

/** The grid of a widget, in one form whatever the age of the server. */
export interface GridData extends Band {
  readonly columns: readonly HeaderNode[];
  /** Headers in front of the rows: then the members are columns, and the measures are rows. */
  readonly rowHeaders: readonly HeaderNode[] | undefined;
  readonly pinned: (Band & { readonly columns: readonly HeaderNode[] }) | undefined;
  readonly sortInfo: SortInfo | undefined;
  /** Where the member in focus stands on the page; below zero if it does not. */
  readonly foundIndex: number;
  readonly keyDimensions: readonly JsonObject[];
  readonly byName: string | undefined;
  /** Columns of rows that the server has already expanded. */
  readonly expansionColumns: readonly HeaderDescriptor[];
  readonly expandedPaths: readonly unknown[];
}

/** The rows below members that were just expanded, and the columns that they need. */
export interface Expansion {
  readonly columns: readonly HeaderDescriptor[];
  readonly expansions: readonly { readonly path: unknown; readonly records: readonly GridRow[] }[];
  readonly keyDimensions: readonly JsonObject[];
}

export function readExpansion(given: JsonObject): Expansion {
  const { headerMap, leafHeaders } = toObject(given.columns);
  // Without a `columnGroupOrder`, servers describe the columns of the whole grid anew.
  const ofAll = toList<string>(leafHeaders).map((name) => toObject(headerMap)[name]);
  const columns = Array.isArray(given.columns) ? given.columns : ofAll;
  return {
    columns: columns.map(readHeader),
    expansions: toList<JsonObject>(given.expansions).map(({ path, records }) => ({
      path,
      records: readChildren(records),
    })),
    keyDimensions: toList(given.keyDimensions),
  };
}

/** The columns proper, without the groups that they stand in. */
export function listLeaves(headers: readonly HeaderNode[]): readonly HeaderDescriptor[] {
  return headers.flatMap(({ header, children }) => (children ? listLeaves(children) : [header]));
}

export function readGridData(given: JsonObject): GridData {
  const rows = toObject(given.rows);
  const pinned = given.pinnedData ? toObject(given.pinnedData) : undefined;
  const expandedPaths = given.expandedHostCodes ?? given.expandedSelectedMembers;
  return {
    columns: readHeaders(given.columns),
    rowHeaders: rows.renderHeaders === true ? readHeaders(rows) : undefined,
    records: readRows(given.records ?? given.rows),
    rowTotals: readRows(given.rowTotals),
    pinned: pinned && {
      records: readRows(pinned.records),
      rowTotals: readRows(pinned.rowTotals),
      columns: readHeaders(pinned.columns),
    },
    sortInfo: readSortInfo(given.sortInfo),
    foundIndex: Number(toObject(given.paging).foundIndex ?? -1),
    keyDimensions: toList(given.keyDimensions),
    byName: readWord(given.byName),
    expansionColumns: toList(given.expansionColumns).map(readHeader),
    expandedPaths: toList(expandedPaths),
  };
}

/** What a row says of itself. All else are the values of its cells, where null is an empty one. */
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

/**
 * Changes the rows where they are: copies of thousands, each with dozens of values, would make a
 * grid take three times as long to appear.
 */
function readRows(given: unknown): readonly GridRow[] {
  const rows = toList<{ [field: string]: unknown }>(given);
  for (const row of rows) {
    for (const name of ROW_FIELDS) if (row[name] === null) row[name] = undefined;
    if (row.groupBy !== undefined) row.groupBy = readAmount(row.groupBy);
  }
  return rows;
}

/** Rows below a member repeat what it is called, unless they say otherwise. */
function readChildren(given: unknown): readonly GridRow[] {
  return toList<GridRow>(given).map((row) => {
    const { children, groupBy, ...others } = withoutNulls(row);
    const own = { ...others, ...(groupBy !== undefined && { groupBy: Number(groupBy) }) };
    return children ? { ...own, children: readChildren(children) } : own;
  });
}

/** Reads the trees of headers with their descriptions, or the plain list of columns in a `grid`. */
export function readHeaders(given: unknown): readonly HeaderNode[] {
  const descriptor = toObject(given);
  const headerMap = toObject(descriptor.headerMap);
  const trees = Array.isArray(given) ? given : toList<JsonObject>(descriptor.headerTrees);
  return trees.map((tree) => readNode(toObject(tree), headerMap));
}

function readNode(tree: JsonObject, headerMap: JsonObject): HeaderNode {
  const { id, children, columns, ...own } = withoutNulls(tree);
  const header = readHeader({ ...toObject(headerMap[String(id)]), ...own });
  const inner = toList<unknown>(children ?? columns);
  return {
    id: String(id ?? header.dataIndex ?? ""),
    hasName: id !== undefined,
    header,
    ...(inner.length > 0 && {
      children: inner.map((child) => readNode(toObject(child), headerMap)),
    }),
  };
}

function readHeader(given: unknown): HeaderDescriptor {
  const { text, groupBy, ...others } = withoutNulls(toObject(given));
  const caption = readWord(text);
  const level = readAmount(groupBy);
  return {
    ...others,
    ...(caption !== undefined && { text: caption }),
    ...(level !== undefined && { groupBy: level }),
  };
}

function readSortInfo(given: unknown): SortInfo | undefined {
  const { field, direction } = toObject(given);
  if (typeof field !== "string") return undefined;
  return { field, direction: direction === "ASC" ? "ASC" : "DESC" };
}
