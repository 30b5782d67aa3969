import type { JsonObject } from "../../../shared/core/json.ts";
import type { ColumnGroupOrder } from "../state/columnGroupOrder.ts";
import { findHeader } from "../state/findHeader.ts";
import { readHeaders } from "../state/readHeaders.ts";
import type { HeaderInfo, HeaderMap, HeaderNode, HeaderStructure } from "../state/serverGrid.ts";

/** What expanded rows need: additional columns, and more width for columns with longer names. */
export interface NeededColumns {
  readonly headers: JsonObject;
  /** The widths in pixels, by column id. */
  readonly widths: JsonObject;
}

/**
 * Adds the columns that expanded rows need, and widens others for these rows. Returns undefined if nothing
 * changes, because new column objects would cause all cells to be redrawn.
 */
export function addHeaders(
  columns: HeaderStructure | undefined,
  { headers, widths }: NeededColumns,
  order: ColumnGroupOrder,
): HeaderStructure | undefined {
  let trees = columns?.headerTrees ?? [];
  let headerMap: HeaderMap = columns?.headerMap ?? {};
  const added = readHeaders({ headerMap: headers })?.headerMap ?? {};
  for (const header of Object.values(added)) {
    const { dataIndex: id = "" } = header;
    const index = findInsertIndex(trees, header, order);
    if (!id || findHeader(id, { headerMap }) || index === 0) continue;
    trees = trees.toSpliced(index, 0, { id });
    // Hidden columns appear as soon as a row has a figure for them, so the new column starts as a hidden one.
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

const isMemberHeader = ({ id }: HeaderNode) => /^member(_|$)/.test(id);

/**
 * Returns the index at which a new header must be inserted. It is always after the columns with members. If
 * there are none, returns 0.
 */
function findInsertIndex(
  trees: readonly HeaderNode[],
  { dataIndex = "", groupBy = 0 }: HeaderInfo,
  { map }: ColumnGroupOrder,
): number {
  const behindMembers = trees.findLastIndex(isMemberHeader) + 1;
  if (dataIndex.startsWith("member_")) {
    const above = groupBy === 2 ? /^member(_1)?$/ : new RegExp(`^member_${groupBy - 1}$`);
    return trees.findIndex(({ id }) => above.test(id)) + 1 || behindMembers;
  }
  const ids = [...map.keys()];
  const turn = ids.indexOf(dataIndex);
  if (behindMembers === 0 || turn < 0) return behindMembers;
  const before = trees.filter(
    (tree) => !isMemberHeader(tree) && ids.includes(tree.id) && ids.indexOf(tree.id) < turn,
  );
  return behindMembers + before.length;
}
