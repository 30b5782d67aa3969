import { hideOverlappingLabels } from "../../hideOverlappingLabels.ts";
import {
  baselineForCenter,
  bottom,
  createStrokedPath,
  type PlacedText,
  right,
  type Shape,
  snapToPixel,
} from "../../shapes.ts";
import { lineHeight, shortenText } from "../../text.ts";
import { theme } from "../../theme.ts";
import type { PlacedValueAxis } from "../axes/placeAxes.ts";
import {
  getRotatedTextAnchor,
  getVerticalLabelOffset,
  LABEL_DISTANCE,
  placeTextBelowAxis,
} from "../axes/placeText.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import { areLabelsInsidePlot, getAxisTitleFont } from "../margins.ts";
import { getValueAxisScaling, valueToPixel } from "../placeSeries.ts";

const TITLE_GAP = 4;
/** In pixels, between the edge of the plot and labels that are inside the plot. */
const INNER_GAP = 2;
const TICK_LENGTH = 4;

interface Tick {
  readonly value: number;
  readonly text: string;
  readonly position: number;
}

function getTicks(layout: PlotLayout, axis: PlacedValueAxis): Tick[] {
  const scaling = getValueAxisScaling(layout, axis);
  return axis.ticks.map((value, index) => ({
    value,
    text: axis.tickLabels[index] ?? "",
    position: valueToPixel(scaling, value),
  }));
}

export function drawGridLines(layout: PlotLayout): Shape[] {
  const { plot, isInverted } = layout;
  return layout.valueAxes.flatMap((axis) => {
    const { gridLineWidth = 0, gridLineColor = theme.gridLine } = axis.options;
    if (!axis.visible || gridLineWidth <= 0) return [];
    const d = getTicks(layout, axis).map(({ position }) =>
      isInverted
        ? `M${snapToPixel(position)} ${plot.top}v${plot.height}`
        : `M${plot.left} ${snapToPixel(position)}h${plot.width}`,
    );
    return { kind: "path", d: d.join(""), stroke: gridLineColor, strokeWidth: gridLineWidth };
  });
}

/** If labels overlap, zero and the ends of the axis are shown, because they are the most important values. */
function getLabelRank({ value }: Tick, index: number, count: number): number {
  if (value === 0) return 2;
  return index === 0 || index === count - 1 ? 1 : 0;
}

function placeTickLabels(layout: PlotLayout, axis: PlacedValueAxis): PlacedText[] {
  const { measure, isInverted, plot, width } = layout;
  const { font, options } = axis;
  const rotation = options.labels?.rotation ?? 0;
  const height = lineHeight(font);
  const isFar = axis.options.opposite === true;
  const distance = areLabelsInsidePlot(options, isInverted)
    ? -INNER_GAP
    : axis.offset + LABEL_DISTANCE;
  const ticks = getTicks(layout, axis);
  const labels = ticks.map((tick, index) => {
    const rank = getLabelRank(tick, index, ticks.length);
    if (isInverted) {
      const size = rotation ? height : measure(tick.text, font);
      const x = rotation
        ? tick.position
        : Math.min(Math.max(tick.position, size / 2), width - size / 2);
      const top = isFar
        ? plot.top - distance - font.size + 1
        : bottom(plot) + distance + getVerticalLabelOffset(options.labels, font) - 1;
      const box = { left: x - size / 2 - 3, top: 0, width: size + 6, height: 1 };
      return { ...placeTextBelowAxis(tick.text, x, top, font, rotation), rank, box };
    }
    const x = isFar ? right(plot) + distance : plot.left - distance;
    const y = Math.max(
      tick.position + (options.labels?.y ?? baselineForCenter(0, font)),
      font.size - 1,
    );
    return { x, y, text: tick.text, rank, box: { left: 0, top: y, width: 1, height: height - 3 } };
  });
  return hideOverlappingLabels(labels).map(({ x, y, text, rotation: turn }) => ({
    x,
    y,
    text,
    ...(turn && { rotation: turn }),
  }));
}

/**
 * The title of the axis next to the plot can extend to the middle of the plot. The title of another axis ends
 * where the next title starts.
 */
