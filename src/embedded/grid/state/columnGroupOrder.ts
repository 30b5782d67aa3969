import { toList, toObject } from "../../../shared/core/json.ts";

interface GroupNode {
  readonly id: string;
  readonly parent?: GroupNode;
  readonly children: readonly GroupNode[];
}

export interface ColumnGroupOrder {
  readonly tree: GroupNode;
  /** All columns and groups by their ids, from the first to the last. */
  readonly map: ReadonlyMap<string, GroupNode>;
}

/**
 * Reads an object such as `{"": ["sales", "7"], sales: ["3", "4"]}`. For each group of columns, it lists the
 * ids of the columns and groups in it. The id "" stands for the whole grid.
 */
export function buildColumnGroupOrder(data: unknown): ColumnGroupOrder {
  const childIds = toObject(data);
  const map = new Map<string, GroupNode>();
  const build = (id: string, parent?: GroupNode): GroupNode => {
    const children: GroupNode[] = [];
    const node = { id, ...(parent && { parent }), children };
    map.set(id, node);
    for (const child of toList<string>(childIds[id])) {
      if (!map.has(child)) children.push(build(child, node));
    }
    return node;
  };
  return { tree: build(""), map };
}
