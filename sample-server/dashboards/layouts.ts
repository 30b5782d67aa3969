import { toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./definition.ts";

type Orientation = "horizontal" | "vertical";

/** A row or column of slots, or of further rows or columns. */
type Group = readonly [Orientation, number | readonly Group[]];

const h = (contains: number | readonly Group[]): Group => ["horizontal", contains];
const v = (contains: number | readonly Group[]): Group => ["vertical", contains];

/** The fixed layouts, with the structure and orientations that clients use. */
const LAYOUTS = {
  l1: h(1),
  l2x1: v([h(2), h(1)]),
  l2x1v: v(2),
  l2x1h: h(2),
  l2x2: v([h(2), h(2)]),
  l3x2a: h([v(2), v(2), v(1)]),
  l3x2b: v([h(3), h(3)]),
  l3x3: h([v(3), v(3), v(3)]),
  l3x1: v([h(3), h(1)]),
  l3x2: h([h(3), h(2)]),
  l4x1: v([h(4), h(1)]),
  l3x1v: v(3),
  l4x1v: v(4),
} satisfies Record<string, Group>;

export type FixedLayout = keyof typeof LAYOUTS;

export const FIXED_LAYOUTS = Object.keys(LAYOUTS).filter(isFixedLayout);

function isFixedLayout(id: string): id is FixedLayout {
  return Object.hasOwn(LAYOUTS, id);
}

export function countSlots(layout: FixedLayout): number {
  return countIn(LAYOUTS[layout]);
}

function countIn([, contains]: Group): number {
  return typeof contains === "number"
    ? contains
    : contains.reduce((sum, group) => sum + countIn(group), 0);
}

/**
 * Gives each added widget its own slot. If there are too few, it chooses a larger layout or the free grid.
 */
export function addToSlots(
  { layout, slots }: Pick<DashboardContent, "layout" | "slots">,
  added: readonly number[],
): Pick<DashboardContent, "layout" | "slots"> {
  const filled = slots.filter(({ length }) => length > 0);
  const needed = filled.length + added.length;
  const larger = FIXED_LAYOUTS.toSorted((one, other) => countSlots(one) - countSlots(other));
  const fitting =
    layout === "dl" ? undefined : [layout, ...larger].find((each) => countSlots(each) >= needed);
  if (!fitting) return { layout: "dl", slots: [[...slots.flat(), ...added]] };
  const rest = [...added];
  const isFree = (index: number) => (slots[index] ?? []).length === 0;
  return {
    layout: fitting,
    slots: Array.from({ length: countSlots(fitting) }, (_, index) =>
      isFree(index) ? rest.splice(0, 1) : (slots[index] ?? []),
    ),
  };
}

type Structure =
  | { readonly orientation: Orientation; readonly contains: readonly Structure[] }
  | { readonly widgetIds: readonly number[] };

/**
 * Puts the widgets of each slot into the structure of the layout. If there are fewer slots than in the
 * layout, the others are empty.
 */
export function arrangeSlots(
  layout: FixedLayout | "dl",
  slots: readonly (readonly number[])[],
): Structure {
  const rest = [...slots];
  const arrange = ([orientation, contains]: Group): Structure => ({
    orientation,
    contains:
      typeof contains === "number"
        ? Array.from({ length: contains }, () => ({ widgetIds: rest.shift() ?? [] }))
        : contains.map(arrange),
  });
  return arrange(layout === "dl" ? LAYOUTS.l1 : LAYOUTS[layout]);
}

/** Returns the ids of the widgets in each slot. The layout may be from a client. */
export function readSlots(layout: unknown): number[][] {
  const { contains, widgetIds, layoutStructure } = toFields(layout);
  if (layoutStructure) return readSlots(layoutStructure);
  return widgetIds ? [toList(widgetIds).map(Number)] : toList(contains).flatMap(readSlots);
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
export interface Place {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export const place = (x: number, y: number, width: number, height: number): Place => {
  return { x, y, width, height };
};

/** Returns the properties that place a widget on the grids for phones, tablets and desktops. */
export function placeOnGrids(phone: Place, tablet: Place, desktop: Place) {
  const at = (breakpointName: string, { x, y, width, height }: Place) => ({
    breakpointName,
    position: { x, y },
    size: { width, height },
  });
  return {
    layoutConfig: [at("mobile", phone), at("tablet", tablet), at("desktop", desktop)],
    zIndex: 1,
    showBorder: true,
  };
}
