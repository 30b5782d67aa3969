import type { Member } from "../../company/dimensions.ts";
import { addRows } from "../../company/query.ts";
import { describeArticleNumbers, writeArticleNumber } from "../articleNumbers.ts";
import { isFocused } from "../drills/drill.ts";
import { isSamePath, readExpandedPaths, writePath } from "../drills/memberPaths.ts";
import { describeDimension, toKeyText } from "../drills/selections.ts";
import { toFields, toList } from "../json.ts";
import { describeSort, readPageSize, readSort, type Sort, sortMembers } from "../listing.ts";
import { type GridRecord, summarize, writeValues } from "../records.ts";
import { askForAll, listMembers, type MemberRow, type WidgetView } from "../view.ts";
import { type Column, makeColumns } from "./columns.ts";
import { describeColumns, describeLevel, nameLevel } from "./headers.ts";
import { describeShares, writeShareOf } from "./shares.ts";

interface Grid extends ReturnType<typeof makeColumns> {
  readonly view: WidgetView;
  readonly leaves: readonly Column[];
  readonly sort: Sort;
}

/** Creates a grid with a row for each member, which can be expanded level by level. */
export function makeGrid(view: WidgetView) {
  const grid = startGrid(view);
  const expanded = readExpandedPaths(view);
  const members = listChildren(grid, []);
  const pinned = readPinned(view);
  const pinnedMembers = members.filter(({ member }) => pinned.has(member.hostCode));
  const others = members.filter(({ member }) => !pinned.has(member.hostCode));
  const foundIndex = others.findIndex(
    ({ member }) => member.hostCode === view.parameter.goToHostcode,
  );
  const pageSize = Math.max(readPageSize(view.widget, view.parameter), foundIndex + 1);
  const page = others.slice(0, pageSize);
  const write = (rows: readonly MemberRow[]) =>
    rows.flatMap((row) => writeMember(grid, [], row, expanded));
  const records = write(page);
  const more: GridRecord = { rowType: "more", rowId: "more", member: "more..." };
  // Without a group-by, the only row is already the total.
  const hasTotals = view.by !== undefined && members.length > 0;
  const totals = hasTotals ? summarize(grid, members, [...pinnedMembers, ...page]) : [];
  const areTotalsApart = view.features.rowTotalsSeparate === true;
  const pinnedRecords = write(pinnedMembers);
  // Count only the visible levels, because expanded members may be filtered out or on a later page.
  const depth = Math.max(
    1,
    ...[...records, ...pinnedRecords].map(({ groupBy = 1 }) => Number(groupBy)),
  );
  return {
    columns: describeColumns(view, grid.groups),
    records: [
      ...records,
      ...(page.length < others.length ? [more] : []),
      ...(areTotalsApart ? [] : totals),
    ],
    rowTotals: areTotalsApart ? totals : [],
    ...(pinnedMembers.length > 0 && { pinnedData: { records: pinnedRecords } }),
    ...(expanded.length > 0 && {
      expandedHostCodes: expanded.map((path) => writePath(view, path)),
    }),
    ...(depth > 1 && { expansionColumns: describeExpansionColumns(view, depth) }),
    sortInfo: describeSort(grid.sort),
    paging: { foundIndex, pageSize },
    keyDimensions: describeKeyDimensions(view),
  };
}

/** Returns the rows below the members that the user has just expanded. */
export function expandRows(view: WidgetView) {
  const grid = startGrid(view);
  const paths = readExpandedPaths(view);
  return {
    columns: describeExpansionColumns(view, Math.max(0, ...paths.map((path) => path.length)) + 1),
    expansions: paths.map((path) => ({
      path: writePath(view, path),
      records: writeChildren(grid, path, [], Number(view.parameter.gridPageSize) || undefined),
    })),
    keyDimensions: describeKeyDimensions(view),
  };
}

/**
 * Returns the order of the columns in each group, by the id of the group. The key "" contains the order of
 * the groups.
 */
