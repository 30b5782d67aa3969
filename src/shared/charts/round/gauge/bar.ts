import { hideOverlappingLabels } from "../../hideOverlappingLabels.ts";
import type { ChartInput } from "../../scene.ts";
import { type Box, baselineForCenter, formatPixel, right, type Shape } from "../../shapes.ts";
import { type Font, getChartFont } from "../../text.ts";
import { theme } from "../../theme.ts";
import { getFittingFont, moveBoxIntoChart } from "../fitIntoChart.ts";
import { getBandBreadth, toGaugeColor } from "./gaugeColors.ts";
import { type GaugeReading, makeScaleTicks, positionOnScale } from "./scale.ts";

const MARGIN_PX = 10;
const BREADTH_PX = { least: 8, most: 24 };
const GAP_PX = 8;
const MIN_GAP_PX = 2;
const LABEL_SIZES = { least: 11, most: 18 };
/**
 * The shape that marks the value on the bar. `length` and `breadth` are multiples of those of the bar, so the
 * marker is broader than the bar.
 */
const MARKER = { length: 0.02, breadth: 1.4, fill: "#E6E6E6", stroke: "#737373" };
const MIN_MARKER_PX = 5;

function boxPath({ left, top, width, height }: Box): string {
  const [x, y, w, h] = [left, top, width, height].map(formatPixel);
  return `M${x} ${y}h${w}v${h}H${x}z`;
}

interface Bar {
  readonly isHorizontal: boolean;
  readonly hasScale: boolean;
  readonly box: Box;
  readonly font: Font;
  readonly valueFont: Font;
  /** In pixels, between the bar and the labels of its scale. */
  readonly gap: number;
}

function clampSize(size: number, { least, most }: typeof BREADTH_PX): number {
  return Math.min(Math.max(size, least), most);
}

/**
 * The value is above the bar, and the scale below it. If there is too little room for both, there is no
 * scale.
 */
function layOutHorizontal(area: Box, fonts: Pick<Bar, "font" | "valueFont">): Bar {
  const both = fonts.valueFont.size + fonts.font.size;
  const hasScale = area.height >= both + BREADTH_PX.least + 3 * MIN_GAP_PX;
  const letters = hasScale ? both : fonts.valueFont.size;
  // In low charts, the gaps above and below the texts are smaller.
  const gap = clampSize((area.height - letters - BREADTH_PX.least) / 3, {
    least: MIN_GAP_PX,
    most: GAP_PX,
  });
  const [above, below] = [fonts.valueFont.size + gap, letters - fonts.valueFont.size + gap];
  const height = clampSize(area.height - above - below - gap, BREADTH_PX);
  // Leave a gap between the scale and the edge of the chart.
  const top = area.top + above + (area.height - above - below - gap - height) / 2;
  const width = Math.max(area.width - MARGIN_PX * 2, 0);
  const box = { left: area.left + MARGIN_PX, top, width, height };
  return { ...fonts, isHorizontal: true, hasScale, box, gap: gap * 0.75 };
}

/** The scale is on the left of the bar, and the value on the right. */
function layOutVertical(
  area: Box,
  fonts: Pick<Bar, "font" | "valueFont">,
  scaleWidth: number,
  valueWidth: number,
): Bar {
  const width = clampSize(area.width / 4, BREADTH_PX);
  const all = scaleWidth + valueWidth + GAP_PX * 2 + width;
  const left = area.left + (area.width - all) / 2 + scaleWidth + GAP_PX;
  const height = Math.max(area.height - MARGIN_PX * 2, 0);
  const box = { left, top: area.top + MARGIN_PX, width, height };
  return { ...fonts, isHorizontal: false, hasScale: true, box, gap: GAP_PX };
}

function layOutBar(
  input: ChartInput,
  area: Box,
  reading: GaugeReading,
  isHorizontal: boolean,
): Bar {
  const font = getChartFont(input, theme.textSize);
  const room = isHorizontal ? area.width : area.width * 0.45;
  // In low charts, the text of the value is smaller.
  const most = isHorizontal ? Math.min(area.height / 3, LABEL_SIZES.most) : LABEL_SIZES.most;
  const valueFont = getFittingFont(input, reading.text, room, { ...LABEL_SIZES, most });
  const fonts = { font, valueFont };
  if (isHorizontal) return layOutHorizontal(area, fonts);
  const texts = makeScaleTicks(reading.scale, area.height, input.locale ?? "en").map(
    ({ text }) => text,
  );
  const scaleWidth = Math.max(...texts.map((text) => input.measure(text, font)), 0);
  return layOutVertical(area, fonts, scaleWidth, input.measure(reading.text, fonts.valueFont));
}

