import type { ColorScale } from "../colorScale.ts";
import { look } from "../look.ts";
import type { AxisOptions, ChartOptions, MemberAxisOptions, ValueAxisOptions } from "../options.ts";
import type { Range } from "../range.ts";
import type { ChartInput } from "../scene.ts";
import type { Box } from "../shapes.ts";
import { formatValues } from "../template.ts";
import { type Font, fontOf, type MeasureText } from "../text.ts";
import { categoriesOf } from "./axes/categories.ts";
import { layOutDates, layOutNumbers } from "./axes/continuousAxis.ts";
import { dropOf, LABEL_DISTANCE, turnedSize } from "./axes/labelsBelow.ts";
import type { MainAxis, MainAxisInput, MemberView } from "./axes/mainAxis.ts";
import { layOutMeasure } from "./axes/measureAxis.ts";
import { layOutMembers } from "./axes/memberAxis.ts";
import { valueAxesOf } from "./axes/reach.ts";
import { scaleValueAxes } from "./axes/valueScale.ts";
import { type PointLabel, readLabels } from "./labels.ts";
import {
  areInside,
  areLabelled,
  type FixedMargins,
  fixedMarginsOf,
  headroomOf,
  type Margins,
  marginsOf,
  plotIn,
  spacingOf,
  titleFont,
  titleRoom,
} from "./margins.ts";
import { readSeries } from "./read.ts";
import type { Series } from "./series.ts";
import { stackSeries } from "./stacks.ts";

const WIDEST_TITLE = 70;
/** Where a plot would be lower, what stands over and below it gives way to its points: titles first. */
const LEAST_TITLED = 40;
const LEAST_LABELLED = 16;
/** From this one on, only what could cost a value its place still counts. */
const MOST_PASSES = 4;
/** The value axes' labels take a little of each column that was not known at first. */
const SLOT_TOLERANCE = 0.2;

export interface PlotInput extends ChartInput {
  readonly view?: MemberView | undefined;
  readonly scale?: ColorScale | undefined;
}

export interface PlacedValueAxis extends Range {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  readonly positions: readonly number[];
  readonly texts: readonly string[];
  readonly font: Font;
  /** Pixels beside the plot. */
  readonly room: number;
  /** Pixels from the plot to the axis, past other axes on its side. */
  readonly offset: number;
}

