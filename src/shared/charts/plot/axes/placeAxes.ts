import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { formatValues } from "../../template.ts";
import type { Font } from "../../text.ts";
import type { Draft } from "../draft.ts";
import {
  areLabelsInside,
  hasLabels,
  labelFont,
  type Margins,
  plotBox,
  titleFont,
  titleRoom,
} from "../margins.ts";
import type { Series } from "../series.ts";
import { categoriesOf } from "./categories.ts";
import { layOutDates, layOutNumbers } from "./continuousAxis.ts";
import { LABEL_DISTANCE, labelOffsetOf, rotatedSize } from "./labelsBelow.ts";
import type { MainAxis, MainAxisInput } from "./mainAxis.ts";
import { layOutMeasure } from "./measureAxis.ts";
import { layOutMembers } from "./memberAxis.ts";
import { valueAxesOf } from "./reach.ts";
import { scaleValueAxes } from "./valueScale.ts";

const MAX_TITLE_WIDTH = 70;

export interface PlacedValueAxis extends Range {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  readonly positions: readonly number[];
  readonly texts: readonly string[];
  readonly font: Font;
  /** The height of the axis below or above the plot, or its width beside the plot, in pixels. */
  readonly room: number;
  /**
   * The distance between the plot and the axis, in pixels. It is 0 unless there are other axes in between.
   */
  readonly offset: number;
}

/** Returns the height of the labels and title of a horizontal axis, or their width at a vertical axis. */
function valueAxisRoom(
  { isInverted, font, measure }: Draft,
  { options, texts, ...axis }: Pick<PlacedValueAxis, "options" | "texts" | "font" | "offset">,
): number {
  const widest = Math.max(...texts.map((text) => measure(text, axis.font)), 0);
  const [, below] = rotatedSize(widest, axis.font, options.labels?.rotation ?? 0);
  const depth = isInverted ? below + labelOffsetOf(options.labels, axis.font) : widest;
  const areBeside = texts.length > 0 && !areLabelsInside(options, isInverted);
  const labels = areBeside ? Math.ceil(depth) + LABEL_DISTANCE : 0;
  if (isInverted) return labels + titleRoom(options, font);
  // The title of the axis next to the plot can extend over the plot, so it needs no space here.
  if (axis.offset === 0 || !options.title?.text) return labels;
  const title = measure(options.title.text, titleFont(options, font)) + LABEL_DISTANCE;
  return Math.max(labels, Math.min(title, MAX_TITLE_WIDTH));
}

/**
 * The space for the value axes. The layout of these axes depends on it, and also changes it. `layOutPlot`
 * therefore repeats the layout until both match.
 */
export interface AxisRoom {
  /** The length of the value axes, in pixels. */
  readonly length: number;
  /** The members whose values must fit on the axes. Undefined means all members. */
  readonly shown: Range | undefined;
  /** The width of a point along the main axis, in pixels. */
  readonly slot: number;
  /** The least `thickness` of each value axis. Undefined if there is no limit. */
  readonly kept?: readonly number[];
}

/**
 * Adds a percent sign if the axis shows shares. With a template for values, such as "{value} €", shares would
 * look like values.
 */
function formatFor(series: readonly Series[], given: string | undefined): string | undefined {
  const areShares = series.length > 0 && series.every((one) => one.options.stacking === "percent");
  return areShares && !given?.includes("%") ? "{value}%" : given;
}

export function placeValueAxes(draft: Draft, room: AxisRoom): PlacedValueAxis[] {
  const { locale, isInverted, valueOptions, series, labels } = draft;
  const input = { options: valueOptions, series, labels, isInverted, ...room };
  const axes = valueAxesOf(input);
  const taken = { near: 0, far: 0 };
  return scaleValueAxes(axes).map((scale, index) => {
    const { options = {}, visible = false } = axes[index] ?? {};
    const hasTexts = visible && hasLabels(options);
    const own = series.filter(({ visible: isSeen, yAxis }) => isSeen && yAxis === index);
    const format = formatFor(own, options.labels?.format);
    const texts = hasTexts ? formatValues(scale.positions, locale, format) : [];
    const font = labelFont(options, draft.font);
    const side = options.opposite ? "far" : "near";
    const offset = taken[side];
    const needed = visible ? valueAxisRoom(draft, { options, texts, font, offset }) : 0;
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

export function placeMainAxis(draft: Draft, margins: Margins): MainAxis {
  const { isInverted, mainOptions, series, width, mainFont, measure, locale, view } = draft;
  const plot = plotBox(draft, margins);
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
