import type { AxisOptions } from "../options.ts";
import { type Box, boxPath, type Shape } from "../shapes.ts";
import { createFont, shortenText } from "../text.ts";
import { theme } from "../theme.ts";
import { layOutPlot, type PlotLayout } from "./layOutPlot.ts";
import { getColumnBoxes, layOutColumns } from "./marks/column.ts";
import { drawMainAxis } from "./marks/drawMainAxis.ts";
import { drawGridLines, drawLabelsInsidePlot, drawValueAxes } from "./marks/drawValueAxes.ts";
import { drawLabels } from "./marks/labels/drawLabels.ts";
import type { PlacedLabel } from "./marks/labels/placeLabel.ts";
import { placeLabels } from "./marks/labels/placeLabels.ts";
import {
  drawBands,
  drawPlotLines,
  drawPlotMarkingLabels,
  listAxesWithMarkings,
} from "./marks/plotMarkings.ts";
import { drawScrollbar } from "./marks/scrollbar.ts";
import { isMainPositionVisible, type PlacedSeries, placeSeries } from "./placeSeries.ts";
import type { PointLabel } from "./pointLabels.ts";
import type { PlotInput } from "./readPlotData.ts";

type Boxes = readonly (Box | undefined)[];

/** In pixels. Lines and markers can extend beyond the plot by this much. */
const MAX_OVERHANG = 6;

/** The positions of all points and labels in a plot. */
export interface PlotPositions {
  readonly layout: PlotLayout;
  /** The last series is on top of the others. */
  readonly series: readonly PlacedSeries[];
  /** The rectangles of columns and blocks, by series. */
  readonly boxes: ReadonlyMap<PlacedSeries, Boxes>;
  readonly labels: readonly PlacedLabel[];
}

export interface DrawnPlot extends PlotPositions {
  readonly shapes: readonly Shape[];
}

function sortByLayer(placed: readonly PlacedSeries[]): PlacedSeries[] {
  const layerOf = ({ series }: PlacedSeries) => series.options.zIndex ?? series.type.layer;
  return placed.toSorted((one, other) => layerOf(one) - layerOf(other));
}

/** Returns the box at which the label of a point is placed: the column, or the marker on a line. */
function getLabelAnchor(
  layout: PlotLayout,
  placed: PlacedSeries,
  boxes: Boxes | undefined,
  index: number,
): Box | undefined {
  const { mainPositions, valuePositions, isInverted } = placed;
  if (!isMainPositionVisible(layout, mainPositions[index])) return undefined;
  if (boxes) return boxes[index];
  const [one = 0, other = 0] = [mainPositions[index], valuePositions[index]];
  const [left, top] = isInverted ? [other, one] : [one, other];
  const radius = placed.series.type.radiusOf(placed.series);
  return { left: left - radius, top: top - radius, width: radius * 2, height: radius * 2 };
}

/**
 * Returns the part of a stacked area where the label of this point is placed. This part is as wide as the
 * label.
 */
function getStackedPart(placed: PlacedSeries, { index, width, height }: PointLabel): Box {
  const { mainPositions, valuePositions, bases, isInverted } = placed;
  const [at = 0, start = 0, end = 0] = [
    mainPositions[index],
    bases?.[index],
    valuePositions[index],
  ];
  const [first, length] = [Math.min(start, end), Math.abs(end - start)];
  return isInverted
    ? { left: first, top: at - height / 2, width: length, height }
    : { left: at - width / 2, top: first, width, height: length };
}

/**
 * Whether there may be points outside of the plot, because the axes are scrolled or have ends from the
 * options.
 */
function canHidePoints({ mainAxis, mainAxisOptions, valueAxes }: PlotLayout): boolean {
  const hasEnds = ({ min, max }: AxisOptions) => typeof (min ?? max) === "number";
  return (
    mainAxis.visibleMembers !== undefined ||
    [mainAxisOptions, ...valueAxes.map(({ options }) => options)].some(hasEnds)
  );
}

