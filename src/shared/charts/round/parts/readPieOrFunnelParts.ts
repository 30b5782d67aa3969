import { type Color, defaultColors } from "../../colors.ts";
import { isPointRecord, type SeriesOptions } from "../../options.ts";
import type { ChartInput } from "../../scene.ts";
import { formatAxisValue } from "../../template.ts";

/** A slice of a pie, or a section of a funnel. */
export interface PieOrFunnelPart {
  /** The index of the point in its series. */
  readonly index: number;
  /** Where the slice or section starts and ends, as a share of all values: 0 to 1. */
  readonly from: number;
  readonly to: number;
  readonly color: Color;
  readonly isPulledOut: boolean;
  /** Empty if the options disable this text of the label. */
  readonly name: string;
  readonly value: string;
}

function getLabelOptions({ dataLabels }: SeriesOptions) {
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
  const hiddenPoints = hidden?.get(0);
  const labels = getLabelOptions(series);
  const shown = (series.data ?? []).flatMap((pointOptions, index) => {
    const point = isPointRecord(pointOptions)
      ? pointOptions
      : { y: typeof pointOptions === "number" ? pointOptions : null };
    const size = typeof point.y === "number" && Number.isFinite(point.y) ? point.y : 0;
    return size <= 0 || hiddenPoints === "all" || hiddenPoints?.has(index)
      ? []
      : [{ point, index, size }];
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
          formatAxisValue(point.uncappedY ?? size, locale))
        : "",
    };
  });
}

/** Reads "30%" as 0.3. Returns the default if the text is not a number. */
export function readPercent(text: string | undefined, defaultShare: number): number {
  const percent = Number.parseFloat(text ?? "");
  return Number.isFinite(percent) ? Math.min(Math.max(percent / 100, 0), 1) : defaultShare;
}
