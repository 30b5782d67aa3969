import { addColumns, type ColumnOrder, removeColumns } from "../columns/addColumns.ts";
import {
  type ExpandedRows,
  type GridData,
  type GridRow,
  type HeaderNode,
  listLeafHeaders,
} from "../gridData.ts";
import {
  decodePath,
  findPathIndex,
  getPathKey,
  isSamePath,
  type MemberPath,
  startsWithPath,
} from "./memberPaths.ts";

/** Inserts the rows that the server has sent for expanded members. */
export function expandRows(
  data: GridData,
  { columns, expansions, keyDimensions }: ExpandedRows,
  order: ColumnOrder | undefined,
): GridData {
  const lastPath = decodePath(expansions.at(-1)?.path);
  const placed = addColumns(data.columns, columns, order, lastPath);
  const expand = (records: readonly GridRow[]) => insertChildren(records, expansions, placed);
  return {
    ...data,
    columns: placed,
    records: expand(data.records),
    pinned: data.pinned && { ...data.pinned, records: expand(data.pinned.records) },
    keyDimensions: keyDimensions.length > 0 ? keyDimensions : data.keyDimensions,
  };
}

/**
 * Removes all rows below these members, and the columns that only these rows used. `collapsed` also contains
 * the expanded members below them.
 */
export function collapseRows(
  data: GridData,
  paths: readonly MemberPath[],
): { readonly data: GridData; readonly collapsed: readonly MemberPath[] } {
  const collapsed: MemberPath[] = [];
  const removed: GridRow[] = [];
  const addCollapsed = (path: MemberPath) => {
    if (findPathIndex(path, collapsed) < 0) collapsed.push(path);
  };
  const collapse = (records: readonly GridRow[]) =>
    records.flatMap((row) => {
      const path = decodePath(row.path);
      const parent = getParentPath(row, path);
      if (parent && paths.some((start) => startsWithPath(parent, start))) {
        removed.push(row);
        if (path) addCollapsed(parent);
        return [];
      }
      if (!path || findPathIndex(path, paths) < 0) return [row];
      addCollapsed(path);
      return [{ ...row, isExpanded: false }];
    });
  const remaining = {
    ...data,
    records: collapse(data.records),
    pinned: data.pinned && { ...data.pinned, records: collapse(data.pinned.records) },
  };
  return { data: { ...remaining, columns: withoutUnusedColumns(remaining, removed) }, collapsed };
}

/** Returns the `getPathKey` of each expanded member. */
export function listExpandedPathKeys({ records, pinned }: GridData): ReadonlySet<string> {
  const open = [...records, ...(pinned?.records ?? [])].filter((row) => row.isExpanded === true);
  return new Set(open.map((row) => getPathKey(decodePath(row.path) ?? [])));
}

function insertChildren(
  rows: readonly GridRow[],
  expansions: ExpandedRows["expansions"],
  headers: readonly HeaderNode[],
): readonly GridRow[] {
  const added = new Map<string, ExpandedRows["expansions"][number]>();
  for (const expansion of expansions) {
    const path = decodePath(expansion.path) ?? [];
    if (path.length > 0) added.set(getPathKey(path), expansion);
  }
  const further: { readonly path: MemberPath; readonly below: readonly GridRow[] }[] = [];
  const expand = (row: GridRow): readonly GridRow[] => {
    const path = added.size > 0 ? (decodePath(row.path) ?? []) : [];
    const key = getPathKey(path);
    const expansion = added.get(key);
    if (!expansion) return [row];
    added.delete(key);
    const names = getMemberFields(row, headers);
    const children = expansion.records.map((child) =>
      child.rowType === "expandedMore" ? { parentPath: path, ...child } : { ...names, ...child },
    );
    const below = children.flatMap(flatten);
    if (!row.isExpanded) return [{ ...row, isExpanded: true }, ...below.flatMap(expand)];
    further.push({ path, below });
    return [row];
  };
  let expanded: readonly GridRow[] = rows.flatMap(expand);
  for (const { path, below } of further) expanded = replaceMoreRow(expanded, path, below);
  return expanded;
}

/** Replaces the "more..." row below an expanded member with the rows that it has loaded. */
function replaceMoreRow(
  rows: readonly GridRow[],
  path: MemberPath,
  children: readonly GridRow[],
): readonly GridRow[] {
  const isMoreRow = ({ rowType, parentPath }: GridRow) =>
    rowType === "expandedMore" && isSamePath(decodePath(parentPath) ?? [], path);
  const index = rows.findIndex(isMoreRow);
  if (index < 0) return rows;
  const known = rows.slice(0, index).map((row) => decodePath(row.path));
  const below = known.filter((other) => other && startsWithPath(other, path));
  const isMissing = (child: GridRow) => findPathIndex(decodePath(child.path) ?? [], below) < 0;
  return rows.toSpliced(index, 1, ...children.filter(isMissing));
}

/** Returns the fields that describe the member of a row. The rows below it repeat them. */
function getMemberFields(parent: GridRow, headers: readonly HeaderNode[]): GridRow {
  const described = listLeafHeaders(headers).flatMap(({ dataIndex, headerSubType }) =>
    headerSubType === "description" || headerSubType === "dimension" ? [dataIndex] : [],
  );
  return Object.fromEntries(
    Object.entries(parent).filter(
      ([name]) => name.startsWith("member") || described.includes(name),
    ),
  );
}

function flatten(row: GridRow): readonly GridRow[] {
  return [row, ...(row.children ?? []).flatMap(flatten)];
}

/** A "more..." row has no path of its own, but that of its parent. */
function getParentPath(row: GridRow, path: MemberPath | undefined): MemberPath | undefined {
  if (row.rowType === "expandedMore") return decodePath(row.parentPath);
  return path && path.length > 1 ? path.slice(0, -1) : undefined;
}

function withoutUnusedColumns(data: GridData, removed: readonly GridRow[]): readonly HeaderNode[] {
  const rows = [data, ...(data.pinned ? [data.pinned] : [])].flatMap((band) => [
    ...band.records,
    ...band.rowTotals,
  ]);
  const unused = listLeafHeaders(data.columns).flatMap(({ dataIndex }) => {
    const isUsed = (row: GridRow) => dataIndex !== undefined && dataIndex in row;
    return dataIndex !== undefined && removed.some(isUsed) && !rows.some(isUsed) ? [dataIndex] : [];
  });
  return removeColumns(data.columns, new Set(unused));
}