export function orderColumns(view: WidgetView): Record<string, string[]> {
  const { groups } = makeColumns(view);
  return {
    "": [
      "member",
      ...describeArticleNumbers(view).map(({ dataIndex }) => dataIndex),
      ...groups.map(({ id }) => id),
    ],
    ...Object.fromEntries(
      groups
        .filter(({ text }) => text !== undefined)
        .map(({ id, columns }) => [id, columns.map(({ dataIndex }) => dataIndex)]),
    ),
  };
}

function startGrid(view: WidgetView): Grid {
  const columns = makeColumns(view);
  const leaves = columns.groups.flatMap((group) => group.columns);
  return { view, ...columns, leaves, sort: readSort(view, leaves) };
}

function listChildren(
  { view, periods, sort, listRows }: Grid,
  path: readonly Member[],
): MemberRow[] {
  const dimension = view.drill.levels[path.length];
  if (!dimension) return listRows?.(undefined, view.filters) ?? [askForAll(view, periods)];
  const parents = path.flatMap(({ hostCode }, level) => {
    const parent = view.drill.levels[level];
    return parent ? [{ dimension: parent, hostCodes: [hostCode] }] : [];
  });
  const filters = [...view.filters, ...parents];
  const rows = listRows?.(dimension, filters) ?? listMembers(view, dimension, periods, filters);
  return sortMembers(rows, sort);
}

/** Returns the member's own row, followed by those of its children if it is expanded. */
function writeMember(
  grid: Grid,
  parents: readonly Member[],
  { member, row }: MemberRow,
  expanded: readonly (readonly Member[])[],
): GridRecord[] {
  const path = [...parents, member];
  const isExpanded = expanded.some((other) => isSamePath(other, path));
  const record: GridRecord = {
    ...Object.fromEntries(path.map(({ name }, level) => [nameLevel(level + 1), name])),
    ...writeArticleNumber(grid.view, parents[0] ?? member),
    ...writeValues(grid.leaves, row),
    hostcode: member.hostCode,
    rowId: member.hostCode,
    path: writePath(grid.view, path),
    groupBy: path.length,
    leaf: path.length >= grid.view.drill.levels.length,
    ...(isExpanded && { isExpanded }),
    ...(isFocused(grid.view.drill, path) && { isFocused: true }),
    ...(parents.length > 0 && {
      parentPath: writePath(grid.view, parents),
      parentHostCode: parents.at(-1)?.hostCode,
    }),
  };
  return isExpanded ? [record, ...writeChildren(grid, path, expanded)] : [record];
}

/** Returns up to `count` rows below a member. If there are more, the last row lets the user request them. */
function writeChildren(
  grid: Grid,
  path: readonly Member[],
  expanded: readonly (readonly Member[])[],
  count = grid.view.features.expandsWhole ? undefined : grid.view.widget.grid?.mostChildren,
): GridRecord[] {
  const children = listChildren(grid, path);
  const all = addRows(children.map(({ row }) => row));
  const records = children.slice(0, count).flatMap((child) => {
    const [own, ...below] = writeMember(grid, path, child, expanded);
    return [{ ...own, ...writeShareOf(grid.view, child.row, all) }, ...below];
  });
  if (count === undefined || children.length <= count) return records;
  const more = { rowType: "expandedMore", [nameLevel(path.length + 1)]: "more..." };
  return [...records, { ...more, parentPath: writePath(grid.view, path) }];
}

export function readPinned({ parameter, by, widget }: WidgetView): ReadonlySet<unknown> {
  const searched = toFields(parameter.searchedMembersByKeyDimension);
  return new Set(toList((by && searched[toKeyText(by)]) ?? widget.grid?.pinned));
}

/** Returns the columns that only rows on lower levels have. */
function describeExpansionColumns(view: WidgetView, depth: number) {
  const levels = view.drill.levels.slice(1, depth);
  return [
    ...levels.map((level, index) => describeLevel(level, index + 2)),
    ...describeShares(view),
  ];
}

/** If a level contains the members of a key itself, such as stores, its `dimId` is -1. */
function describeKeyDimensions({ company, drill }: WidgetView) {
  return drill.levels.map((level) => ({ dimId: -1, ...describeDimension(company, level) }));
}
