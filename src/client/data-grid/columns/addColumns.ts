import type { HeaderDescriptor, HeaderNode } from "../gridData.ts";
import type { MemberPath } from "../rows/memberPaths.ts";

/**
 * The order of the columns in each group, by the group's `dataIndex`. The entry "" is the order of the whole
 * grid.
 */
export type ColumnOrder = { readonly [group: string]: readonly string[] };

/** Adds the columns that the rows below an expanded member need, in the server's order. */
export function addColumns(
  headers: readonly HeaderNode[],
  added: readonly HeaderDescriptor[],
  order: ColumnOrder | undefined,
  expandedPath: MemberPath | undefined,
): readonly HeaderNode[] {
  if (!order) return addColumnsWithoutOrder(headers, added);
  const top = addNamesToOrder(order[""] ?? [], added, expandedPath);
  if (!top) return headers;
  const completed = { ...order, "": top };
  return added.reduce((placed, header) => addColumn(placed, header, completed), headers);
}

export function removeColumns(
  headers: readonly HeaderNode[],
  dataIndexes: ReadonlySet<string>,
): readonly HeaderNode[] {
  return headers.flatMap((node) => {
    if (!node.children) return dataIndexes.has(node.header.dataIndex ?? "") ? [] : [node];
    const children = removeColumns(node.children, dataIndexes);
    if (children.length === node.children.length) return [node];
    return children.length > 0 ? [{ ...node, children }] : [];
  });
}

/** Adds the name columns of newly expanded levels to the server's order, which may not contain them yet. */
function addNamesToOrder(
  order: readonly string[],
  added: readonly HeaderDescriptor[],
  path: MemberPath | undefined,
): readonly string[] | undefined {
  const last = order.findLastIndex((name) => name.includes("member"));
  if (last < 0) return undefined;
  const level = Number(order[last]?.split("_")[1] ?? 1);
  const deeper = Math.max(0, ...added.map(({ groupBy = 0 }) => groupBy - level));
  const missing = deeper || Math.max(0, (path?.length ?? 0) - last);
  const next = (Number.isNaN(level) ? 1 : level) + 1;
  const names = Array.from({ length: missing }, (_, index) => `member_${next + index}`);
  return order.toSpliced(last + 1, 0, ...names);
}

function addColumn(
  headers: readonly HeaderNode[],
  header: HeaderDescriptor,
  order: ColumnOrder,
): readonly HeaderNode[] {
  const { dataIndex = "", groupDataIndex } = header;
  if (headers.some((node) => isNamed(node, dataIndex))) return headers;
  const node = { id: dataIndex, header };
  const position = headers.findIndex((group) => isNamed(group, groupDataIndex));
  const group = headers[position];
  if (!group) return insertInOrder(headers, node, order[""]);
  const own = order[group.header.dataIndex ?? group.id];
  return headers.with(position, {
    ...group,
    children: insertInOrder(group.children ?? [], node, own),
  });
}

function isNamed({ id, header }: HeaderNode, name: string | undefined): boolean {
  return name !== undefined && (header.dataIndex === name || id === name);
}

/** Inserts a column after the nearest one that precedes it in the order. */
function insertInOrder(
  nodes: readonly HeaderNode[],
  node: HeaderNode,
  order: readonly string[] = [],
): readonly HeaderNode[] {
  if (nodes.some((other) => isNamed(other, node.id))) return nodes;
  const before = order.slice(0, Math.max(0, order.indexOf(node.id)));
  const neighbour = before.findLast((name) => nodes.some((other) => isNamed(other, name)));
  const position = nodes.findIndex((other) => isNamed(other, neighbour));
  return nodes.toSpliced(position + 1, 0, node);
}

/**
 * Adds columns if the server sends no order (`columnGroupOrder`). Inserts the new columns of names after the
 * existing ones, and moves the column of descriptions behind the first one.
 */
function addColumnsWithoutOrder(
  headers: readonly HeaderNode[],
  added: readonly HeaderDescriptor[],
): readonly HeaderNode[] {
  const members = added.filter(
    ({ dataIndex, groupBy }) =>
      groupBy !== undefined && !headers.some((node) => isNamed(node, dataIndex)),
  );
  const last = headers.findLastIndex(({ header }) => header.groupBy !== undefined);
  const nodes = members.map((header) => ({ id: header.dataIndex ?? "", header }));
  const placed = headers.toSpliced(last + 1, 0, ...nodes);
  const description = placed.find(({ header }) => header.headerSubType === "description");
  if (!description) return placed;
  return placed.filter((node) => node !== description).toSpliced(1, 0, description);
}
