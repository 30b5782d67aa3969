import { categoriesOf } from "./axes/categories.ts";
import { layOutDates, layOutNumbers } from "./axes/continuousAxis.ts";
import type { MainAxis, MainAxisInput, MemberView } from "./axes/mainAxis.ts";
import { layOutMembers } from "./axes/memberAxis.ts";
import { valueAxesOf } from "./axes/reach.ts";
import type { Range } from "./axes/valueAxis.ts";
import { formatValues } from "./axes/valueLabels.ts";
import { scaleValueAxes } from "./axes/valueScale.ts";
import { type PointLabel, readLabels } from "./labels.ts";
import { look } from "./look.ts";
import type {
  AxisOptions,
  ChartOptions,
  FrameOptions,
  MemberAxisOptions,
  ValueAxisOptions,
} from "./options.ts";
import { readSeries, type Series, stackSeries } from "./series.ts";
import type { Box } from "./shapes.ts";
import { type Font, fontOf, lineHeight, type MeasureText, strong } from "./text.ts";

/** Between the plot and the labels along it. */
export const LABEL_DISTANCE = 7;
const TITLE_DISTANCE = 4;
/** Between groups of members and what they hold together, where they stand beside each other. */
export const GROUP_DISTANCE = 10;
export const SCROLLBAR_SPACE = 14;
const MOST_PASSES = 4;

/** Everything that decides how a chart looks. */
export interface ChartInput {
  readonly options: ChartOptions;
  readonly width: number;
  readonly height: number;
  readonly measure: MeasureText;
  readonly locale?: string | undefined;
  /** Places of the series that are switched off. */
  readonly hidden?: ReadonlySet<number> | undefined;
  readonly view?: MemberView | undefined;
}

