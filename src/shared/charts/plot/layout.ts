import type { AxisOptions } from "../options.ts";
import type { Range } from "../range.ts";
import type { Box } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import {
  type PlacedValueAxis,
  placeMainAxis,
  placeValueAxes,
  type Room,
} from "./axes/placeAxes.ts";
import { type Draft, draftOf, type PlotInput } from "./draft.ts";
import { type Margins, marginsOf, plotIn } from "./margins.ts";

/** Where a plot would be lower, what stands over and below it gives way to its points: titles first. */
const LEAST_TITLED = 40;
const LEAST_LABELLED = 16;
/** From this one on, only what could cost a value its place still counts. */
const MOST_PASSES = 4;
/** The value axes' labels take a little of each column that was not known at first. */
const SLOT_TOLERANCE = 0.2;

/** A chart whose axes have their place. */
export interface Layout extends Draft {
  readonly plot: Box;
  readonly main: MainAxis;
  readonly values: readonly PlacedValueAxis[];
}

/** The members that the value axes are to fit: those in sight, unless the user is moving them. */
function fittedMembers({ view }: Draft, { window }: MainAxis): Range | undefined {
  if (!window) return undefined;
  if (view && "fitted" in view) return view.fitted;
  return { min: window.min, max: window.max };
}

function isSameRange(one: Range | undefined, other: Range | undefined): boolean {
  // A margin that is no number leads to NaN, which would never be the same.
  return Object.is(one?.min, other?.min) && Object.is(one?.max, other?.max);
}

function isSameRoom(one: Room, other: Room, hasLabels: boolean): boolean {
  return (
    Math.abs(one.length - other.length) < 1 &&
    isSameRange(one.shown, other.shown) &&
    // How wide columns are matters only to the labels that stand at them.
    (!hasLabels || Math.abs(one.slot - other.slot) <= other.slot * SLOT_TOLERANCE)
  );
}

/** How far the plot reaches along the main axis, and across it. */
function sidesOf({ isInverted }: Draft, { width, height }: Box) {
  return isInverted ? { along: height, across: width } : { along: width, across: height };
}

interface Fitting {
  readonly layout: Layout;
  /** Around the main axis, before its own labels were known. */
  readonly margins: Margins;
  /** What the axes have found to be their room. */
  readonly room: Room;
}

/** Whether the main axis is as long as before, and lies in the same place. */
function hasSameEnds({ isInverted }: Draft, one: Margins, other: Margins): boolean {
  return isInverted
    ? one.top === other.top && one.bottom === other.bottom
    : one.left === other.left && one.right === other.right;
}

/** Lays the axes out as if they had this room. */
function layOutIn(draft: Draft, room: Room, before?: Fitting): Fitting {
  const values = placeValueAxes(draft, room);
  const margins = marginsOf(draft, values, undefined);
  const main =
    before && hasSameEnds(draft, before.margins, margins)
      ? before.layout.main
      : placeMainAxis(draft, margins);
  const plot = plotIn(draft, marginsOf(draft, values, main));
  const { along, across } = sidesOf(draft, plot);
  const slot = (along * main.pointRange) / (main.range.max - main.range.min);
  return {
    layout: { ...draft, plot, main, values },
    margins,
    room: { length: across, shown: fittedMembers(draft, main), slot },
  };
}

/**
 * The value axes' ticks depend on their length and on the members in sight, both depend on the
 * other axis' labels, and those on the room that the value axes leave. The first guess mostly holds.
 */
function settle(draft: Draft): Layout {
  const guess = sidesOf(draft, plotIn(draft, marginsOf(draft, [], undefined)));
  const points = Math.max(...draft.series.map(({ xs }) => xs.length), 1);
  let room: Room = { length: guess.across, shown: undefined, slot: guess.along / points };
  let found: Fitting | undefined;
  for (let pass = 1; pass < MOST_PASSES; pass++) {
    found = layOutIn(draft, room, found);
    if (isSameRoom(found.room, room, draft.labels.length > 0)) return found.layout;
    room = found.room;
  }
  return settleMembers(draft, room);
}

/**
 * Where one more member fits only as long as the value axes don't hold it, they keep the room that
 * they once had: then ever fewer members show, until the axes fit just these.
 */
function settleMembers(draft: Draft, room: Room): Layout {
  const found = layOutIn(draft, room);
  if (isSameRange(found.room.shown, room.shown)) return found.layout;
  const kept = found.layout.values.map((axis) => axis.room);
  return settleMembers(draft, { ...found.room, kept });
}

const withoutTitle = <Axis extends AxisOptions>(axis: Axis) => ({ ...axis, title: {} });
const withoutLabels = <Axis extends AxisOptions>(axis: Axis) => ({
  ...axis,
  labels: { ...axis.labels, enabled: false },
});

/** Finds the place of the axes, and with them of the plot. */
export function layOut(input: PlotInput): Layout {
  const draft = draftOf(input);
  const full = settle(draft);
  if (full.plot.height >= LEAST_TITLED) return full;
  const mainOptions = withoutTitle(draft.mainOptions);
  const valueOptions = draft.valueOptions.map(withoutTitle);
  const untitled = settle({ ...draft, mainOptions, valueOptions });
  if (untitled.plot.height >= LEAST_LABELLED) return untitled;
  return settle(
    draft.isInverted
      ? { ...draft, mainOptions, valueOptions: valueOptions.map(withoutLabels) }
      : { ...draft, mainOptions: withoutLabels(mainOptions), valueOptions },
  );
}
