/** How the slots of a fixed layout lie on the screen, and where a stored layout lists their widgets. */
interface LayoutType {
  /**
   * The rows of the screen. Each letter is a cell of equal size, and a slot takes all cells with its
   * letter: "aab" are two slots, the first twice as wide.
   */
  readonly rows: readonly string[];
  /** How many slots each group of the stored structure holds, in the order of the slots. */
  readonly groups: readonly number[];
}

const ONE_SLOT: LayoutType = { rows: ["a"], groups: [1] };

const layoutTypes: { readonly [id: string]: LayoutType } = {
  l1: ONE_SLOT,
  l2x1: { rows: ["ab", "cc"], groups: [2, 1] },
  l2x1v: { rows: ["ab"], groups: [1, 1] },
  l2x1h: { rows: ["a", "b"], groups: [1, 1] },
  l2x2: { rows: ["ab", "cd"], groups: [2, 2] },
  l3x2a: { rows: ["ace", "bde"], groups: [2, 2, 1] },
  l3x2b: { rows: ["abc", "def"], groups: [3, 3] },
  l3x3: { rows: ["abc", "def", "ghi"], groups: [3, 3, 3] },
  l3x1: { rows: ["abc", "ddd"], groups: [3, 1] },
  l3x2: { rows: ["aabbcc", "dddeee"], groups: [3, 2] },
  l4x1: { rows: ["abcd", "eeee"], groups: [4, 1] },
  l3x1v: { rows: ["abc"], groups: [1, 1, 1] },
  l4x1v: { rows: ["abcd"], groups: [1, 1, 1, 1] },
};

/** The layout as the server stores it with a dashboard. */
export interface StoredLayout {
  readonly layoutType?: string | null;
  readonly layoutStructure?: LayoutNode | null;
  readonly header?: string;
  readonly background?: string;
}

/** Either a group of nodes or one slot with its widgets. */
interface LayoutNode {
  readonly contains?: readonly (LayoutNode | null)[] | null;
  readonly widgetIds?: readonly (number | string)[] | null;
}

export interface LayoutPlan extends LayoutType {
  /** The ids of the widgets in each slot. */
  readonly slots: readonly (readonly number[])[];
}

/**
 * Reads a stored layout. Slots are read by their place in the structure alone, whatever layout wrote
 * it. A layout that is not known becomes one slot with everything that it holds.
 */
export function readLayout({ layoutType, layoutStructure }: StoredLayout): LayoutPlan {
  const root = layoutStructure ?? {};
  const id = (layoutType ?? "").trim().toLowerCase();
  const type = Object.hasOwn(layoutTypes, id) ? layoutTypes[id] : undefined;
  if (!type) return { ...ONE_SLOT, slots: [idsBelow(root)] };
  const slots = type.groups.flatMap((count, group) =>
    Array.from({ length: count }, (_, position) => readSlot(root, group, position)),
  );
  return { ...type, slots };
}

function readSlot(root: LayoutNode, group: number, position: number): readonly number[] {
  const node = root.contains?.[group];
  if (!node) return [];
  const slot = node.contains ? node.contains[position] : node;
  return toIds(slot?.widgetIds ?? (node.contains ? [] : root.contains?.[position]?.widgetIds));
}

function idsBelow(node: LayoutNode): readonly number[] {
  const inner = (node.contains ?? []).flatMap((each) => (each ? idsBelow(each) : []));
  return [...toIds(node.widgetIds), ...inner];
}

function toIds(widgetIds: LayoutNode["widgetIds"]): readonly number[] {
  return (widgetIds ?? []).map(Number);
}
