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
 * `data` lists the ids of the columns and groups in each group, by the id of that group. The whole grid has
 * the id "".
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
