import { isObject } from "../../../shared/core/json.ts";
import type { TreeNode } from "../DialogLists.ts";
import { type MeasureEntry, measureTypeOf } from "./measureEntries.ts";

/** A measure that the user can add to a widget, or a folder of measures. */
export interface AvailableMeasure extends TreeNode<AvailableMeasure> {
  /** The entry that is added to the widget's list when the user selects the measure. Empty for folders. */
  readonly entry: MeasureEntry;
}

/** Reads the measures and folders in the server's answer. Leaves out folders without measures. */
export function readAvailableMeasures(data: unknown): readonly AvailableMeasure[] {
  const children = isObject(data) && Array.isArray(data.children) ? data.children : [];
  return children.flatMap((node) => readMeasureNode(node) ?? []);
}

function readMeasureNode(node: unknown): AvailableMeasure | undefined {
  if (!isObject(node) || node.hideOnFiltered === true) return undefined;
  const text = String(node.name ?? "");
  if (!Array.isArray(node.children)) return { text, entry: toMeasureEntry(node) };
  const children = readAvailableMeasures(node);
  return children.length > 0 ? { text, entry: {}, children } : undefined;
}

const COPIED_FIELDS = ["measureId", "cubeId", "customFieldId", "engineId"];
const MEMBER_FIELDS: { readonly [type: string]: readonly string[] } = {
  description: ["keyId"],
  dimension: ["keyId", "dimId"],
};

function toMeasureEntry(node: MeasureEntry): MeasureEntry {
  const type = measureTypeOf(node);
  const names = [...COPIED_FIELDS, ...(MEMBER_FIELDS[type] ?? [])].filter((name) => name in node);
  return {
    type,
    ...Object.fromEntries(names.map((name) => [name, node[name]])),
    ...(type === "description" && { keyDescriptionIndex: node.keyDescId }),
  };
}
