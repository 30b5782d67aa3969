import { log } from "../../../shared/core/log.ts";
import { readStyle } from "../../../shared/data-grid/cells/readStyle.ts";
import type { SparkLineOptions } from "../state/swapGrid.ts";

/** The height of the drawing in a row, and what stays free around it. */
const SPARKLINE_HEIGHT = 18;
const MARGIN = 3;
const COLOR = "#5179d6";

/** The figures of a small chart, which the server sends as a text. */
export function readSparkline(given: unknown): readonly number[] | undefined {
  if (given === undefined || given === null || given === "") return undefined;
  try {
    const values: unknown = typeof given === "string" ? JSON.parse(given) : given;
    return Array.isArray(values) ? values.map(readValue) : undefined;
  } catch (error) {
    log.error("Error parsing JSON for Sparkline:", error);
    return undefined;
  }
}

/** Points may come with their place on the other axis. */
function readValue(given: unknown): number {
  const value = Array.isArray(given) ? given.at(-1) : given;
  return value === null ? Number.NaN : Number(value);
}

interface Scale {
  x(index: number): number;
  y(value: number): number;
}

function scaleSparkline(
  values: readonly number[],
  width: number,
  { valueAxisDomain = [], sparklineSeriesType }: SparkLineOptions,
): Scale {
  const known = values.filter(Number.isFinite);
  // Columns and areas stand on zero.
  const base = isLine(sparklineSeriesType) ? [] : [0];
  const low = valueAxisDomain[0] ?? Math.min(...known, ...base);
  const high = valueAxisDomain[1] ?? Math.max(...known, ...base);
  const height = SPARKLINE_HEIGHT - 2 * MARGIN;
  const step =
    (width - 2 * MARGIN) / Math.max(1, values.length - (isBars(sparklineSeriesType) ? 0 : 1));
  const y = (value: number) => {
    const share = high > low ? (value - low) / (high - low) : 0.5;
    return MARGIN + height * (1 - Math.max(0, Math.min(share, 1)));
  };
  return { x: (index) => MARGIN + index * step, y };
}

const isBars = (type = "line") => type === "column" || type === "bar";
const isLine = (type = "line") => type === "line";

/** The drawing as commands of a path. Where a value is missing, the line has a gap. */
export function drawSparkline(
  values: readonly number[],
  width: number,
  options: SparkLineOptions,
): string {
  const { sparklineSeriesType } = options;
  const { x, y } = scaleSparkline(values, width, options);
  const write = (value: number) => value.toFixed(1);
  if (isBars(sparklineSeriesType)) {
    const bar = Math.max(1, x(1) - x(0) - 1);
    return values
      .map((value, at) =>
        Number.isFinite(value)
          ? `M${write(x(at))} ${write(y(0))}V${write(y(value))}h${write(bar)}V${write(y(0))}z`
          : "",
      )
      .join("");
  }
  const line = values
    .map((value, at) => {
      if (!Number.isFinite(value)) return "";
      const starts = at === 0 || !Number.isFinite(values[at - 1]);
      return `${starts ? "M" : "L"}${write(x(at))} ${write(y(value))}`;
    })
    .join("");
  return isLine(sparklineSeriesType) ? line : `${line}V${write(y(0))}H${write(x(0))}z`;
}

/** Its colours come from the server, and may load nothing. */
export function styleSparkline(options: SparkLineOptions): string {
  const {
    sparklineSeriesType,
    fillColor = COLOR,
    strokeColor = COLOR,
    strokeWidth = 1.25,
  } = options;
  const fill = isLine(sparklineSeriesType) ? "none" : fillColor;
  return readStyle(`fill:${fill};stroke:${strokeColor};stroke-width:${strokeWidth}`);
}