/** `from` and `to` are positions on the bar, from 0 to 1. `breadth` is a share of the bar's breadth. */
function getBarSection({ box, isHorizontal }: Bar, from: number, to: number, breadth = 1): Box {
  const { left, top, width, height } = box;
  const inset = (1 - breadth) / 2;
  return isHorizontal
    ? {
        left: left + from * width,
        width: (to - from) * width,
        top: top + inset * height,
        height: breadth * height,
      }
    : {
        left: left + inset * width,
        width: breadth * width,
        top: top + (1 - to) * height,
        height: (to - from) * height,
      };
}

function drawMarker(bar: Bar, share: number): Shape {
  const length = bar.isHorizontal ? bar.box.width : bar.box.height;
  const half = Math.max(MARKER.length, MIN_MARKER_PX / Math.max(length, MIN_MARKER_PX)) / 2;
  return {
    kind: "path",
    d: boxPath(getBarSection(bar, share - half, share + half, MARKER.breadth)),
    fill: MARKER.fill,
    stroke: MARKER.stroke,
    strokeWidth: 1,
    lineJoin: "round",
  };
}

function drawScale(input: ChartInput, bar: Bar, { scale }: GaugeReading): Shape {
  const { isHorizontal, box, font, gap } = bar;
  const length = isHorizontal ? box.width : box.height;
  const ticks = makeScaleTicks(scale, length, input.locale ?? "en");
  const labels = ticks.map(({ value, text }, index) => {
    const at = getBarSection(bar, positionOnScale(value, scale), positionOnScale(value, scale));
    const [width, height] = [input.measure(text, font), font.size];
    const [left, top] = isHorizontal
      ? [at.left - width / 2, at.top + at.height + gap]
      : [at.left - gap - width, at.top - height / 2];
    const isEnd = index === 0 || index === ticks.length - 1;
    return {
      text,
      rank: isEnd ? 1 : 0,
      box: moveBoxIntoChart({ left, top, width, height }, input),
    };
  });
  return {
    kind: "texts",
    font,
    color: theme.softTextColor,
    anchor: "middle",
    texts: hideOverlappingLabels(labels).map(({ text, box: place }) => ({
      text,
      x: place.left + place.width / 2,
      y: baselineForCenter(place.top + place.height / 2, font),
    })),
  };
}

function drawValue(input: ChartInput, bar: Bar, text: string, share: number): Shape {
  const { valueFont: font, isHorizontal } = bar;
  const at = getBarSection(bar, share, share, MARKER.breadth);
  const [width, height] = [input.measure(text, font), font.size];
  const [left, top] = isHorizontal
    ? [at.left - width / 2, at.top - height - GAP_PX / 4]
    : [right(at) + GAP_PX / 2, at.top - height / 2];
  const place = moveBoxIntoChart({ left, top, width, height }, input);
  const y = baselineForCenter(place.top + height / 2, font);
  const texts = [{ text, x: place.left + width / 2, y }];
  return { kind: "texts", font, color: theme.textColor, anchor: "middle", texts };
}

/** Draws a gauge with a straight scale, and a marker at the value. */
export function drawBar(
  input: ChartInput,
  area: Box,
  reading: GaugeReading,
  isHorizontal: boolean,
): Shape[] {
  const bar = layOutBar(input, area, reading, isHorizontal);
  const { scale, value, bands, text } = reading;
  const share = positionOnScale(value ?? scale.min, scale);
  return [
    ...(bands.length > 0
      ? []
      : [{ kind: "path", d: boxPath(bar.box), fill: theme.axisLine } as const]),
    ...bands.map(({ from, to, color = theme.axisLine }): Shape => {
      const part = getBarSection(
        bar,
        positionOnScale(from, scale),
        positionOnScale(to, scale),
        getBandBreadth(color),
      );
      return { kind: "path", d: boxPath(part), fill: toGaugeColor(color) };
    }),
    ...(bar.hasScale ? [drawScale(input, bar, reading)] : []),
    ...(value === undefined ? [] : [drawMarker(bar, share)]),
    drawValue(input, bar, text, share),
  ];
}