/** A chart whose axes have their place. */
export interface Layout {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly font: Font;
  /** Of the labels along the main axis. */
  readonly mainFont: Font;
  readonly measure: MeasureText;
  readonly isInverted: boolean;
  readonly plot: Box;
  readonly main: MainAxis;
  readonly mainOptions: MemberAxisOptions;
  readonly isMainVisible: boolean;
  readonly values: readonly PlacedValueAxis[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  /** Pixels over the plot that belong to the labels of its points. */
  readonly headroom: number;
}

function labelFont({ labels }: AxisOptions, { family, size }: Font): Font {
  return fontOf(family, size, labels?.style);
}

export interface Draft extends Omit<Layout, "plot" | "main" | "values"> {
  readonly valueOptions: readonly ValueAxisOptions[];
  readonly locale: string;
  readonly spacing: Margins;
  readonly fixed: FixedMargins;
  readonly view: MemberView | undefined;
}

/** Pixels that an axis takes beside the plot for its labels, and for its title where it needs some. */
function valueRoom(
  { isInverted, font, measure }: Draft,
  { options, texts, ...axis }: Pick<PlacedValueAxis, "options" | "texts" | "font" | "offset">,
): number {
  const widest = Math.max(...texts.map((text) => measure(text, axis.font)), 0);
  const [, below] = turnedSize(widest, axis.font, options.labels?.rotation ?? 0);
  const depth = isInverted ? below + dropOf(options.labels, axis.font) : widest;
  const areBeside = texts.length > 0 && !areInside(options, isInverted);
  const labels = areBeside ? Math.ceil(depth) + LABEL_DISTANCE : 0;
  if (isInverted) return labels + titleRoom(options, font);
  // A title stands over its axis and the plot, unless another axis lies between.
  if (axis.offset === 0 || !options.title?.text) return labels;
  const title = measure(options.title.text, titleFont(options, font)) + LABEL_DISTANCE;
  return Math.max(labels, Math.min(title, WIDEST_TITLE));
}

/** What the value axes depend on, and what depends on them in turn. */
interface Room {
  /** Pixels of the value axes. */
  readonly length: number;
  /** The members that they are to fit. */
  readonly shown: Range | undefined;
  /** Pixels along the main axis that a point may take. */
  readonly slot: number;
  /** Pixels beside the plot that each value axis keeps, even if it needs fewer. */
  readonly kept?: readonly number[];
}

function placeValueAxes(draft: Draft, room: Room): PlacedValueAxis[] {
  const { locale, isInverted, valueOptions, series, labels } = draft;
  const input = { options: valueOptions, series, labels, isInverted, ...room };
  const axes = valueAxesOf(input);
  const taken = { near: 0, far: 0 };
  return scaleValueAxes(axes).map((scale, index) => {
    const { options = {}, visible = false } = axes[index] ?? {};
    const hasTexts = visible && areLabelled(options);
    const texts = hasTexts ? formatValues(scale.positions, locale, options.labels?.format) : [];
    const font = labelFont(options, draft.font);
    const side = options.opposite ? "far" : "near";
    const offset = taken[side];
    const needed = visible ? valueRoom(draft, { options, texts, font, offset }) : 0;
    const beside = Math.max(needed, room.kept?.[index] ?? 0);
    taken[side] += beside;
    return { ...scale, options, visible, texts, font, room: beside, offset };
  });
}

function layOutMainAxis(input: MainAxisInput): MainAxis {
  const categories = categoriesOf(input.options);
  if (categories?.names.length) return layOutMembers(input, categories);
  if (input.series.some(({ type }) => type.comparesMeasures)) return layOutMeasure(input);
  return input.options.type === "datetime" ? layOutDates(input) : layOutNumbers(input);
}

function placeMainAxis(draft: Draft, margins: Margins): MainAxis {
  const { isInverted, mainOptions, series, width, mainFont, measure, locale, view } = draft;
  const plot = plotIn(draft, margins);
  return layOutMainAxis({
    options: mainOptions,
    series,
    length: isInverted ? plot.height : plot.width,
    chartWidth: width,
    before: isInverted ? margins.top : margins.left,
    after: isInverted ? margins.bottom : margins.right,
    isVertical: isInverted,
    font: mainFont,
    measure,
    locale,
    view,
  });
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

function isShown({ visible }: AxisOptions): boolean {
  return visible !== false && visible !== "partial";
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

/** All that doesn't depend on places. */
function draftOf(input: PlotInput): Draft {
  const { options, width, height, measure, locale = "en", hidden, view, scale } = input;
  const isInverted = options.chart?.inverted === true;
  const family = options.chart?.style?.fontFamily ?? look.family;
  const font = fontOf(family, look.textSize);
  const valueOptions = options.yAxis?.length ? options.yAxis : [{}];
  const mainOptions = options.xAxis?.[0] ?? {};
  const series = stackSeries(readSeries(options, hidden, scale), options);
  const settings = { family, size: look.textSize, measure, locale };
  const labels = series.flatMap((one) => readLabels(one, valueOptions[one.yAxis], settings));
  const draft = {
    options,
    width,
    height,
    measure,
    locale,
    view,
    font,
    mainFont: labelFont(mainOptions, font),
    isInverted,
    spacing: spacingOf(options, input),
    fixed: fixedMarginsOf(options, input),
    mainOptions,
    isMainVisible: isShown(mainOptions) && series.some(({ visible }) => visible),
    valueOptions,
    series,
    labels,
  };
  return { ...draft, headroom: headroomOf(draft) };
}
