import type { Member } from "../../company/dimensions.ts";
import { sumRows } from "../../company/query.ts";
import { describeArticleNumberCell, listArticleNumberColumns } from "../articleNumbers.ts";
import { isPathFocused } from "../drills/drill.ts";
import { formatMemberPath, isSamePath, readExpandedPaths } from "../drills/memberPaths.ts";
import { describeDimension, formatDimensionIds } from "../drills/selections.ts";
import { describeCells, type GridRecord, makeSummaryRows } from "../gridRecords.ts";
import { toFields, toList } from "../json.ts";
import { describeSort, readPageSize, readSort, type Sort, sortMembers } from "../sorting.ts";
import {
  listMembersWithFigures,
  type MemberRow,
  queryTotal,
  type WidgetView,
} from "../WidgetView.ts";
import { type Column, makeColumns } from "./columns.ts";
import { describeColumns, describeMemberColumn, getMemberField } from "./headers.ts";
import { describeShareCell, listShareColumns } from "./shares.ts";

interface Grid extends ReturnType<typeof makeColumns> {
  readonly view: WidgetView;
  readonly leaves: readonly Column[];
  readonly sort: Sort;
}

/** Creates a grid with a row for each member, which can be expanded level by level. */
export function makeGrid(view: WidgetView) {
  const grid = prepareGrid(view);
  const expanded = readExpandedPaths(view);
  const members = listChildren(grid, []);
  const pinned = readPinnedHostCodes(view);
  const pinnedMembers = members.filter(({ member }) => pinned.has(member.hostCode));
  const others = members.filter(({ member }) => !pinned.has(member.hostCode));
  const foundIndex = others.findIndex(
    ({ member }) => member.hostCode === view.parameter.goToHostcode,
  );
  const pageSize = Math.max(readPageSize(view.widget, view.parameter), foundIndex + 1);
  const page = others.slice(0, pageSize);
  const write = (rows: readonly MemberRow[]) =>
    rows.flatMap((row) => makeMemberRecords(grid, [], row, expanded));
  const records = write(page);
  const more: GridRecord = { rowType: "more", rowId: "more", member: "more..." };
  // Without a group-by, the only row is already the total.
  const hasTotals = view.by !== undefined && members.length > 0;
  const totals = hasTotals ? makeSummaryRows(grid, members, [...pinnedMembers, ...page]) : [];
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
      expandedHostCodes: expanded.map((path) => formatMemberPath(view, path)),
    }),
    ...(depth > 1 && { expansionColumns: describeExpansionColumns(view, depth) }),
    sortInfo: describeSort(grid.sort),
    paging: { foundIndex, pageSize },
    keyDimensions: describeKeyDimensions(view),
  };
}

/** Returns the rows below the members that the user has just expanded. */
export function makeExpandedRows(view: WidgetView) {
  const grid = prepareGrid(view);
  const paths = readExpandedPaths(view);
  return {
    columns: describeExpansionColumns(view, Math.max(0, ...paths.map((path) => path.length)) + 1),
    expansions: paths.map((path) => ({
      path: formatMemberPath(view, path),
      records: makeChildRecords(grid, path, [], Number(view.parameter.gridPageSize) || undefined),
    })),
    keyDimensions: describeKeyDimensions(view),
  };
}

/**
 * Returns the order of the columns in each group, by the id of the group. The key "" contains the order of
 * the groups.
 */
export function listColumnOrder(view: WidgetView): Record<string, string[]> {
  const { groups } = makeColumns(view);
  return {
    "": [
      "member",
      ...listArticleNumberColumns(view).map(({ dataIndex }) => dataIndex),
      ...groups.map(({ id }) => id),
    ],
    ...Object.fromEntries(
      groups
        .filter(({ text }) => text !== undefined)
        .map(({ id, columns }) => [id, columns.map(({ dataIndex }) => dataIndex)]),
    ),
  };
}

