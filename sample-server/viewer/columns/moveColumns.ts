import type { ColumnGroup } from "../../widgets/grids/columns.ts";
import type { ColumnSettings } from "./ColumnSettings.ts";

export function removeColumns(
  groups: readonly ColumnGroup[],
  { removed = [] }: ColumnSettings,
): readonly ColumnGroup[] {
  return groups
    .map((group) => ({
      ...group,
      columns: group.columns.filter(({ dataIndex }) => !removed.includes(dataIndex)),
    }))
    .filter(({ columns }) => columns.length > 0);
}

/** Groups move among all groups, and columns only within their group. */
export function moveColumns(
  groups: readonly ColumnGroup[],
  { moves = [] }: ColumnSettings,
): readonly ColumnGroup[] {
  return moves.reduce((known, { id, neighbour }) => {
    const holds = (group: ColumnGroup, searchedId: string) =>
      group.id === searchedId || group.columns.some(({ dataIndex }) => dataIndex === searchedId);
    const from = known.findIndex((group) => group.id === id);
    const to = known.findIndex((group) => holds(group, neighbour));
    if (from >= 0) return move(known, from, to);
    return known.map((group) => {
      const placeOf = (searchedId: string) =>
        group.columns.findIndex(({ dataIndex }) => dataIndex === searchedId);
      return { ...group, columns: move(group.columns, placeOf(id), placeOf(neighbour)) };
    });
  }, groups);
}

export function move<Item>(items: readonly Item[], from: number, to: number): readonly Item[] {
  const moved = items[from];
  if (moved === undefined || to < 0) return items;
  return items.toSpliced(from, 1).toSpliced(to, 0, moved);
}
