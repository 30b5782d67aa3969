import type { AxisOptions } from "../options.ts";
import { type Box, boxPath, type Shape } from "../shapes.ts";
import { fontOf, shorten } from "../text.ts";
import { theme } from "../theme.ts";
import type { PlotInput } from "./draft.ts";
import type { PointLabel } from "./labels.ts";
import { type Layout, layOutPlot } from "./layout.ts";
import { blockBoxes } from "./marks/blocks.ts";
import { columnBoxes, columnSlots } from "./marks/column.ts";
import { drawLabels } from "./marks/labels/drawLabels.ts";
import type { PlacedLabel } from "./marks/labels/placeLabel.ts";
import { placeLabels } from "./marks/labels/placeLabels.ts";
import { drawMainAxis } from "./marks/mainAxis.ts";
import { drawBands, drawMarkingLabels, drawPlotLines, markedAxes } from "./marks/plotMarkings.ts";
import { drawScrollbar } from "./marks/scrollbar.ts";
import { drawGrid, drawInnerValues, drawValueAxes } from "./marks/valueAxis.ts";
import { isInPlot, type PlacedSeries, placeSeries } from "./place.ts";

type Boxes = readonly (Box | undefined)[];

/** In pixels. Lines and markers can extend beyond the plot by this much. */
const OVERHANG = 6;

/** The positions of all points and labels in a plot. */
export interface PlotPositions {
  readonly layout: Layout;
  /** The last series is on top of the others. */
  readonly series: readonly PlacedSeries[];
  /** The rectangles of columns and blocks, by series. */
  readonly boxes: ReadonlyMap<PlacedSeries, Boxes>;
  readonly labels: readonly PlacedLabel[];
}

export interface Plot extends PlotPositions {
  readonly shapes: readonly Shape[];
}

function inDrawingOrder(placed: readonly PlacedSeries[]): PlacedSeries[] {
  const level = ({ series }: PlacedSeries) => series.options.zIndex ?? series.type.level;
  return placed.toSorted((one, other) => level(one) - level(other));
}

/** Returns the box at which the label of a point is placed: the column, or the marker on a line. */
function anchorAt(
  layout: Layout,
  placed: PlacedSeries,
  boxes: Boxes | undefined,
  index: number,
): Box | undefined {
  const { along, across, isInverted } = placed;
  if (!isInPlot(layout, along[index])) return undefined;
  if (boxes) return boxes[index];
  const [one = 0, other = 0] = [along[index], across[index]];
  const [left, top] = isInverted ? [other, one] : [one, other];
  const reach = placed.series.type.radiusOf(placed.series);
  return { left: left - reach, top: top - reach, width: reach * 2, height: reach * 2 };
}

/**
 * Returns the part of a stacked area in which the label of this point is placed. This part is as wide as the
 * label.
 */
function stackedPartAt(placed: PlacedSeries, { index, width, height }: PointLabel): Box {
  const { along, across, bases, isInverted } = placed;
  const [at = 0, start = 0, end = 0] = [along[index], bases?.[index], across[index]];
  const [first, length] = [Math.min(start, end), Math.abs(end - start)];
  return isInverted
    ? { left: first, top: at - height / 2, width: length, height }
    : { left: at - width / 2, top: first, width, height: length };
}

/** Whether there may be points outside of the plot, because the axes don't show all data. */
function isPartial({ main, mainOptions, values }: Layout): boolean {
  const hasEnds = ({ min, max }: AxisOptions) => typeof (min ?? max) === "number";
  return (
    main.window !== undefined ||
    [mainOptions, ...values.map(({ options }) => options)].some(hasEnds)
  );
}

function clipToPlot(layout: Layout, shapes: Shape[]): Shape[] {
  if (!isPartial(layout)) return shapes;
  const { plot, main, isInverted } = layout;
  const along = main.window ? 0 : OVERHANG;
  const [x, y] = isInverted ? [OVERHANG, along] : [along, OVERHANG];
  const frame = {
    left: plot.left - x,
    top: plot.top - y,
    width: plot.width + 2 * x,
    height: plot.height + 2 * y,
  };
  return [{ kind: "frame", shapes, frame }];
}

function drawTitle({ options, width, font, measure }: Layout): Shape[] {
  const { text, style } = options.title ?? {};
  if (!text) return [];
  const titleFont = fontOf(font.family, theme.titleSize, style);
  const shown = shorten(text, width, titleFont, measure);
  const title = { text: shown, x: width / 2, y: theme.titleSize * 1.5 } as const;
  const color = style?.color ?? theme.ink;
  return [{ kind: "texts", font: titleFont, color, anchor: "middle", texts: [title] }];
}

function drawBackground({ options, width, height, plot }: Layout): Shape[] {
  const { backgroundColor, plotBackgroundColor } = options.chart ?? {};
  const grounds = [
    { box: { left: 0, top: 0, width, height }, fill: backgroundColor },
    { box: plot, fill: plotBackgroundColor },
  ];
  return grounds.flatMap(({ box, fill }): Shape[] =>
    fill && fill !== "transparent" ? [{ kind: "path", d: boxPath(box), fill }] : [],
  );
}

export function placePoints(layout: Layout): PlotPositions {
  const series = inDrawingOrder(placeSeries(layout));
  const slots = columnSlots(series);
  const boxes = new Map(
    series.flatMap((placed) => {
      if (placed.series.sides) return [[placed, blockBoxes(placed, layout)] as const];
      const slot = slots.get(placed.series);
      return slot ? [[placed, columnBoxes(placed, slot)] as const] : [];
    }),
  );
  const bySeries = new Map(series.map((placed) => [placed.series, placed]));
  const anchorOf = (label: PointLabel) => {
    const placed = bySeries.get(label.series);
    const anchor = placed && anchorAt(layout, placed, boxes.get(placed), label.index);
    return anchor && placed.bases && !boxes.has(placed) ? stackedPartAt(placed, label) : anchor;
  };
  // If there are columns, their labels must not cover the markers.
  const markers = (slots.size > 0 ? series : [])
    .filter((placed) => placed.series.options.marker?.enabled && !boxes.has(placed))
    .flatMap((placed) =>
      placed.across.flatMap((_, index) => anchorAt(layout, placed, undefined, index) ?? []),
    );
  const labels = placeLabels(layout, slots, anchorOf, markers);
  return { layout, series, boxes, labels };
}

export function drawPlot(input: PlotInput): Plot {
  const places = placePoints(layOutPlot(input));
  const { layout, series, boxes, labels } = places;
  const marked = markedAxes(layout);
  const shapes = [
    drawBackground(layout),
    drawBands(layout, marked, "below series"),
    drawGrid(layout),
    drawPlotLines(layout, marked, "below series"),
    drawMainAxis(layout),
    drawValueAxes(layout),
    clipToPlot(
      layout,
      series.flatMap((placed) => placed.series.type.draw(placed, boxes.get(placed) ?? [])),
    ),
    drawBands(layout, marked, "above series"),
    drawPlotLines(layout, marked, "above series"),
    drawInnerValues(layout),
    drawMarkingLabels(layout, marked),
    drawLabels(labels, [...boxes.values()].flat()),
    drawScrollbar(layout),
    drawTitle(layout),
  ].flat();
  return { ...places, shapes };
}