function prepareGrid(view: WidgetView): Grid {
  const columns = makeColumns(view);
  const leaves = columns.groups.flatMap((group) => group.columns);
  return { view, ...columns, leaves, sort: readSort(view, leaves) };
}

function listChildren(
  { view, periods, sort, listRows }: Grid,
  path: readonly Member[],
): MemberRow[] {
  const dimension = view.drill.levels[path.length];
  if (!dimension) return listRows?.(undefined, view.filters) ?? [queryTotal(view, periods)];
  const parents = path.flatMap(({ hostCode }, level) => {
    const parent = view.drill.levels[level];
    return parent ? [{ dimension: parent, hostCodes: [hostCode] }] : [];
  });
  const filters = [...view.filters, ...parents];
  const rows =
    listRows?.(dimension, filters) ?? listMembersWithFigures(view, dimension, periods, filters);
  return sortMembers(rows, sort);
}

/** Returns the member's own row, followed by those of its children if it is expanded. */
function makeMemberRecords(
  grid: Grid,
  parents: readonly Member[],
  { member, row }: MemberRow,
  expanded: readonly (readonly Member[])[],
): GridRecord[] {
  const path = [...parents, member];
  const isExpanded = expanded.some((other) => isSamePath(other, path));
  const record: GridRecord = {
    ...Object.fromEntries(path.map(({ name }, level) => [getMemberField(level + 1), name])),
    ...describeArticleNumberCell(grid.view, parents[0] ?? member),
    ...describeCells(grid.leaves, row),
    hostcode: member.hostCode,
    rowId: member.hostCode,
    path: formatMemberPath(grid.view, path),
    groupBy: path.length,
    leaf: path.length >= grid.view.drill.levels.length,
    ...(isExpanded && { isExpanded }),
    ...(isPathFocused(grid.view.drill, path) && { isFocused: true }),
    ...(parents.length > 0 && {
      parentPath: formatMemberPath(grid.view, parents),
      parentHostCode: parents.at(-1)?.hostCode,
    }),
  };
  return isExpanded ? [record, ...makeChildRecords(grid, path, expanded)] : [record];
}

/** Returns up to `count` rows below a member. If there are more, the last row lets the user request them. */
function makeChildRecords(
  grid: Grid,
  path: readonly Member[],
  expanded: readonly (readonly Member[])[],
  count = grid.view.features.expandsWhole ? undefined : grid.view.widget.grid?.maxChildren,
): GridRecord[] {
  const children = listChildren(grid, path);
  const all = sumRows(children.map(({ row }) => row));
  const records = children.slice(0, count).flatMap((child) => {
    const [own, ...below] = makeMemberRecords(grid, path, child, expanded);
    return [{ ...own, ...describeShareCell(grid.view, child.row, all) }, ...below];
  });
  if (count === undefined || children.length <= count) return records;
  const more = { rowType: "expandedMore", [getMemberField(path.length + 1)]: "more..." };
  return [...records, { ...more, parentPath: formatMemberPath(grid.view, path) }];
}

export function readPinnedHostCodes({ parameter, by, widget }: WidgetView): ReadonlySet<unknown> {
  const searched = toFields(parameter.searchedMembersByKeyDimension);
  return new Set(toList((by && searched[formatDimensionIds(by)]) ?? widget.grid?.pinned));
}

/** Returns the columns that only rows on lower levels have. */
function describeExpansionColumns(view: WidgetView, depth: number) {
  const levels = view.drill.levels.slice(1, depth);
  return [
    ...levels.map((level, index) => describeMemberColumn(level, index + 2)),
    ...listShareColumns(view),
  ];
}

/** If a level contains the members of a key itself, such as stores, its `dimId` is -1. */
function describeKeyDimensions({ company, drill }: WidgetView) {
  return drill.levels.map((level) => ({ dimId: -1, ...describeDimension(company, level) }));
}
