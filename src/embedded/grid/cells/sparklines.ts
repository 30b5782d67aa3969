import { log } from "../../../shared/core/log.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import { sanitizeStyle } from "../../../shared/grid-cells/sanitizeStyle.ts";
import { formatNumber } from "../../text/pageTexts.ts";
import type { SparklineStyle } from "../state/serverGrid.ts";
import type { Sparkline } from "./WidgetCellLook.ts";

/** The height of a small chart, in pixels. */
const SPARKLINE_HEIGHT = 18;
const MARGIN = 3;
const LABEL_PX = 7;
/** The average width of a character in a label, in pixels. */
const LETTER_PX = 4.5;
/** A value between two gaps is drawn as a line of this length, because a single point would be invisible. */
const SINGLE_VALUE_PX = 3;
const COLOR = "#5179d6";

export interface Point {
  /** NaN if the value is missing. */
  readonly value: number;
  readonly name: string;
}

/**
 * Reads the points of a small chart, such as `[["Jan",5],["Feb",7]]`. Servers send them as JSON. Some send
 * only the values.
 */
export function readSparklinePoints(data: unknown): readonly Point[] | undefined {
  if (data === undefined || data === null || data === "") return undefined;
  try {
    const points: unknown = typeof data === "string" ? JSON.parse(data) : data;
    return Array.isArray(points) ? points.map(readPoint) : undefined;
  } catch (error) {
    log.error("Error parsing JSON for Sparkline:", error);
    return undefined;
  }
}

function readPoint(data: unknown): Point {
  const [name, value] = Array.isArray(data) ? data : ["", data];
  return { name: String(name ?? ""), value: readNumber(value) ?? Number.NaN };
}

const isLine = (type = "line") => type === "line";

/** Converts the points of a small chart to positions in pixels. */
interface Scale {
  /**
   * Returns the centre of the point with this index, in pixels from the left. In a bar chart, from the top.
   */
  pointPosition(index: number): number;
  /** Returns the position of a value, in pixels from the top. In a bar chart, from the left. */
  valuePosition(value: number): number;
  readonly pointDistance: number;
}

function makeScale(points: readonly Point[], width: number, options: SparklineStyle): Scale {
  const { valueAxisDomain = [], sparklineSeriesType: type } = options;
  const known = points.map(({ value }) => value).filter(Number.isFinite);
  // Bars and areas start at zero, so their axis must include it.
  const base = isLine(type) ? [] : [0];
  const low = valueAxisDomain[0] ?? Math.min(...known, ...base);
  const high = valueAxisDomain[1] ?? Math.max(...known, ...base);
  const isBar = type === "bar";
  const length = (isBar ? SPARKLINE_HEIGHT : width) - 2 * MARGIN;
  const extent = (isBar ? width : SPARKLINE_HEIGHT) - 2 * MARGIN;
  const hasRoom = isBar || type === "column";
  const pointDistance = length / Math.max(1, points.length - (hasRoom ? 0 : 1));
  // If all values are equal, a line is in the middle of its chart, and bars and areas are at the start of the
  // axis.
  const level = isLine(type) ? 0.5 : 0;
  return {
    pointDistance,
    pointPosition: (index) => MARGIN + (index + (hasRoom ? 0.5 : 0)) * pointDistance,
    valuePosition(value) {
      const share = high > low ? Math.max(0, Math.min((value - low) / (high - low), 1)) : level;
      return MARGIN + extent * (isBar ? share : 1 - share);
    },
  };
}

