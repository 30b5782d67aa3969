import { isObject } from "../../../shared/core/json.ts";
import type { TreeNode } from "../DialogLists.ts";
import { type MeasureEntry, readType } from "./entries.ts";

/** Something that a widget could measure, or a folder of such. */
export interface AvailableMeasure extends TreeNode<AvailableMeasure> {
  /** What becomes part of the widget's list. */
  readonly entry: MeasureEntry;
}

/** The folders of the server's answer. Those in which nothing is left to choose are not shown. */
export function buildAvailableMeasures(root: unknown): readonly AvailableMeasure[] {
  const children = isObject(root) && Array.isArray(root.children) ? root.children : [];
  return children.flatMap((node) => readNode(node) ?? []);
}

function readNode(node: unknown): AvailableMeasure | undefined {
  if (!isObject(node) || node.hideOnFiltered === true) return undefined;
  const text = String(node.name ?? "");
  if (!Array.isArray(node.children)) return { text, entry: makeEntry(node) };
  const children = buildAvailableMeasures(node);
  return children.length > 0 ? { text, entry: {}, children } : undefined;
}

const COPIED = ["measureId", "cubeId", "customFieldId", "engineId"];
const OF_MEMBERS: { readonly [type: string]: readonly string[] } = {
  description: ["keyId"],
  dimension: ["keyId", "dimId"],
};

function makeEntry(node: MeasureEntry): MeasureEntry {
  const type = readType(node);
  const names = [...COPIED, ...(OF_MEMBERS[type] ?? [])].filter((name) => name in node);
  return {
    type,
    ...Object.fromEntries(names.map((name) => [name, node[name]])),
    ...(type === "description" && { keyDescriptionIndex: node.keyDescId }),
  };
}