function getMaxTitleWidth(
  { plot, isInverted, valueAxes }: PlotLayout,
  axis: PlacedValueAxis,
): number {
  if (isInverted) return plot.width;
  const isOuter = valueAxes.some(
    ({ visible, options, offset }) =>
      visible &&
      options.title?.text &&
      !options.opposite === !axis.options.opposite &&
      offset < axis.offset,
  );
  return isOuter ? axis.thickness - TITLE_GAP : axis.offset + axis.thickness + plot.width / 2;
}

/** Above or below the plot, the title is outside of the labels. Beside the plot, it is above them. */
function drawTitle(layout: PlotLayout, axis: PlacedValueAxis): Shape[] {
  const { title, opposite: isFar = false } = axis.options;
  if (!title?.text) return [];
  const { plot, isInverted, measure } = layout;
  const font = getAxisTitleFont(axis.options, layout.font);
  const outer = axis.offset + axis.thickness;
  const color = title.style?.color ?? theme.softTextColor;
  const text = shortenText(title.text, getMaxTitleWidth(layout, axis), font, measure);
  if (isInverted) {
    const y = isFar ? plot.top - outer + font.size : bottom(plot) + outer - 3;
    const shape = { text, x: plot.left + plot.width / 2, y } as const;
    return [{ kind: "texts", font, color, anchor: "middle", texts: [shape] }];
  }
  const x = isFar ? right(plot) + outer : plot.left - outer;
  // The title must be above the topmost label of the axis, and above the labels of the highest points.
  const rise = Math.max(lineHeight(font) * 0.8, layout.headroom + TITLE_GAP);
  const shape = { text, x, y: plot.top - rise } as const;
  return [{ kind: "texts", font, color, anchor: isFar ? "end" : "start", texts: [shape] }];
}

/** Draws the line of the axis, and a tick mark at each label. */
function drawAxisLine(layout: PlotLayout, axis: PlacedValueAxis): Shape[] {
  const { options, offset } = axis;
  const { lineWidth = 0, lineColor = theme.axisLine } = options;
  const { tickWidth = 0, tickLength = TICK_LENGTH, tickColor = lineColor } = options;
  const { plot, isInverted } = layout;
  const isFar = options.opposite === true;
  const [near, far] = isInverted
    ? [bottom(plot) + offset, plot.top - offset]
    : [plot.left - offset, right(plot) + offset];
  const at = snapToPixel(isFar ? far : near);
  const line = isInverted
    ? `M${plot.left} ${at}h${plot.width}`
    : `M${at} ${plot.top}v${plot.height}`;
  const outwards = isFar === isInverted ? -tickLength : tickLength;
  const markOf = ({ position: tick }: Tick) =>
    isInverted
      ? `M${snapToPixel(tick)} ${at}v${outwards}`
      : `M${at} ${snapToPixel(tick)}h${outwards}`;
  return [
    ...createStrokedPath(() => line, lineColor, lineWidth),
    ...createStrokedPath(() => getTicks(layout, axis).map(markOf).join(""), tickColor, tickWidth),
  ];
}

export function drawValueAxes(layout: PlotLayout): Shape[] {
  const { isInverted } = layout;
  return layout.valueAxes.flatMap((axis) => {
    if (!axis.visible) return [];
    const sideAnchor = axis.options.opposite ? "start" : "end";
    const color = axis.options.labels?.style?.color ?? theme.softTextColor;
    const anchor = isInverted
      ? getRotatedTextAnchor(axis.options.labels?.rotation ?? 0)
      : sideAnchor;
    const texts = areLabelsInsidePlot(axis.options, isInverted)
      ? []
      : placeTickLabels(layout, axis);
    return [
      ...drawAxisLine(layout, axis),
      { kind: "texts", font: axis.font, color, anchor, texts },
      ...drawTitle(layout, axis),
    ] satisfies Shape[];
  });
}

/** Draws the labels of value axes that are inside the plot. They must be on top of the series. */
export function drawLabelsInsidePlot(layout: PlotLayout): Shape[] {
  return layout.valueAxes
    .filter(({ visible, options }) => visible && areLabelsInsidePlot(options, layout.isInverted))
    .map((axis) => ({
      kind: "texts",
      font: axis.font,
      color: axis.options.labels?.style?.color ?? theme.textColor,
      anchor: axis.options.opposite ? "end" : "start",
      halo: theme.halo,
      texts: placeTickLabels(layout, axis),
    }));
}
