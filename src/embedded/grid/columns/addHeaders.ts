import type { JsonObject } from "../../../shared/core/json.ts";
import type { ColumnGroupOrder } from "../state/columnGroupOrder.ts";
import { findHeader } from "../state/findHeader.ts";
import { readHeaders } from "../state/readHeaders.ts";
import type { HeaderInfo, HeaderMap, HeaderNode, HeaderStructure } from "../state/swapGrid.ts";

/** What opened rows need of the columns. */
export interface Needed {
  readonly headers: JsonObject;
  /** By column. */
  readonly widths: JsonObject;
}

/**
 * Puts the headers that opened rows have brought along where they belong, and makes room for the rows.
 * Gives nothing where there is nothing to change, as other columns are another drawing of all cells.
 */
export function addHeaders(
  columns: HeaderStructure | undefined,
  { headers, widths }: Needed,
  order: ColumnGroupOrder,
): HeaderStructure | undefined {
  let trees = columns?.headerTrees ?? [];
  let headerMap: HeaderMap = columns?.headerMap ?? {};
  const given = readHeaders({ headerMap: headers })?.headerMap ?? {};
  for (const header of Object.values(given)) {
    const { dataIndex: id = "" } = header;
    const place = findPlace(trees, header, order);
    if (!id || findHeader(id, { headerMap }) || place === 0) continue;
    trees = trees.toSpliced(place, 0, { id });
    // It is shown as soon as some row has a figure for it.
    headerMap = { ...headerMap, [id]: { ...header, hidden: true } };
  }
  const widen = ([id, header]: [string, HeaderInfo]): [string, HeaderInfo] => {
    const width = Number(widths[header.dataIndex ?? id]);
    return [id, width > (header.width ?? 0) ? { ...header, width } : header];
  };
  const widened = Object.entries(headerMap).map(widen);
  const isSame = widened.every(([id, header]) => columns?.headerMap?.[id] === header);
  return isSame
    ? undefined
    : { ...columns, headerTrees: trees, headerMap: Object.fromEntries(widened) };
}

const isOfMembers = ({ id }: HeaderNode) => /^member(_|$)/.test(id);

/** 0 where there are no members to stand behind. */
function findPlace(
  trees: readonly HeaderNode[],
  { dataIndex = "", groupBy = 0 }: HeaderInfo,
  { map }: ColumnGroupOrder,
): number {
  const behindMembers = trees.findLastIndex(isOfMembers) + 1;
  if (dataIndex.startsWith("member_")) {
    const above = groupBy === 2 ? /^member(_1)?$/ : new RegExp(`^member_${groupBy - 1}$`);
    return trees.findIndex(({ id }) => above.test(id)) + 1 || behindMembers;
  }
  const ids = [...map.keys()];
  const turn = ids.indexOf(dataIndex);
  if (behindMembers === 0 || turn < 0) return behindMembers;
  const before = trees.filter(
    (tree) => !isOfMembers(tree) && ids.includes(tree.id) && ids.indexOf(tree.id) < turn,
  );
  return behindMembers + before.length;
}
