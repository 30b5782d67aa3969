import { toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./DashboardContent.ts";

type Orientation = "horizontal" | "vertical";

/** A row or column of slots, or of further rows or columns. */
type Group = readonly [Orientation, number | readonly Group[]];

const row = (contains: number | readonly Group[]): Group => ["horizontal", contains];
const column = (contains: number | readonly Group[]): Group => ["vertical", contains];

/** The fixed layouts, with the structure and orientations that clients use. */
const LAYOUTS = {
  l1: row(1),
  l2x1: column([row(2), row(1)]),
  l2x1v: column(2),
  l2x1h: row(2),
  l2x2: column([row(2), row(2)]),
  l3x2a: row([column(2), column(2), column(1)]),
  l3x2b: column([row(3), row(3)]),
  l3x3: row([column(3), column(3), column(3)]),
  l3x1: column([row(3), row(1)]),
  l3x2: row([row(3), row(2)]),
  l4x1: column([row(4), row(1)]),
  l3x1v: column(3),
  l4x1v: column(4),
} satisfies Record<string, Group>;

export type FixedLayout = keyof typeof LAYOUTS;

export const FIXED_LAYOUTS = Object.keys(LAYOUTS).filter(isFixedLayout);

function isFixedLayout(id: string): id is FixedLayout {
  return Object.hasOwn(LAYOUTS, id);
}

export function countSlots(layout: FixedLayout): number {
  return countSlotsIn(LAYOUTS[layout]);
}

function countSlotsIn([, contains]: Group): number {
  return typeof contains === "number"
    ? contains
    : contains.reduce((sum, group) => sum + countSlotsIn(group), 0);
}

/**
 * Gives each added widget its own slot. If there are too few, it chooses a larger layout or the free grid.
 */
export function addWidgetsToSlots(
  { layout, slots }: Pick<DashboardContent, "layout" | "slots">,
  added: readonly number[],
): Pick<DashboardContent, "layout" | "slots"> {
  const filled = slots.filter(({ length }) => length > 0);
  const needed = filled.length + added.length;
  const bySize = FIXED_LAYOUTS.toSorted((one, other) => countSlots(one) - countSlots(other));
  const newLayout =
    layout === "dl" ? undefined : [layout, ...bySize].find((each) => countSlots(each) >= needed);
  if (!newLayout) return { layout: "dl", slots: [[...slots.flat(), ...added]] };
  const remainingIds = [...added];
  const isFree = (index: number) => (slots[index] ?? []).length === 0;
  return {
    layout: newLayout,
    slots: Array.from({ length: countSlots(newLayout) }, (_, index) =>
      isFree(index) ? remainingIds.splice(0, 1) : (slots[index] ?? []),
    ),
  };
}

type LayoutStructure =
  | { readonly orientation: Orientation; readonly contains: readonly LayoutStructure[] }
  | { readonly widgetIds: readonly number[] };

/**
 * Puts the widgets of each slot into the structure of the layout. If there are fewer slots than in the
 * layout, the others are empty.
 */
export function describeLayoutStructure(
  layout: FixedLayout | "dl",
  slots: readonly (readonly number[])[],
): LayoutStructure {
  const remainingSlots = [...slots];
  const arrange = ([orientation, contains]: Group): LayoutStructure => ({
    orientation,
    contains:
      typeof contains === "number"
        ? Array.from({ length: contains }, () => ({ widgetIds: remainingSlots.shift() ?? [] }))
        : contains.map(arrange),
  });
  return arrange(layout === "dl" ? LAYOUTS.l1 : LAYOUTS[layout]);
}

/** Returns the ids of the widgets in each slot. The layout may be from a client. */
export function readWidgetIdsOfSlots(layout: unknown): number[][] {
  const { contains, widgetIds, layoutStructure } = toFields(layout);
  if (layoutStructure) return readWidgetIdsOfSlots(layoutStructure);
  return widgetIds
    ? [toList(widgetIds).map(Number)]
    : toList(contains).flatMap(readWidgetIdsOfSlots);
}

/** The grids of a dashboard without fixed slots, for phones, tablets and desktops. */
export const BREAKPOINTS = [
  { name: "mobile", breakpoint: 0, cols: 4, maxWidth: 600 },
  { name: "tablet", breakpoint: 600, cols: 8, maxWidth: 1200 },
  { name: "desktop", breakpoint: 1200, cols: 12, maxWidth: 1600 },
].map((breakpoint) => ({
  ...breakpoint,
  rowHeight: 60,
  margin: { x: 8, y: 8 },
  containerPadding: { x: 8, y: 8 },
  minWidthBeforeScrolling: 0,
  enabledForMobile: true,
}));

/** A position and size, in columns and rows of a grid. */
export interface GridArea {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export const gridArea = (x: number, y: number, width: number, height: number): GridArea => {
  return { x, y, width, height };
};

/** Returns the properties that place a widget on the grids for phones, tablets and desktops. */
export function placeOnGrids(phone: GridArea, tablet: GridArea, desktop: GridArea) {
  const describeBreakpoint = (breakpointName: string, { x, y, width, height }: GridArea) => ({
    breakpointName,
    position: { x, y },
    size: { width, height },
  });
  return {
    layoutConfig: [
      describeBreakpoint("mobile", phone),
      describeBreakpoint("tablet", tablet),
      describeBreakpoint("desktop", desktop),
    ],
    zIndex: 1,
    showBorder: true,
  };
}
