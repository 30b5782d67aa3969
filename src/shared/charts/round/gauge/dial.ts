import { hideOverlappingLabels, type RankedLabel } from "../../hideOverlappingLabels.ts";
import type { ChartInput } from "../../scene.ts";
import {
  type Box,
  baselineForCenter,
  formatPixel,
  type PlacedText,
  type Shape,
  toRadians,
} from "../../shapes.ts";
import { type Font, getChartFont } from "../../text.ts";
import { theme } from "../../theme.ts";
import { type Circle, getPointOnCircle, getSectorPath } from "../circle.ts";
import { getFittingFont, moveBoxIntoChart } from "../fitIntoChart.ts";
import { fitCircle, fitSemicircle } from "./fitGauge.ts";
import { getBandBreadth, toGaugeColor } from "./gaugeColors.ts";
import { type GaugeReading, makeScaleTicks, positionOnScale } from "./scale.ts";

const HALF_SCALE = { from: -80, to: 80 };
const FULL_SCALE = { from: -150, to: 150 };
const SPACING = { top: 10, side: 3, bottom: 25 };
/** The radius of the disc behind the scale, as a multiple of the scale's radius. */
const DISC = 1.03;
const DISC_FILL = {
  linearGradient: { x1: 0, y1: 0, x2: 0, y2: 1 },
  stops: [
    [0, "#ffffff"],
    [1, "#efebfa"],
  ],
} as const;
const BAND_PX = 12;
const TICK_PX = 6;
const LABEL_DISTANCE_PX = 3;
const PIVOT_PX = 5;
const NEEDLE = { length: 0.93, base: 5, tip: 0.5, color: "#444444" };
/** The distance in pixels from the centre of the dial down to the text of the value. */
const LABEL_BELOW = { half: 23, whole: 60 };
const LABEL_SIZES = { least: 11, most: 17 };
/** In pixels. If the radius of the dial is smaller, its needle is thinner. */
const SLIM_BELOW_PX = 80;
/** In pixels. If the radius of the dial is smaller, only the ends of the scale have labels. */
const SMALL_PX = 60;

interface Label extends RankedLabel {
  readonly angle?: number;
  readonly text: PlacedText;
}

/** Centres a text at this position. If it would then extend beyond the chart, it is moved inside. */
function makeLabel(text: string, x: number, y: number, font: Font, input: ChartInput): Label {
  const [width, height] = [input.measure(text, font), font.size];
  const box = moveBoxIntoChart({ left: x - width / 2, top: y - height / 2, width, height }, input);
  const baseline = baselineForCenter(box.top + height / 2, font);
  return { box, text: { text, x: box.left + width / 2, y: baseline } };
}

function drawNeedle(center: Circle, angle: number): Shape[] {
  const slimness = Math.min(center.radius / SLIM_BELOW_PX, 1);
  const at = (radius: number, turn: number) => {
    const { x, y } = getPointOnCircle(center, radius, angle + turn);
    return `${formatPixel(x)} ${formatPixel(y)}`;
  };
  const { length, base, tip, color } = NEEDLE;
  const end = getPointOnCircle(center, center.radius * length, angle);
  const beside = (turn: number) => {
    const { x, y } = getPointOnCircle(end, tip, angle + turn);
    return `${formatPixel(x)} ${formatPixel(y)}`;
  };
  const [left, right] = [-90, 90].map((turn) => at(base * slimness, turn));
  const d = `M${left}L${beside(-90)}L${beside(90)}L${right}z`;
  const pivot = getSectorPath(center, { inner: 0, outer: PIVOT_PX * slimness, from: 0, to: 360 });
  return [{ kind: "path", d: d + pivot, fill: color }];
}

/** Everything that is needed to draw the parts of a dial. */
interface Dial {
  readonly input: ChartInput;
  readonly reading: GaugeReading;
  readonly isHalf: boolean;
  readonly center: Circle;
  /** The thickness of the coloured ranges of the scale, in pixels. */
  readonly bandWidth: number;
  angleAt(value: number): number;
}

function layOutDial(input: ChartInput, area: Box, reading: GaugeReading, isHalf: boolean): Dial {
  const { from, to } = isHalf ? HALF_SCALE : FULL_SCALE;
  // Small dials have a smaller margin, so that there is room for the value.
  const edge = Math.min(SPACING.top, area.height / 20);
  const center = isHalf ? fitSemicircle(area, SPACING, DISC) : fitCircle(area, edge);
  const angleAt = (value: number) => from + positionOnScale(value, reading.scale) * (to - from);
  const bandWidth = Math.min(BAND_PX, center.radius / 6);
  return { input, reading, isHalf, center, bandWidth, angleAt };
}

