import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { formatValues } from "../../template.ts";
import type { Font } from "../../text.ts";
import type { Draft } from "../draft.ts";
import {
  areInside,
  areLabelled,
  labelFont,
  type Margins,
  plotIn,
  titleFont,
  titleRoom,
} from "../margins.ts";
import type { Series } from "../series.ts";
import { categoriesOf } from "./categories.ts";
import { layOutDates, layOutNumbers } from "./continuousAxis.ts";
import { dropOf, LABEL_DISTANCE, turnedSize } from "./labelsBelow.ts";
import type { MainAxis, MainAxisInput } from "./mainAxis.ts";
import { layOutMeasure } from "./measureAxis.ts";
import { layOutMembers } from "./memberAxis.ts";
import { valueAxesOf } from "./reach.ts";
import { scaleValueAxes } from "./valueScale.ts";

const WIDEST_TITLE = 70;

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
export interface Room {
  /** Pixels of the value axes. */
  readonly length: number;
  /** The members that they are to fit. */
  readonly shown: Range | undefined;
  /** Pixels along the main axis that a point may take. */
  readonly slot: number;
  /** Pixels beside the plot that each value axis keeps, even if it needs fewer. */
  readonly kept?: readonly number[];
}

/** Shares would else pass for values, above all with the euros that stand beside these. */
function formatFor(series: readonly Series[], given: string | undefined): string | undefined {
  const areShares = series.length > 0 && series.every((one) => one.options.stacking === "percent");
  return areShares && !given?.includes("%") ? "{value}%" : given;
}

/** The value axes in this room. */
export function placeValueAxes(draft: Draft, room: Room): PlacedValueAxis[] {
  const { locale, isInverted, valueOptions, series, labels } = draft;
  const input = { options: valueOptions, series, labels, isInverted, ...room };
  const axes = valueAxesOf(input);
  const taken = { near: 0, far: 0 };
  return scaleValueAxes(axes).map((scale, index) => {
    const { options = {}, visible = false } = axes[index] ?? {};
    const hasTexts = visible && areLabelled(options);
    const own = series.filter(({ visible: isSeen, yAxis }) => isSeen && yAxis === index);
    const format = formatFor(own, options.labels?.format);
    const texts = hasTexts ? formatValues(scale.positions, locale, format) : [];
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

/** The axis that members, dates or numbers run along, between these margins. */
export function placeMainAxis(draft: Draft, margins: Margins): MainAxis {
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
