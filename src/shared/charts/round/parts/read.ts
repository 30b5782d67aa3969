import { type Color, defaultColors } from "../../colors.ts";
import { isPointRecord, type SeriesOptions } from "../../options.ts";
import type { ChartInput } from "../../scene.ts";
import { formatValue } from "../../template.ts";

/** A slice of a pie, or a section of a funnel. */
export interface PieOrFunnelPart {
  /** The index of the point in its series. */
  readonly index: number;
  /** The start and end of the part, from 0 to 1. */
  readonly from: number;
  readonly to: number;
  readonly color: Color;
  readonly isPulledOut: boolean;
  /** The texts of the label. They are empty if the options disable the label. */
  readonly name: string;
  readonly value: string;
}

function labelsOf({ dataLabels }: SeriesOptions) {
  return dataLabels && "length" in dataLabels ? dataLabels[0] : dataLabels;
}

/** Hidden points, and points with a value of 0 or less, are left out. */
export function readPieOrFunnelParts({
  options,
  hidden,
  locale = "en",
}: ChartInput): PieOrFunnelPart[] {
  const [series = {}] = options.series ?? [];
  const palette = options.colors?.length ? options.colors : defaultColors;
  const off = hidden?.get(0);
  const labels = labelsOf(series);
  const shown = (series.data ?? []).flatMap((given, index) => {
    const point = isPointRecord(given) ? given : { y: typeof given === "number" ? given : null };
    const size = typeof point.y === "number" && Number.isFinite(point.y) ? point.y : 0;
    return size <= 0 || off === "all" || off?.has(index) ? [] : [{ point, index, size }];
  });
  const total = shown.reduce((sum, { size }) => sum + size, 0);
  let sum = 0;
  return shown.map(({ point, index, size }) => {
    const from = sum / total;
    sum += size;
    return {
      index,
      from,
      to: sum / total,
      color: point.color ?? palette[index % palette.length] ?? defaultColors[0],
      isPulledOut: point.sliced === true,
      name: labels?.nameLabelsEnabled ? (point.name ?? "") : "",
      value: labels?.enabled
        ? (point.dataLabelString ??
          point.description ??
          formatValue(point.uncappedY ?? size, locale))
        : "",
    };
  });
}

/** Reads "30%" as 0.3. Returns the default if the text is not a number. */
export function readPercent(given: string | undefined, usual: number): number {
  const percent = Number.parseFloat(given ?? "");
  return Number.isFinite(percent) ? Math.min(Math.max(percent / 100, 0), 1) : usual;
}
