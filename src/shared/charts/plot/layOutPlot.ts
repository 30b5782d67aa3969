import type { AxisOptions } from "../options.ts";
import type { Range } from "../range.ts";
import type { Box } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import {
  type PlacedValueAxis,
  placeMainAxis,
  placeValueAxes,
  type ValueAxisSpace,
} from "./axes/placeAxes.ts";
import { calculateMargins, getPlotBox, type Margins } from "./margins.ts";
import { type PlotData, type PlotInput, readPlotData } from "./readPlotData.ts";

/**
 * In pixels. If the plot is lower than this, the axes lose their titles. If it is still lower than
 * `MIN_HEIGHT_WITH_LABELS`, horizontal axes also lose their labels.
 */
const MIN_HEIGHT_WITH_TITLES = 40;
const MIN_HEIGHT_WITH_LABELS = 16;
/**
 * The number of attempts to find a stable layout. The last one is made by `layOutWithFewerMembers`, which
 * always ends.
 */
const MAX_PASSES = 4;
/**
 * At first, the width of the points is estimated without the labels of the value axes. If the estimate is
 * wrong by less than this share, the layout isn't repeated.
 */
const POINT_WIDTH_TOLERANCE = 0.2;

/** The positions of the plot and of its axes, with all data that are needed to draw them. */
export interface PlotLayout extends PlotData {
  readonly plot: Box;
  readonly mainAxis: MainAxis;
  readonly valueAxes: readonly PlacedValueAxis[];
}

/**
 * Returns the members whose values must fit on the value axes. These are the visible members or, while the
 * user scrolls, those that were visible before.
 */
function findFittedMembers(
  { scrollPosition }: PlotData,
  { visibleMembers }: MainAxis,
): Range | undefined {
  if (!visibleMembers) return undefined;
  if (scrollPosition && "fittedMembers" in scrollPosition) return scrollPosition.fittedMembers;
  return { min: visibleMembers.min, max: visibleMembers.max };
}

function isSameRange(one: Range | undefined, other: Range | undefined): boolean {
  // A margin that is not a number makes these ranges NaN. `Object.is` treats NaN as equal. Otherwise, the
  // layout would be repeated forever.
  return Object.is(one?.min, other?.min) && Object.is(one?.max, other?.max);
}

function isSameSpace(one: ValueAxisSpace, other: ValueAxisSpace, hasLabels: boolean): boolean {
  return (
    Math.abs(one.length - other.length) < 1 &&
    isSameRange(one.fittedMembers, other.fittedMembers) &&
    // The width of the columns only matters for their labels.
    (!hasLabels ||
      Math.abs(one.pointWidth - other.pointWidth) <= other.pointWidth * POINT_WIDTH_TOLERANCE)
  );
}

function getAxisLengths({ isInverted }: PlotData, { width, height }: Box) {
  return isInverted
    ? { mainLength: height, valueLength: width }
    : { mainLength: width, valueLength: height };
}

interface LayoutPass {
  readonly layout: PlotLayout;
  /** Calculated with an estimate for the labels of the main axis. */
  readonly margins: Margins;
  /** The space that remains for the value axes. It may differ from the one for which they were laid out. */
  readonly space: ValueAxisSpace;
}

/** Whether the main axis has the same length and position with both margins. */
function hasSameMainAxis({ isInverted }: PlotData, one: Margins, other: Margins): boolean {
  return isInverted
    ? one.top === other.top && one.bottom === other.bottom
    : one.left === other.left && one.right === other.right;
}

/**
 * Lays out the value axes for this space, and then the main axis. The result contains the space that then
 * remains for the value axes, which may differ.
 */
function runLayoutPass(
  plotData: PlotData,
  space: ValueAxisSpace,
  previousPass?: LayoutPass,
): LayoutPass {
  const valueAxes = placeValueAxes(plotData, space);
  const margins = calculateMargins(plotData, valueAxes, undefined);
  const mainAxis =
    previousPass && hasSameMainAxis(plotData, previousPass.margins, margins)
      ? previousPass.layout.mainAxis
      : placeMainAxis(plotData, margins);
  const plot = getPlotBox(plotData, calculateMargins(plotData, valueAxes, mainAxis));
  const { mainLength, valueLength } = getAxisLengths(plotData, plot);
  const pointWidth = (mainLength * mainAxis.pointRange) / (mainAxis.range.max - mainAxis.range.min);
  return {
    layout: { ...plotData, plot, mainAxis, valueAxes },
    margins,
    space: {
      length: valueLength,
      fittedMembers: findFittedMembers(plotData, mainAxis),
      pointWidth,
    },
  };
}

/**
 * Repeats the layout until it no longer changes: the ticks of the value axes depend on the visible members,
 * but the number of visible members depends on the width of these ticks' labels. Usually, the first estimate
 * is right.
 */
function layOutUntilStable(plotData: PlotData): PlotLayout {
  const guess = getAxisLengths(
    plotData,
    getPlotBox(plotData, calculateMargins(plotData, [], undefined)),
  );
  const points = Math.max(...plotData.series.map(({ xs }) => xs.length), 1);
  let space: ValueAxisSpace = {
    length: guess.valueLength,
    fittedMembers: undefined,
    pointWidth: guess.mainLength / points,
  };
  let lastPass: LayoutPass | undefined;
  for (let pass = 1; pass < MAX_PASSES; pass++) {
    lastPass = runLayoutPass(plotData, space, lastPass);
    if (isSameSpace(lastPass.space, space, plotData.labels.length > 0)) return lastPass.layout;
    space = lastPass.space;
  }
  return layOutWithFewerMembers(plotData, space);
}

/**
 * Used if the layout doesn't become stable. For example, another member would fit, but its large value needs
 * wider labels, so that it no longer fits. The value axes then keep the larger width, and fewer members are
 * shown.
 */
function layOutWithFewerMembers(plotData: PlotData, space: ValueAxisSpace): PlotLayout {
  const lastPass = runLayoutPass(plotData, space);
  if (isSameRange(lastPass.space.fittedMembers, space.fittedMembers)) return lastPass.layout;
  const minThicknesses = lastPass.layout.valueAxes.map((axis) => axis.thickness);
  return layOutWithFewerMembers(plotData, { ...lastPass.space, minThicknesses });
}

const withoutTitle = <Axis extends AxisOptions>(axis: Axis) => ({ ...axis, title: {} });
const withoutLabels = <Axis extends AxisOptions>(axis: Axis) => ({
  ...axis,
  labels: { ...axis.labels, enabled: false },
});

/**
 * Calculates the positions of the axes and the plot. Low charts get no titles, and the lowest ones no labels.
 */
export function layOutPlot(input: PlotInput): PlotLayout {
  const plotData = readPlotData(input);
  const full = layOutUntilStable(plotData);
  if (full.plot.height >= MIN_HEIGHT_WITH_TITLES) return full;
  const mainAxisOptions = withoutTitle(plotData.mainAxisOptions);
  const valueAxisOptions = plotData.valueAxisOptions.map(withoutTitle);
  const untitled = layOutUntilStable({ ...plotData, mainAxisOptions, valueAxisOptions });
  if (untitled.plot.height >= MIN_HEIGHT_WITH_LABELS) return untitled;
  return layOutUntilStable(
    plotData.isInverted
      ? { ...plotData, mainAxisOptions, valueAxisOptions: valueAxisOptions.map(withoutLabels) }
      : { ...plotData, mainAxisOptions: withoutLabels(mainAxisOptions), valueAxisOptions },
  );
}
