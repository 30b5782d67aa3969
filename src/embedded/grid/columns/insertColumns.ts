import type { ColumnGroupOrder } from "../state/columnGroupOrder.ts";
import type { HeaderInfo } from "../state/swapGrid.ts";
import { makeColumnDef } from "./buildGridColumnDefs.ts";
import { type ColumnDef, listColumns } from "./ColumnDef.ts";

const isOfMembers = ({ kind }: ColumnDef) => kind === "member" || kind === "memberLevel";

/** Puts the columns that opened rows have brought along where they belong. */
export function insertColumns(
  defs: readonly ColumnDef[],
  headers: readonly HeaderInfo[],
  order: ColumnGroupOrder,
): readonly ColumnDef[] {
  return headers.reduce((known, header) => {
    const { dataIndex = "" } = header;
    if (!dataIndex || listColumns(known).some(({ colId }) => colId === dataIndex)) return known;
    const place = findPlace(known, header, order);
    if (place === 0) return known;
    // It is shown as soon as some row has a figure for it.
    const def: ColumnDef = { ...makeColumnDef(dataIndex, header), hidden: true };
    return known.toSpliced(place, 0, def);
  }, defs);
}

/** 0 where there are no members to stand behind. */
function findPlace(
  defs: readonly ColumnDef[],
  { dataIndex = "", groupBy = 0 }: HeaderInfo,
  { map }: ColumnGroupOrder,
): number {
  const behindMembers = defs.findLastIndex(isOfMembers) + 1;
  if (dataIndex.startsWith("member_")) {
    const above = groupBy === 2 ? /^member(_1)?$/ : new RegExp(`^member_${groupBy - 1}$`);
    return defs.findIndex(({ colId }) => above.test(colId)) + 1 || behindMembers;
  }
  const ids = [...map.keys()];
  const turn = ids.indexOf(dataIndex);
  if (behindMembers === 0 || turn < 0) return behindMembers;
  const before = defs.filter(
    (def) => !isOfMembers(def) && ids.includes(def.colId) && ids.indexOf(def.colId) < turn,
  );
  return behindMembers + before.length;
}