function drawDisc({ center, isHalf }: Dial): Shape {
  const disc = isHalf ? { from: -90, to: 90 } : { from: 0, to: 360 };
  const d = getSectorPath(center, { inner: 0, outer: center.radius * DISC, ...disc });
  return { kind: "path", d, fill: DISC_FILL, stroke: theme.axisLine, strokeWidth: 1 };
}

function drawBands({ center, bandWidth, angleAt, reading }: Dial): Shape[] {
  return reading.bands.map(({ from, to, color = theme.axisLine }) => {
    const inner = center.radius - bandWidth * getBandBreadth(color);
    const sector = { inner, outer: center.radius, from: angleAt(from), to: angleAt(to) };
    return { kind: "path", d: getSectorPath(center, sector), fill: toGaugeColor(color) };
  });
}

function placeTickLabels(
  { input, reading, center, bandWidth, angleAt }: Dial,
  font: Font,
): Label[] {
  const { radius } = center;
  const length = radius * toRadians(angleAt(reading.scale.max) - angleAt(reading.scale.min));
  const scaleTicks = makeScaleTicks(
    reading.scale,
    radius < SMALL_PX ? 0 : length,
    input.locale ?? "en",
  );
  const placed = scaleTicks.map(({ value, text }, index) => {
    const angle = angleAt(value);
    const turn = toRadians(angle);
    // Calculate how far the text extends towards the centre of the dial.
    const across = Math.abs(Math.sin(turn)) * input.measure(text, font);
    const reach = (across + Math.abs(Math.cos(turn)) * font.size) / 2;
    const distance = radius - bandWidth - TICK_PX - LABEL_DISTANCE_PX - reach;
    const { x, y } = getPointOnCircle(center, distance, angle);
    const isEnd = index === 0 || index === scaleTicks.length - 1;
    const name = { ...makeLabel(text, x, y, font, input), angle, rank: isEnd ? 1 : 0 };
    return { name, isClear: distance >= reach };
  });
  // In a tiny dial, both labels would be beyond the centre, each near the wrong end of the scale. Return
  // none.
  return placed.every(({ isClear }) => isClear) ? placed.map(({ name }) => name) : [];
}

function placeValueLabel({ input, reading, center, isHalf }: Dial, width: number) {
  const { radius, x, y } = center;
  const font = getFittingFont(input, reading.text, isHalf ? width : radius, LABEL_SIZES);
  const below = isHalf ? LABEL_BELOW.half : Math.min(LABEL_BELOW.whole, radius * 0.42);
  return { font, label: makeLabel(reading.text, x, y + below - font.size * 0.36, font, input) };
}

function drawTicks({ center, bandWidth }: Dial, labels: readonly Label[]): Shape {
  const outer = center.radius - bandWidth;
  const marks = labels.map(({ angle = 0 }) => {
    const ends = [outer, outer - TICK_PX].map((radius) => {
      const { x, y } = getPointOnCircle(center, radius, angle);
      return `${formatPixel(x)} ${formatPixel(y)}`;
    });
    return `M${ends.join("L")}`;
  });
  return { kind: "path", d: marks.join(""), stroke: theme.softTextColor, strokeWidth: 1 };
}

/** Draws a gauge with a round scale and a needle. */
export function drawDial(
  input: ChartInput,
  area: Box,
  reading: GaugeReading,
  isHalf: boolean,
): Shape[] {
  const dial = layOutDial(input, area, reading, isHalf);
  const font = getChartFont(input, theme.textSize);
  const value = placeValueLabel(dial, area.width);
  const [, ...names] = hideOverlappingLabels([
    { ...value.label, rank: 2 },
    ...placeTickLabels(dial, font),
  ]);
  const letters = { kind: "texts", color: theme.textColor, anchor: "middle" } as const;
  return [
    drawDisc(dial),
    ...drawBands(dial),
    drawTicks(dial, names),
    ...(reading.value === undefined ? [] : drawNeedle(dial.center, dial.angleAt(reading.value))),
    // The texts must be on top of the needle.
    { ...letters, font, halo: theme.halo, texts: names.map(({ text }) => text) },
    { ...letters, font: value.font, halo: theme.halo, texts: [value.label.text] },
  ];
}