function clipToPlot(layout: PlotLayout, shapes: Shape[]): Shape[] {
  if (!canHidePoints(layout)) return shapes;
  const { plot, mainAxis, isInverted } = layout;
  const along = mainAxis.visibleMembers ? 0 : MAX_OVERHANG;
  const [x, y] = isInverted ? [MAX_OVERHANG, along] : [along, MAX_OVERHANG];
  const frame = {
    left: plot.left - x,
    top: plot.top - y,
    width: plot.width + 2 * x,
    height: plot.height + 2 * y,
  };
  return [{ kind: "frame", shapes, frame }];
}

function drawTitle({ options, width, font, measure }: PlotLayout): Shape[] {
  const { text, style } = options.title ?? {};
  if (!text) return [];
  const titleFont = createFont(font.family, theme.titleSize, style);
  const shown = shortenText(text, width, titleFont, measure);
  const title = { text: shown, x: width / 2, y: theme.titleSize * 1.5 } as const;
  const color = style?.color ?? theme.textColor;
  return [{ kind: "texts", font: titleFont, color, anchor: "middle", texts: [title] }];
}

function drawBackground({ options, width, height, plot }: PlotLayout): Shape[] {
  const { backgroundColor, plotBackgroundColor } = options.chart ?? {};
  const grounds = [
    { box: { left: 0, top: 0, width, height }, fill: backgroundColor },
    { box: plot, fill: plotBackgroundColor },
  ];
  return grounds.flatMap(({ box, fill }): Shape[] =>
    fill && fill !== "transparent" ? [{ kind: "path", d: boxPath(box), fill }] : [],
  );
}

export function placePointsAndLabels(layout: PlotLayout): PlotPositions {
  const series = sortByLayer(placeSeries(layout));
  const columnLayouts = layOutColumns(series);
  const boxes = new Map(
    series.flatMap((placed) => {
      const { getBoxes } = placed.series.type;
      if (getBoxes) return [[placed, getBoxes(placed, layout)] as const];
      const columnLayout = columnLayouts.get(placed.series);
      return columnLayout ? [[placed, getColumnBoxes(placed, columnLayout)] as const] : [];
    }),
  );
  const bySeries = new Map(series.map((placed) => [placed.series, placed]));
  const anchorOf = (label: PointLabel) => {
    const placed = bySeries.get(label.series);
    const anchor = placed && getLabelAnchor(layout, placed, boxes.get(placed), label.index);
    return anchor && placed.bases && !boxes.has(placed) ? getStackedPart(placed, label) : anchor;
  };
  // The labels of columns must not cover markers. Without columns, the markers don't matter.
  const markers = (columnLayouts.size > 0 ? series : [])
    .filter((placed) => placed.series.options.marker?.enabled && !boxes.has(placed))
    .flatMap((placed) =>
      placed.valuePositions.flatMap(
        (_, index) => getLabelAnchor(layout, placed, undefined, index) ?? [],
      ),
    );
  const labels = placeLabels(layout, columnLayouts, anchorOf, markers);
  return { layout, series, boxes, labels };
}

export function drawPlot(input: PlotInput): DrawnPlot {
  const positions = placePointsAndLabels(layOutPlot(input));
  const { layout, series, boxes, labels } = positions;
  const axesWithMarkings = listAxesWithMarkings(layout);
  const shapes = [
    drawBackground(layout),
    drawBands(layout, axesWithMarkings, "below series"),
    drawGridLines(layout),
    drawPlotLines(layout, axesWithMarkings, "below series"),
    drawMainAxis(layout),
    drawValueAxes(layout),
    clipToPlot(
      layout,
      series.flatMap((placed) => placed.series.type.draw(placed, boxes.get(placed) ?? [])),
    ),
    drawBands(layout, axesWithMarkings, "above series"),
    drawPlotLines(layout, axesWithMarkings, "above series"),
    drawLabelsInsidePlot(layout),
    drawPlotMarkingLabels(layout, axesWithMarkings),
    drawLabels(labels, [...boxes.values()].flat()),
    drawScrollbar(layout),
    drawTitle(layout),
  ].flat();
  return { ...positions, shapes };
}