/** Returns the chart as the `d` attribute of an SVG path. Missing values leave gaps. */
export function makeSparklinePath({ points, width, options }: Sparkline): string {
  const { pointPosition, valuePosition, pointDistance } = makeScale(points, width, options);
  const write = (...numbers: number[]) => numbers.map((number) => number.toFixed(1)).join(" ");
  const type = options.sparklineSeriesType;
  const [zero, thick] = [valuePosition(0), Math.max(1, pointDistance - 1)];
  if (type === "column" || type === "bar") {
    const draw = ({ value }: Point, index: number) => {
      const start = pointPosition(index) - thick / 2;
      if (!Number.isFinite(value)) return "";
      return type === "bar"
        ? `M${write(zero, start)}H${write(valuePosition(value))}v${write(thick)}H${write(zero)}z`
        : `M${write(start, zero)}V${write(valuePosition(value))}h${write(thick)}V${write(zero)}z`;
    };
    return points.map(draw).join("");
  }
  const isThere = (index: number) => Number.isFinite(points[index]?.value);
  const pieces = points.map(({ value }, index) => {
    if (!isThere(index)) return "";
    const [x, y] = [pointPosition(index), valuePosition(value)];
    if (isLine(type)) {
      if (isThere(index - 1)) return `L${write(x, y)}`;
      return isThere(index + 1)
        ? `M${write(x, y)}`
        : `M${write(x - SINGLE_VALUE_PX / 2, y)}h${SINGLE_VALUE_PX}`;
    }
    // An area is interrupted where values are missing. Each of its parts starts and ends at zero.
    const start = isThere(index - 1) ? "" : `M${write(x, zero)}`;
    return `${start}L${write(x, y)}${isThere(index + 1) ? "" : `V${write(zero)}z`}`;
  });
  return pieces.join("");
}

/**
 * Returns the labels of the points, if they are switched on. Leaves out labels that would overlap the
 * previous one.
 */
export function buildPointLabels({ points, width, options }: Sparkline) {
  const { enabled, color, labelFormatter, placement } = options.labelOptions ?? {};
  if (!enabled) return [];
  const { pointPosition, valuePosition } = makeScale(points, width, options);
  const isBar = options.sparklineSeriesType === "bar";
  let end = Number.NEGATIVE_INFINITY;
  return points.flatMap((point, index) => {
    if (!Number.isFinite(point.value)) return [];
    const text = labelFormatter ? formatPoint(point, options) : formatNumber(point.value);
    const half = (text.length * LETTER_PX) / 2;
    const position = [pointPosition(index), valuePosition(point.value)];
    const [x = 0, y = 0] = isBar ? position.toReversed() : position;
    const left = Math.max(half, Math.min(x, width - half));
    const beside = y + (placement === "bottom" ? LABEL_PX : -1);
    const top = Math.max(LABEL_PX / 2, Math.min(beside, SPARKLINE_HEIGHT));
    const [from, to] = isBar ? [top - LABEL_PX, top] : [left - half, left + half];
    if (from < end) return [];
    end = to;
    return [{ text, left, top, color: color ? sanitizeStyle(`fill:${color}`) : "" }];
  });
}

/** Returns a text with all points, such as "Jan: 5; Feb: 7", for screen readers. */
export function formatAllPoints({ points, options }: Sparkline): string {
  const known = points.filter(({ value }) => Number.isFinite(value));
  return known.map((point) => formatPoint(point, options)).join("; ");
}

/**
 * Returns the point that is nearest to the pointer. `crosshairPath` draws a horizontal and a vertical line
 * through it.
 */
export function findNearestPoint({ points, width, options }: Sparkline, x: number, y: number) {
  const { pointPosition, valuePosition, pointDistance } = makeScale(points, width, options);
  const isBar = options.sparklineSeriesType === "bar";
  const nearest = Math.round(((isBar ? y : x) - pointPosition(0)) / pointDistance);
  const index = Math.max(0, Math.min(nearest, points.length - 1));
  const point = points[index];
  if (!point || !Number.isFinite(point.value)) return undefined;
  const position = [pointPosition(index), valuePosition(point.value)];
  const [left = 0, top = 0] = isBar ? position.toReversed() : position;
  return { point, crosshairPath: `M${left} 0V${SPARKLINE_HEIGHT}M0 ${top}H${width}` };
}

/** Returns a text such as "Jan: 5". The options of the column may contain another format. */
export function formatPoint({ name, value }: Point, { labelOptions }: SparklineStyle): string {
  const labelFormat = labelOptions?.labelFormatter;
  const figure = formatNumber(value);
  if (!labelFormat) return name ? `${name}: ${figure}` : figure;
  return labelFormat.replace(/\{(name|value)\}/g, (_, part) => (part === "name" ? name : figure));
}

/** The colours come from the server, so `sanitizeStyle` removes everything that could load a resource. */
export function buildSparklineStyle(options: SparklineStyle): string {
  const {
    sparklineSeriesType,
    fillColor = COLOR,
    strokeColor = COLOR,
    strokeWidth = 1.25,
  } = options;
  const fill = isLine(sparklineSeriesType) ? "none" : fillColor;
  return sanitizeStyle(`fill:${fill};stroke:${strokeColor};stroke-width:${strokeWidth}`);
}
