import { hideOverlappingLabels } from "../../overlap.ts";
import {
  bottom,
  centredBaseline,
  type PlacedText,
  right,
  type Shape,
  snapToPixel,
  strokePath,
} from "../../shapes.ts";
import { lineHeight, shorten } from "../../text.ts";
import { theme } from "../../theme.ts";
import {
  anchorForRotation,
  LABEL_DISTANCE,
  labelOffsetOf,
  placeTextBelow,
} from "../axes/labelsBelow.ts";
import type { PlacedValueAxis } from "../axes/placeAxes.ts";
import type { Layout } from "../layout.ts";
import { areLabelsInside, titleFont } from "../margins.ts";
import { valueScaling, valueToPixel } from "../place.ts";

const TITLE_GAP = 4;
/** In pixels, between the edge of the plot and labels that are inside the plot. */
const INNER_GAP = 2;
const TICK_LENGTH = 4;

interface Tick {
  readonly value: number;
  readonly text: string;
  readonly at: number;
}

function ticksOf(layout: Layout, axis: PlacedValueAxis): Tick[] {
  const scaling = valueScaling(layout, axis);
  return axis.positions.map((value, index) => ({
    value,
    text: axis.texts[index] ?? "",
    at: valueToPixel(scaling, value),
  }));
}

export function drawGrid(layout: Layout): Shape[] {
  const { plot, isInverted } = layout;
  return layout.values.flatMap((axis) => {
    const { gridLineWidth = 0, gridLineColor = theme.gridLine } = axis.options;
    if (!axis.visible || gridLineWidth <= 0) return [];
    const d = ticksOf(layout, axis).map(({ at }) =>
      isInverted
        ? `M${snapToPixel(at)} ${plot.top}v${plot.height}`
        : `M${plot.left} ${snapToPixel(at)}h${plot.width}`,
    );
    return { kind: "path", d: d.join(""), stroke: gridLineColor, strokeWidth: gridLineWidth };
  });
}

/** If labels overlap, zero and the ends of the axis are shown, because they are the most important values. */
function rankOf({ value }: Tick, index: number, count: number): number {
  if (value === 0) return 2;
  return index === 0 || index === count - 1 ? 1 : 0;
}

function labelsOf(layout: Layout, axis: PlacedValueAxis): PlacedText[] {
  const { measure, isInverted, plot, width } = layout;
  const { font, options } = axis;
  const rotation = options.labels?.rotation ?? 0;
  const height = lineHeight(font);
  const isFar = axis.options.opposite === true;
  const distance = areLabelsInside(options, isInverted) ? -INNER_GAP : axis.offset + LABEL_DISTANCE;
  const ticks = ticksOf(layout, axis);
  const labels = ticks.map((tick, index) => {
    const rank = rankOf(tick, index, ticks.length);
    if (isInverted) {
      const size = rotation ? height : measure(tick.text, font);
      const x = rotation ? tick.at : Math.min(Math.max(tick.at, size / 2), width - size / 2);
      const top = isFar
        ? plot.top - distance - font.size + 1
        : bottom(plot) + distance + labelOffsetOf(options.labels, font) - 1;
      const box = { left: x - size / 2 - 3, top: 0, width: size + 6, height: 1 };
      return { ...placeTextBelow(tick.text, x, top, font, rotation), rank, box };
    }
    const x = isFar ? right(plot) + distance : plot.left - distance;
    const y = Math.max(tick.at + (options.labels?.y ?? centredBaseline(0, font)), font.size - 1);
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
function titleWidth({ plot, isInverted, values }: Layout, axis: PlacedValueAxis): number {
  if (isInverted) return plot.width;
  const isOuter = values.some(
    ({ visible, options, offset }) =>
      visible &&
      options.title?.text &&
      !options.opposite === !axis.options.opposite &&
      offset < axis.offset,
  );
  return isOuter ? axis.room - TITLE_GAP : axis.offset + axis.room + plot.width / 2;
}

/** Above or below the plot, the title is outside of the labels. Beside the plot, it is above them. */
function drawTitle(layout: Layout, axis: PlacedValueAxis): Shape[] {
  const { title, opposite: isFar = false } = axis.options;
  if (!title?.text) return [];
  const { plot, isInverted, measure } = layout;
  const font = titleFont(axis.options, layout.font);
  const outer = axis.offset + axis.room;
  const color = title.style?.color ?? theme.softInk;
  const text = shorten(title.text, titleWidth(layout, axis), font, measure);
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
function linesOf(layout: Layout, axis: PlacedValueAxis): Shape[] {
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
  const markOf = ({ at: tick }: Tick) =>
    isInverted
      ? `M${snapToPixel(tick)} ${at}v${outwards}`
      : `M${at} ${snapToPixel(tick)}h${outwards}`;
  return [
    ...strokePath(() => line, lineColor, lineWidth),
    ...strokePath(() => ticksOf(layout, axis).map(markOf).join(""), tickColor, tickWidth),
  ];
}

export function drawValueAxes(layout: Layout): Shape[] {
  const { isInverted } = layout;
  return layout.values.flatMap((axis) => {
    if (!axis.visible) return [];
    const sideAnchor = axis.options.opposite ? "start" : "end";
    const color = axis.options.labels?.style?.color ?? theme.softInk;
    const anchor = isInverted ? anchorForRotation(axis.options.labels?.rotation ?? 0) : sideAnchor;
    const texts = areLabelsInside(axis.options, isInverted) ? [] : labelsOf(layout, axis);
    return [
      ...linesOf(layout, axis),
      { kind: "texts", font: axis.font, color, anchor, texts },
      ...drawTitle(layout, axis),
    ] satisfies Shape[];
  });
}

/** Draws the labels of value axes that are inside the plot. They must be on top of the series. */
export function drawInnerValues(layout: Layout): Shape[] {
  return layout.values
    .filter(({ visible, options }) => visible && areLabelsInside(options, layout.isInverted))
    .map((axis) => ({
      kind: "texts",
      font: axis.font,
      color: axis.options.labels?.style?.color ?? theme.ink,
      anchor: axis.options.opposite ? "end" : "start",
      halo: theme.halo,
      texts: labelsOf(layout, axis),
    }));
}
