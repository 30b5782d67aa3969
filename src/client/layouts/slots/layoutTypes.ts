import {
  type Reader,
  readList,
  readLooseObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

/**
 * Describes a fixed layout: where its slots are on the screen, and where a stored layout lists their widgets.
 */
interface LayoutType {
  /**
   * The rows of the screen. Each letter is a cell of equal size, and a slot fills all cells with its letter.
   * For example, "aab" contains two slots, of which the first is twice as wide.
   */
  readonly rows: readonly string[];
  /** How many slots each group of the stored layout contains. The first group contains the first slots. */
  readonly groups: readonly number[];
  /**
   * The orientations that are stored for the layout and, if it has any, for its groups. Clients write these
   * values, but never read them, so some are wrong.
   */
  readonly orientations: readonly [structure: Orientation, groups?: Orientation];
}

type Orientation = "horizontal" | "vertical";

const ONE_SLOT: LayoutType = { rows: ["a"], groups: [1], orientations: ["horizontal"] };

/**
 * The type of layouts with a free grid. If there is no such grid for phones, they show all widgets in one
 * slot.
 */
const FREE_GRID = "dl";

const LAYOUT_TYPES: { readonly [id: string]: LayoutType } = {
  l1: ONE_SLOT,
  l2x1: { rows: ["ab", "cc"], groups: [2, 1], orientations: ["vertical", "horizontal"] },
  l2x1v: { rows: ["ab"], groups: [1, 1], orientations: ["vertical"] },
  l2x1h: { rows: ["a", "b"], groups: [1, 1], orientations: ["horizontal"] },
  l2x2: { rows: ["ab", "cd"], groups: [2, 2], orientations: ["vertical", "horizontal"] },
  l3x2a: { rows: ["ace", "bde"], groups: [2, 2, 1], orientations: ["horizontal", "vertical"] },
  l3x2b: { rows: ["abc", "def"], groups: [3, 3], orientations: ["vertical", "horizontal"] },
  l3x3: {
    rows: ["abc", "def", "ghi"],
    groups: [3, 3, 3],
    orientations: ["horizontal", "vertical"],
  },
  l3x1: { rows: ["abc", "ddd"], groups: [3, 1], orientations: ["vertical", "horizontal"] },
  l3x2: { rows: ["aabbcc", "dddeee"], groups: [3, 2], orientations: ["horizontal", "horizontal"] },
  l4x1: { rows: ["abcd", "eeee"], groups: [4, 1], orientations: ["vertical", "horizontal"] },
  l3x1v: { rows: ["abc"], groups: [1, 1, 1], orientations: ["vertical"] },
  l4x1v: { rows: ["abcd"], groups: [1, 1, 1, 1], orientations: ["vertical"] },
};

/** The layout as the server stores it with a dashboard. */
export interface StoredLayout {
  readonly layoutType?: string | null;
  readonly layoutStructure?: LayoutNode | null;
  readonly header?: string;
  readonly background?: string;
}

/** A node in the structure of a layout: either a group of nodes, or one slot with its widgets. */
interface LayoutNode {
  readonly orientation?: string;
  readonly contains?: readonly (LayoutNode | null)[] | null;
  readonly widgetIds?: readonly (number | string)[] | null;
}

const readNode: Reader<LayoutNode> = readLooseObject<LayoutNode>({
  orientation: readText,
  // Slots are identified by their position, so unreadable ones must not be left out.
  contains: (data) =>
    Array.isArray(data) ? data.map((node) => readNode(node) ?? null) : undefined,
  widgetIds: readList(readTextOrNumber),
});

/** Keeps unknown fields, because other clients may need them. */
export const readStoredLayout = readLooseObject<StoredLayout>({
  layoutType: readText,
  layoutStructure: readNode,
  header: readText,
  background: readText,
});

export interface LayoutPlan extends LayoutType {
  readonly id: string;
  /** The ids of the widgets in each slot. */
  readonly slots: readonly (readonly number[])[];
  /** The only slot shows all widgets of the dashboard, even if the stored list of its widgets is outdated. */
  readonly containsAllWidgets?: boolean;
}

/**
 * The stored structure may belong to another type of layout, so only the position of each slot counts. An
 * unknown type becomes a single slot with all widgets.
 */
export function readLayoutPlan({ layoutType, layoutStructure }: StoredLayout): LayoutPlan {
  const root = layoutStructure ?? {};
  const id = (layoutType ?? "").trim().toLowerCase();
  const type = Object.hasOwn(LAYOUT_TYPES, id) ? LAYOUT_TYPES[id] : undefined;
  if (!type)
    return {
      id: "l1",
      ...ONE_SLOT,
      slots: [listWidgetIds(root)],
      containsAllWidgets: id === FREE_GRID,
    };
  const slots = type.groups.flatMap((count, group) =>
    Array.from({ length: count }, (_, position) => readSlotWidgetIds(root, group, position)),
  );
  return { id, ...type, slots };
}

/** Returns the rows as a value for `grid-template-areas`, and the names of the slots' areas. */
export function gridAreasOf(rows: readonly string[]) {
  return {
    areas: rows.map((row) => `"${[...row].join(" ")}"`).join(" "),
    letters: [...new Set(rows.join("").split("").sort())],
  };
}

/** Returns the structure of a layout in the format in which servers and other clients store it. */
export function buildLayoutStructure(
  { groups, orientations: [orientation, groupOrientation] }: LayoutPlan,
  slots: readonly (readonly number[])[],
): LayoutNode {
  const leaves = slots.map((widgetIds) => ({ widgetIds }));
  if (!groupOrientation) return { orientation, contains: leaves };
  const contains = groups.map((count) => ({
    orientation: groupOrientation,
    contains: leaves.splice(0, count),
  }));
  return { orientation, contains };
}

function readSlotWidgetIds(root: LayoutNode, group: number, position: number): readonly number[] {
  const node = root.contains?.[group];
  if (!node) return [];
  const slot = node.contains ? node.contains[position] : node;
  return toWidgetIds(
    slot?.widgetIds ?? (node.contains ? [] : root.contains?.[position]?.widgetIds),
  );
}

function listWidgetIds(node: LayoutNode): readonly number[] {
  const inner = (node.contains ?? []).flatMap((each) => (each ? listWidgetIds(each) : []));
  return [...toWidgetIds(node.widgetIds), ...inner];
}

function toWidgetIds(widgetIds: LayoutNode["widgetIds"]): readonly number[] {
  return (widgetIds ?? []).map(Number);
}