export interface PlacedValueAxis extends Range {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  readonly positions: readonly number[];
  readonly texts: readonly string[];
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
  readonly measure: MeasureText;
  readonly isInverted: boolean;
  readonly plot: Box;
  readonly main: MainAxis;
  readonly mainOptions: MemberAxisOptions;
  readonly isMainVisible: boolean;
  readonly values: readonly PlacedValueAxis[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
}

interface Margins {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

function spacingOf({ chart = {}, title }: ChartOptions): Margins {
  const [top = 10, right = 3, bottom = 3, left = 3] = chart.spacing ?? [];
  const titleHeight = title?.text ? look.titleSize * 2 : 0;
  return {
    top: (chart.spacingTop ?? top) + titleHeight,
    right: chart.spacingRight ?? right,
    bottom: chart.spacingBottom ?? bottom,
    left: chart.spacingLeft ?? left,
  };
}

/** Margins that somebody set hold, whatever the labels need. */
function marginsOf(
  { marginTop, marginRight, marginBottom, marginLeft }: FrameOptions,
  needed: Margins,
): Margins {
  return {
    top: marginTop ?? needed.top,
    right: marginRight ?? needed.right,
    bottom: marginBottom ?? needed.bottom,
    left: marginLeft ?? needed.left,
  };
}

function titleRoom({ title }: AxisOptions, font: Font): number {
  return title?.text ? lineHeight(font) + TITLE_DISTANCE : 0;
}

function areLabelled({ labels }: AxisOptions): boolean {
  return labels?.enabled !== false;
}

interface Draft extends Omit<Layout, "plot" | "main" | "values"> {
  readonly valueOptions: readonly ValueAxisOptions[];
  readonly locale: string;
  readonly spacing: Margins;
  readonly view: MemberView | undefined;
}

function placeValueAxes(draft: Draft, shown: Range | undefined, length: number): PlacedValueAxis[] {
  const { font, measure, locale, isInverted } = draft;
  const { valueOptions, series, labels } = draft;
  const input = { options: valueOptions, series, labels, shown, isInverted, font, measure };
  const axes = valueAxesOf(input).map((axis) => ({ ...axis, length }));
  const taken = { near: 0, far: 0 };
  return scaleValueAxes(axes).map((scale, index) => {
    const { options = {}, visible = false } = axes[index] ?? {};
    const texts =
      visible && areLabelled(options)
        ? formatValues(scale.positions, locale, options.labels?.format)
        : [];
    const depth = isInverted
      ? lineHeight(font)
      : Math.max(...texts.map((text) => measure(text, font)), 0);
    const labelRoom = texts.length > 0 ? Math.ceil(depth) + LABEL_DISTANCE : 0;
    // Beside a plot, a title stands over its axis, where it takes no width.
    const room = visible ? labelRoom + (isInverted ? titleRoom(options, font) : 0) : 0;
    const side = options.opposite ? "far" : "near";
    const offset = taken[side];
    taken[side] += room;
    return { ...scale, options, visible, texts, room, offset };
  });
}

function roomOn(values: readonly PlacedValueAxis[], isOpposite: boolean): number {
  return values
    .filter(({ options }) => Boolean(options.opposite) === isOpposite)
    .reduce((sum, { room }) => sum + room, 0);
}

/** How far the labels of the main axis reach out from the plot. */
function mainRoom(
  { isMainVisible, mainOptions, isInverted, font, measure }: Draft,
  main: MainAxis,
): number {
  if (!isMainVisible) return 0;
  const title = titleRoom(mainOptions, font);
  if (!areLabelled(mainOptions) || main.labels.length === 0) return title;
  const labels = LABEL_DISTANCE + Math.ceil(main.depth) + title;
  if (!isInverted) return labels + lineHeight(font) * main.levels.length;
  return main.levels.reduce(
    (room, level) =>
      room + GROUP_DISTANCE + Math.max(...level.map(({ name }) => measure(name, strong(font)))),
    labels,
  );
}

function neededMargins(
  draft: Draft,
  values: readonly PlacedValueAxis[],
  main: MainAxis | undefined,
): Margins {
  const { spacing, isInverted, font } = draft;
  const near = roomOn(values, false);
  const far = roomOn(values, true);
  const mainDepth = main ? mainRoom(draft, main) : LABEL_DISTANCE + lineHeight(font);
  const scrollbar = main?.window ? SCROLLBAR_SPACE : 0;
  const titles = Math.max(
    ...values.map((axis) => (axis.visible ? titleRoom(axis.options, font) : 0)),
    0,
  );
  const needed = isInverted
    ? { top: far, right: scrollbar, bottom: near, left: mainDepth }
    : { top: titles, right: far, bottom: mainDepth + scrollbar, left: near };
  const { chart = {} } = draft.options;
  return marginsOf(chart, {
    top: spacing.top + needed.top,
    right: spacing.right + needed.right,
    bottom: spacing.bottom + needed.bottom,
    left: spacing.left + needed.left,
  });
}

function plotIn({ width, height }: Draft, { top, right, bottom, left }: Margins): Box {
  return {
    left,
    top,
    width: Math.max(width - left - right, 0),
    height: Math.max(height - top - bottom, 0),
  };
}

function layOutMainAxis(input: MainAxisInput): MainAxis {
  const categories = categoriesOf(input.options);
  if (categories?.names.length) return layOutMembers(input, categories);
  return input.options.type === "datetime" ? layOutDates(input) : layOutNumbers(input);
}

function placeMainAxis(draft: Draft, margins: Margins): MainAxis {
  const { isInverted, mainOptions, series, width, font, measure, locale, view } = draft;
  const plot = plotIn(draft, margins);
  return layOutMainAxis({
    options: mainOptions,
    series,
    length: isInverted ? plot.height : plot.width,
    chartWidth: width,
    before: isInverted ? margins.top : margins.left,
    after: isInverted ? margins.bottom : margins.right,
    isVertical: isInverted,
    font,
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
  return one?.min === other?.min && one?.max === other?.max;
}

/**
 * The value axes' ticks depend on their length and on the members in sight, both depend on the
 * other axis' labels, and those on the room that the value axes leave. The first guess mostly holds.
 */
function settle(draft: Draft): Layout {
  const guess = plotIn(draft, neededMargins(draft, [], undefined));
  let length = draft.isInverted ? guess.width : guess.height;
  let shown: Range | undefined;
  for (let pass = 1; ; pass++) {
    const values = placeValueAxes(draft, shown, length);
    const main = placeMainAxis(draft, neededMargins(draft, values, undefined));
    const plot = plotIn(draft, neededMargins(draft, values, main));
    const actual = draft.isInverted ? plot.width : plot.height;
    const fitted = fittedMembers(draft, main);
    const isSettled = Math.abs(actual - length) < 1 && isSameRange(fitted, shown);
    if (isSettled || pass === MOST_PASSES) return { ...draft, plot, main, values };
    length = actual;
    shown = fitted;
  }
}

function isShown({ visible }: AxisOptions): boolean {
  return visible !== false && visible !== "partial";
}

/** Finds the place of the axes, and with them of the plot. */
export function layOut(input: ChartInput): Layout {
  const { options, width, height, measure, locale = "en", hidden, view } = input;
  const isInverted = options.chart?.inverted === true;
  const family = options.chart?.style?.fontFamily ?? look.family;
  const font = fontOf(family, look.textSize);
  const valueOptions = options.yAxis?.length ? options.yAxis : [{}];
  const mainOptions = options.xAxis?.[0] ?? {};
  const series = stackSeries(readSeries(options, hidden), options);
  const settings = { family, size: look.textSize, measure };
  const labels = series.flatMap((one) => readLabels(one, valueOptions[one.yAxis], settings));
  return settle({
    options,
    width,
    height,
    measure,
    locale,
    view,
    font,
    isInverted,
    spacing: spacingOf(options),
    mainOptions,
    isMainVisible: isShown(mainOptions) && series.some(({ visible }) => visible),
    valueOptions,
    series,
    labels,
  });
}
