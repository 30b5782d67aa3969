import { addDefaults } from "../merge.ts";
import type { DataLabelFilter, DataLabelOptions, ValueAxisOptions } from "../options.ts";
import { isPointRecord } from "../options.ts";
import { fillTemplate, formatAxisValue, templateForValueLabels } from "../template.ts";
import { createFont, type Font, type MeasureText } from "../text.ts";
import { type Series, startsAtZero } from "./series.ts";

/** The label of a point, before its position is known. */
export interface PointLabel {
  readonly series: Series;
  readonly index: number;
  readonly options: DataLabelOptions;
  readonly text: string;
  readonly font: Font;
  readonly width: number;
  readonly height: number;
  /**
   * Whether the options fix the start of the axis, and the point is there. The label is then above the point,
   * even if the value is negative.
   */
  readonly isAtAxisStart: boolean;
}

type LabelledAxis = Pick<ValueAxisOptions, "autoMin" | "min" | "labels">;

export interface LabelSettings {
  readonly family: string;
  readonly size: number;
  readonly measure: MeasureText;
  readonly locale: string;
}

/**
 * The height of a label, as a multiple of its font size. Labels are low, because digits don't extend below
 * the baseline.
 */
const LETTER_HEIGHT = 1.1;
/** The height of a label includes this many empty pixels above the digits, and the same number below them. */
export const EMPTY_LABEL_PX = 2;
/** In pixels, between neighbouring labels. Without this gap, two numbers would look like one. */
const LABEL_GAP = 3;

type Comparable = number | string;

const comparisons = new Map<string, (one: Comparable, other: Comparable) => boolean>([
  [">", (one, other) => one > other],
  ["<", (one, other) => one < other],
  [">=", (one, other) => one >= other],
  ["<=", (one, other) => one <= other],
  // biome-ignore lint/suspicious/noDoubleEquals: the operator "==" of filters is loose, too.
  ["==", (one, other) => one == other],
  ["===", (one, other) => one === other],
]);

/** With an unknown operator, the filter accepts no point. */
function passesFilter(
  filter: DataLabelFilter | undefined,
  point: { readonly [name: string]: unknown },
): boolean {
  if (!filter) return true;
  const compare = comparisons.get(filter.operator);
  return compare?.(point[filter.property] as Comparable, filter.value as Comparable) ?? false;
}

/**
 * Whether the label is below its point. This is the case for negative values, except on lines. Markers
 * without a line follow the same rule as columns, so that both have their labels on the same side.
 */
export function isLabelBelow({ series, index, isAtAxisStart }: PointLabel): boolean {
  const isFromZero = startsAtZero(series) || series.options.lineWidth === 0;
  return (series.ys[index] ?? 0) < 0 && !isAtAxisStart && isFromZero;
}

type LabelOptions = DataLabelOptions | readonly DataLabelOptions[] | undefined;

function isList(options: LabelOptions): options is readonly DataLabelOptions[] {
  return Array.isArray(options);
}

/**
 * Completes the label options of a point with those of its series. Both can be lists, because a point can
 * have several labels.
 */
function mergeLabelOptions(own: LabelOptions, ofSeries: LabelOptions): readonly DataLabelOptions[] {
  if (isList(own))
    return own.map((one, index) =>
      addDefaults(one, (isList(ofSeries) ? ofSeries[index] : ofSeries) ?? {}),
    );
  const list = isList(ofSeries) ? ofSeries : [ofSeries ?? {}];
  return own ? list.map((one) => addDefaults(own, one)) : list;
}

/**
 * Whether the options fix the start of the axis, and the point is there. Such a point has a label even if its
 * value is 0.
 */
function isAtFixedStart(axis: LabelledAxis | undefined, y: number): boolean {
  return axis?.autoMin === false && typeof axis.min === "number" && y <= axis.min;
}

/** Returns the value that the point had before it was reduced to fit the axis, or converted to percent. */
function realValueAt({ data, originalValues, ys }: Series, index: number): number {
  const point = data[index];
  const uncapped = isPointRecord(point) ? point.uncappedY : undefined;
  return uncapped ?? (originalValues ?? ys)[index] ?? Number.NaN;
}

function getLabelText(
  options: DataLabelOptions,
  series: Series,
  index: number,
  axis: LabelledAxis | undefined,
  locale: string,
): string {
  const point = series.data[index];
  const y = realValueAt(series, index);
  const fields = isPointRecord(point) ? point : {};
  if (typeof options.format === "string") {
    const context = { point: { ...fields, y }, series: { name: series.name } };
    return fillTemplate(options.format, context, { locale });
  }
  if (y === 0 && !isAtFixedStart(axis, y) && !fields.forceMinLabel) return "";
  if (fields.description !== undefined) return fields.description;
  const format = templateForValueLabels(
    axis?.labels?.format,
    series.options.stacking === "percent",
  );
  return Number.isNaN(y) ? "" : formatAxisValue(y, locale, format);
}

/** Returns the labels of a series that are enabled and not empty. */
export function makePointLabels(
  series: Series,
  axis: LabelledAxis | undefined,
  { family, size, measure, locale }: LabelSettings,
): PointLabel[] {
  const seriesOptions = series.options.dataLabels;
  const isEnabled = isList(seriesOptions)
    ? seriesOptions.some(({ enabled }) => enabled)
    : seriesOptions?.enabled;
  const havePointsOptions = series.data.some((point) => isPointRecord(point) && point.dataLabels);
  if (!series.visible || !(isEnabled || havePointsOptions)) return [];

  const labelAt = (index: number, options: DataLabelOptions): PointLabel[] => {
    const y = series.ys[index] ?? Number.NaN;
    const isAtAxisStart = isAtFixedStart(axis, y);
    const text = getLabelText(options, series, index, axis, locale);
    if (!text) return [];
    const font = createFont(family, size, options.style);
    const padding = options.padding ?? 0;
    const width = measure(text, font) + padding * 2 + LABEL_GAP;
    const height = Math.ceil(font.size * LETTER_HEIGHT) + padding * 2;
    return [{ series, index, options, text, font, width, height, isAtAxisStart }];
  };
  return series.data.flatMap((point, index) => {
    // Points without a value have no label, except for the sums of a waterfall.
    if (Number.isNaN(series.ys[index]) && series.type.stacking !== "steps") return [];
    const y = realValueAt(series, index);
    const own = isPointRecord(point) ? point : undefined;
    return mergeLabelOptions(own?.dataLabels, seriesOptions)
      .filter(({ enabled, filter }) => enabled && passesFilter(filter, { ...own, y }))
      .flatMap((options) => labelAt(index, options));
  });
}
