import { LABEL_DISTANCE, type Layout, type PlacedValueAxis } from "../layout.ts";
import { look } from "../look.ts";
import { hideOverlappingLabels } from "../overlap.ts";
import { scale, valueScaling } from "../place.ts";
import { bottom, centredBaseline, crisp, type Lettering, right, type Shape } from "../shapes.ts";
import { lineHeight, shorten } from "../text.ts";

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
    at: scale(scaling, value),
  }));
}

export function drawGrid(layout: Layout): Shape[] {
  const { plot, isInverted } = layout;
  return layout.values.flatMap((axis) => {
    const { gridLineWidth = 0, gridLineColor = look.gridLine } = axis.options;
    if (!axis.visible || gridLineWidth <= 0) return [];
    const d = ticksOf(layout, axis).map(({ at }) =>
      isInverted
        ? `M${crisp(at)} ${plot.top}v${plot.height}`
        : `M${plot.left} ${crisp(at)}h${plot.width}`,
    );
    return { kind: "path", d: d.join(""), stroke: gridLineColor, strokeWidth: gridLineWidth };
  });
}

/** Zero and the ends say most about an axis, so their labels stay where not all fit. */
function rankOf({ value }: Tick, index: number, count: number): number {
  if (value === 0) return 2;
  return index === 0 || index === count - 1 ? 1 : 0;
}

function labelsOf(layout: Layout, axis: PlacedValueAxis): Lettering[] {
  const { font, measure, isInverted, plot, width } = layout;
  const height = lineHeight(font);
  const isFar = axis.options.opposite === true;
  const distance = axis.offset + LABEL_DISTANCE;
  const ticks = ticksOf(layout, axis);
  const labels = ticks.map((tick, index) => {
    const textWidth = measure(tick.text, font);
    const rank = rankOf(tick, index, ticks.length);
    if (isInverted) {
      const x = Math.min(Math.max(tick.at, textWidth / 2), width - textWidth / 2);
      const y = isFar ? plot.top - distance : bottom(plot) + distance + font.size - 2;
      return {
        x,
        y,
        text: tick.text,
        rank,
        box: { left: x - textWidth / 2 - 3, top: 0, width: textWidth + 6, height: 1 },
      };
    }
    const x = isFar ? right(plot) + distance : plot.left - distance;
    const y = centredBaseline(tick.at, font);
    return { x, y, text: tick.text, rank, box: { left: 0, top: y, width: 1, height: height - 3 } };
  });
  return hideOverlappingLabels(labels).map(({ x, y, text }) => ({ x, y, text }));
}

/** The title: over the labels that it belongs to, or below them where they run along the bottom. */
function drawTitle(layout: Layout, axis: PlacedValueAxis): Shape[] {
  const { title, opposite: isFar = false } = axis.options;
  if (!title?.text) return [];
  const { plot, isInverted, font, measure } = layout;
  const outer = axis.offset + axis.room;
  const color = title.style?.color ?? look.softInk;
  const text = shorten(title.text, plot.width / 2, font, measure);
  if (isInverted) {
    const y = isFar ? plot.top - outer + font.size : bottom(plot) + outer - 3;
    const shape = { text, x: plot.left + plot.width / 2, y } as const;
    return [{ kind: "texts", font, color, anchor: "middle", texts: [shape] }];
  }
  const x = isFar ? right(plot) + outer : plot.left - outer;
  const shape = { text, x, y: plot.top - lineHeight(font) * 0.8 } as const;
  return [{ kind: "texts", font, color, anchor: isFar ? "end" : "start", texts: [shape] }];
}

function lineOf(layout: Layout, { options, offset }: PlacedValueAxis): Shape[] {
  const { lineWidth = 0, lineColor = look.axisLine } = options;
  if (lineWidth <= 0) return [];
  const { plot, isInverted } = layout;
  const isFar = options.opposite === true;
  const d = isInverted
    ? `M${plot.left} ${crisp(isFar ? plot.top - offset : bottom(plot) + offset)}h${plot.width}`
    : `M${crisp(isFar ? right(plot) + offset : plot.left - offset)} ${plot.top}v${plot.height}`;
  return [{ kind: "path", d, stroke: lineColor, strokeWidth: lineWidth }];
}

export function drawValueAxes(layout: Layout): Shape[] {
  const { font, isInverted } = layout;
  return layout.values.flatMap((axis) => {
    if (!axis.visible) return [];
    const sideAnchor = axis.options.opposite ? "start" : "end";
    const color = axis.options.labels?.style?.color ?? look.softInk;
    const anchor = isInverted ? "middle" : sideAnchor;
    return [
      ...lineOf(layout, axis),
      { kind: "texts", font, color, anchor, texts: labelsOf(layout, axis) },
      ...drawTitle(layout, axis),
    ] satisfies Shape[];
  });
}
