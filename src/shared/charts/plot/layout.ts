import type { AxisOptions } from "../options.ts";
import type { Range } from "../range.ts";
import type { Box } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import {
  type AxisRoom,
  type PlacedValueAxis,
  placeMainAxis,
  placeValueAxes,
} from "./axes/placeAxes.ts";
import { type Draft, draftOf, type PlotInput } from "./draft.ts";
import { type Margins, marginsOf, plotBox } from "./margins.ts";

/**
 * In pixels. If the plot is lower than this, the axes lose their titles. If it is still lower than
 * `MIN_HEIGHT_WITH_LABELS`, horizontal axes also lose their labels.
 */
const MIN_HEIGHT_WITH_TITLES = 40;
const MIN_HEIGHT_WITH_LABELS = 16;
/**
 * After this many attempts, the layout only has to fit the values of the visible members. Other differences
 * are accepted.
 */
const MAX_PASSES = 4;
/**
 * The first estimate ignores the labels of the value axes, which make all columns a little thinner. A
 * difference up to this share is accepted.
 */
const SLOT_TOLERANCE = 0.2;

/** Everything that is known about a chart once its axes have positions. */
export interface Layout extends Draft {
  readonly plot: Box;
  readonly main: MainAxis;
  readonly values: readonly PlacedValueAxis[];
}

/**
 * Returns the members whose values must fit on the value axes. These are the visible members, but they don't
 * change while the user scrolls.
 */
function fittedMembers({ view }: Draft, { window }: MainAxis): Range | undefined {
  if (!window) return undefined;
  if (view && "fitted" in view) return view.fitted;
  return { min: window.min, max: window.max };
}

function isSameRange(one: Range | undefined, other: Range | undefined): boolean {
  // `Object.is` treats NaN as equal to NaN. Margins that are not numbers lead to NaN.
  return Object.is(one?.min, other?.min) && Object.is(one?.max, other?.max);
}

function isSameRoom(one: AxisRoom, other: AxisRoom, hasLabels: boolean): boolean {
  return (
    Math.abs(one.length - other.length) < 1 &&
    isSameRange(one.shown, other.shown) &&
    // The width of the columns only matters for their labels.
    (!hasLabels || Math.abs(one.slot - other.slot) <= other.slot * SLOT_TOLERANCE)
  );
}

/** Returns the lengths of the main axis and of the value axes. */
function sidesOf({ isInverted }: Draft, { width, height }: Box) {
  return isInverted ? { along: height, across: width } : { along: width, across: height };
}

interface Fitting {
  readonly layout: Layout;
  /** These margins contain only an estimate for the labels of the main axis. */
  readonly margins: Margins;
  /** The room that this layout leaves for the value axes. */
  readonly room: AxisRoom;
}

/** Whether the main axis has the same length and position with both margins. */
function hasSameEnds({ isInverted }: Draft, one: Margins, other: Margins): boolean {
  return isInverted
    ? one.top === other.top && one.bottom === other.bottom
    : one.left === other.left && one.right === other.right;
}

/**
 * Lays out the value axes in the given room, and then the main axis. The result contains the room that is
 * actually left, which may differ.
 */
function layOutIn(draft: Draft, room: AxisRoom, before?: Fitting): Fitting {
  const values = placeValueAxes(draft, room);
  const margins = marginsOf(draft, values, undefined);
  const main =
    before && hasSameEnds(draft, before.margins, margins)
      ? before.layout.main
      : placeMainAxis(draft, margins);
  const plot = plotBox(draft, marginsOf(draft, values, main));
  const { along, across } = sidesOf(draft, plot);
  const slot = (along * main.pointRange) / (main.range.max - main.range.min);
  return {
    layout: { ...draft, plot, main, values },
    margins,
    room: { length: across, shown: fittedMembers(draft, main), slot },
  };
}

/**
 * Repeats the layout until it no longer changes. The ticks of the value axes depend on the visible members.
 * How many members fit depends on the width of these ticks' labels. Usually, the first estimate is right.
 */
function layOutUntilStable(draft: Draft): Layout {
  const guess = sidesOf(draft, plotBox(draft, marginsOf(draft, [], undefined)));
  const points = Math.max(...draft.series.map(({ xs }) => xs.length), 1);
  let room: AxisRoom = { length: guess.across, shown: undefined, slot: guess.along / points };
  let found: Fitting | undefined;
  for (let pass = 1; pass < MAX_PASSES; pass++) {
    found = layOutIn(draft, room, found);
    if (isSameRoom(found.room, room, draft.labels.length > 0)) return found.layout;
    room = found.room;
  }
  return layOutWithFewerMembers(draft, room);
}

/**
 * Used if there is no stable layout. For example, another member would fit, but its large value needs wider
 * labels on the value axis, so that it no longer fits. The value axes then keep the width that they once had,
 * so that fewer members are shown.
 */
function layOutWithFewerMembers(draft: Draft, room: AxisRoom): Layout {
  const found = layOutIn(draft, room);
  if (isSameRange(found.room.shown, room.shown)) return found.layout;
  const kept = found.layout.values.map((axis) => axis.room);
  return layOutWithFewerMembers(draft, { ...found.room, kept });
}

const withoutTitle = <Axis extends AxisOptions>(axis: Axis) => ({ ...axis, title: {} });
const withoutLabels = <Axis extends AxisOptions>(axis: Axis) => ({
  ...axis,
  labels: { ...axis.labels, enabled: false },
});

/**
 * Calculates the positions of the axes and the plot. Low charts get no titles, and the lowest ones no labels.
 */
export function layOutPlot(input: PlotInput): Layout {
  const draft = draftOf(input);
  const full = layOutUntilStable(draft);
  if (full.plot.height >= MIN_HEIGHT_WITH_TITLES) return full;
  const mainOptions = withoutTitle(draft.mainOptions);
  const valueOptions = draft.valueOptions.map(withoutTitle);
  const untitled = layOutUntilStable({ ...draft, mainOptions, valueOptions });
  if (untitled.plot.height >= MIN_HEIGHT_WITH_LABELS) return untitled;
  return layOutUntilStable(
    draft.isInverted
      ? { ...draft, mainOptions, valueOptions: valueOptions.map(withoutLabels) }
      : { ...draft, mainOptions: withoutLabels(mainOptions), valueOptions },
  );
}
