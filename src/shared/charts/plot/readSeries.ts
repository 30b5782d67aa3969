import type { ColorScale } from "../colorScale.ts";
import { defaultColors } from "../colors.ts";
import { addDefaults } from "../merge.ts";
import {
  type ChartOptions,
  isPointRecord,
  type PointOptions,
  type SeriesOptions,
} from "../options.ts";
import type { HiddenPoints } from "../scene.ts";
import { theme } from "../theme.ts";
import { readCategories } from "./axes/categories.ts";
import { plotTypes } from "./plotTypes.ts";
import { type PlotType, type Series, toNumberOrNaN } from "./series.ts";
import { stackWaterfallSteps } from "./stacks.ts";

const types = new Map(
  Object.values(plotTypes).flatMap((type) => type.names.map((name) => [name, type] as const)),
);

/** All values of the option `type` for series with two axes. */
export const plotTypeNames: readonly string[] = [...types.keys()];

function getPlotType(name = "line"): PlotType {
  const type = types.get(name);
  if (!type) throw new Error(`A series of the type "${name}" has no place in a plot.`);
  return type;
}

/**
 * A point without an `x` is placed by its index. If the main axis shows a measure, such a point isn't drawn.
 */
function readPoints(data: readonly PointOptions[], isMeasureAxis: boolean) {
  const xs = new Array<number>(data.length);
  const ys = new Array<number>(data.length);
  for (let index = 0; index < data.length; index++) {
    const point = data[index];
    const defaultX = isMeasureAxis ? Number.NaN : index;
    if (isPointRecord(point)) {
      xs[index] = point.x ?? defaultX;
      ys[index] = toNumberOrNaN(point.y);
    } else if (typeof point === "object" && point !== null) {
      xs[index] = point[0] ?? defaultX;
      ys[index] = toNumberOrNaN(point[1]);
    } else {
      xs[index] = index;
      ys[index] = toNumberOrNaN(point);
    }
    // A point that isn't drawn must not affect the value axis.
    if (Number.isNaN(xs[index])) ys[index] = Number.NaN;
  }
  return { xs, ys };
}

/** Columns use the colour axis only if the chart itself has the type "coloredColumn". */
function usesColorAxis({ type }: SeriesOptions, { chart }: ChartOptions): boolean {
  return type === "coloredColumn" ? chart?.type === type : getPlotType(type).comparesMeasures;
}

/**
 * Points without a `colorValue` are grey. The colour of their series could be mistaken for a colour of the
 * colour axis.
 */
function getColorAxisColors(data: readonly PointOptions[], scale: ColorScale) {
  const colors = data.map(scale.colorOf);
  return colors.some(Boolean) ? colors.map((color) => color ?? theme.neutral) : colors;
}

/** Removes the values of hidden points, but not the points, so that the others keep their indexes. */
function withoutHiddenValues<Points extends Pick<Series, "data" | "ys">>(
  points: Points,
  hidden: ReturnType<HiddenPoints["get"]>,
): Points {
  if (!hidden || hidden === "all") return points;
  return {
    ...points,
    data: points.data.map((point, index) => (hidden.has(index) ? null : point)),
    ys: points.ys.map((value, index) => (hidden.has(index) ? Number.NaN : value)),
  };
}

export function readSeries(
  options: ChartOptions,
  hidden?: HiddenPoints,
  scale?: ColorScale,
): Series[] {
  const palette = options.colors?.length ? options.colors : defaultColors;
  const axisCount = Math.max(options.yAxis?.length ?? 0, 1);
  const isMeasureAxis = !readCategories(options.xAxis?.[0] ?? {})?.names.length;
  return (options.series ?? []).map((seriesOptions, index) => {
    const { data = [], ...ownOptions } = seriesOptions;
    const { plotOptions = {} } = options;
    const type = getPlotType(ownOptions.type);
    const read =
      type.readPoints?.(data) ?? readPoints(data, isMeasureAxis && type.comparesMeasures);
    const points = withoutHiddenValues({ ...read, data }, hidden?.get(index));
    const typeDefaults = plotOptions[type.names[0]] ?? {};
    const series = {
      ...points,
      ...(scale &&
        usesColorAxis(ownOptions, options) && { colorAxisColors: getColorAxisColors(data, scale) }),
      index,
      type,
      name: ownOptions.name ?? "",
      color: ownOptions.color ?? palette[index % palette.length] ?? defaultColors[0],
      options: addDefaults(ownOptions, typeDefaults, plotOptions.series ?? {}),
      visible: ownOptions.visible !== false && hidden?.get(index) !== "all",
      yAxis: Math.max(0, Math.min(Math.trunc(ownOptions.yAxis ?? 0), axisCount - 1)),
    };
    return type.stacking === "steps"
      ? { ...series, valueRanges: stackWaterfallSteps(points) }
      : series;
  });
}
