import { getReadableColor } from "../../../shared/charts/colors.ts";
import type { PlotBand, PlotLabelOptions, PlotLine } from "../../../shared/charts/options.ts";
import type { WidgetChart, WidgetMemberAxis, WidgetValueAxis } from "../WidgetChart.ts";
import { changeColorOpacity, getContrastingColor } from "./colors.ts";

const ORIGIN_LINE: PlotLine = { value: 0, color: "#A0A0A0", width: 1, originLine: true };
/** Bands with this `zIndex` are above the series, so they must be translucent. */
const Z_INDEX_ABOVE_SERIES = 5;
const BAND_OPACITY = 0.8;

/**
 * A label that also stores its position for the other orientation of the chart: with columns, or with bars.
 */
export interface SavedLabel extends PlotLabelOptions {
  readonly oldX?: number;
  readonly oldY?: number;
  readonly oldRotation?: number;
  readonly transformCoordinatesBack?: boolean;
}

export interface Orientation {
  readonly width: number;
  readonly height: number;
  readonly isInverted: boolean;
}

function hasPosition({ x, y }: SavedLabel): boolean {
  return x !== undefined || y !== undefined;
}

function rotateAngle(rotation: number, isInverted: boolean): number {
  const angle = isInverted ? rotation + 90 : rotation - 90;
  if (isInverted) return (angle < 0 ? angle + 180 : angle) % 180;
  return (angle > 0 ? angle - 180 : angle) % 180;
}

/**
 * Moves and rotates a label when the chart has changed from columns to bars, or back. A label that was
 * rotated before returns to its original position.
 */
export function rotateLabel(
  label: SavedLabel,
  { width, height, isInverted }: Orientation,
): SavedLabel {
  const { x = 0, y = 0, rotation, oldX = 0, oldY = 0, oldRotation = 0 } = label;
  if (label.transformCoordinatesBack) {
    const position = hasPosition(label) ? { x: oldX, y: oldY, oldX: x, oldY: y } : {};
    return {
      ...label,
      ...position,
      rotation: oldRotation,
      oldRotation: rotation ?? 0,
      transformCoordinatesBack: false,
    };
  }
  const place = hasPosition(label)
    ? {
        oldX: x,
        oldY: y,
        x: (y / height) * width,
        y: (x / width) * height,
        transformCoordinatesBack: true,
      }
    : {};
  if (isInverted === label.isChartInvertedOnLabelSave) return { ...label, ...place };
  const angles =
    rotation === undefined
      ? { oldRotation: isInverted ? 0 : 90, rotation: isInverted ? 90 : 0 }
      : { oldRotation: rotation, rotation: rotateAngle(rotation, isInverted) };
  return { ...label, ...place, ...angles, transformCoordinatesBack: true };
}

type ShouldRotate = (label: SavedLabel) => boolean;

function prepareLabel(
  label: SavedLabel,
  shouldRotate: ShouldRotate,
  orientation: Orientation,
  bandColor?: string,
): SavedLabel {
  const placed = shouldRotate(label) ? rotateLabel(label, orientation) : label;
  if (placed.style?.color || !bandColor) return placed;
  const color = getReadableColor(getContrastingColor(bandColor), bandColor);
  return { ...placed, style: { ...placed.style, color } };
}

function prepareBand(
  band: PlotBand,
  shouldRotate: ShouldRotate,
  orientation: Orientation,
): PlotBand {
  const { color, label, zIndex } = band;
  return {
    ...band,
    ...(label && { label: prepareLabel(label, shouldRotate, orientation, color) }),
    ...(color &&
      zIndex === Z_INDEX_ABOVE_SERIES && { color: changeColorOpacity(color, BAND_OPACITY) }),
  };
}

function prepareAxis<Axis extends WidgetMemberAxis | WidgetValueAxis>(
  axis: Axis,
  shouldRotate: ShouldRotate,
  orientation: Orientation,
): Axis {
  const { plotBands = [], plotLines = [] } = axis;
  if (plotBands.length + plotLines.length === 0) return axis;
  return {
    ...axis,
    plotBands: plotBands.map((band) => prepareBand(band, shouldRotate, orientation)),
    plotLines: plotLines.map((line) =>
      line.label ? { ...line, label: prepareLabel(line.label, shouldRotate, orientation) } : line,
    ),
  };
}

/** A hidden axis still shows its bands and lines. */
function showMarkingsOfHiddenAxis<Axis extends WidgetMemberAxis | WidgetValueAxis>(
  axis: Axis,
): Axis {
  const count = (axis.plotBands?.length ?? 0) + (axis.plotLines?.length ?? 0);
  return axis.visible === false && count > 0 ? { ...axis, visible: "partial" } : axis;
}

function withOriginLine(axis: WidgetValueAxis): WidgetValueAxis {
  if (!axis.plotOriginLine) return axis;
  return { ...axis, plotLines: [...(axis.plotLines ?? []), ORIGIN_LINE] };
}

/** Prepares the bands and lines that users have added to a chart, and adds the line at zero. */
export function preparePlotBandsAndLines(
  chart: WidgetChart,
  orientation: Orientation,
): WidgetChart {
  const hasSavedOrientation: ShouldRotate = (label) =>
    label.isChartInvertedOnLabelSave !== undefined;
  const hasOtherOrientation: ShouldRotate = (label) =>
    (hasSavedOrientation(label) && label.isChartInvertedOnLabelSave !== orientation.isInverted) ||
    label.oldX !== undefined;
  const [firstY, ...otherY] = (chart.yAxis ?? []).map((axis) =>
    prepareAxis(axis, hasSavedOrientation, orientation),
  );
  const [firstX, ...otherX] = chart.xAxis ?? [];
  return {
    ...chart,
    yAxis: firstY ? [withOriginLine(firstY), ...otherY].map(showMarkingsOfHiddenAxis) : [],
    xAxis: firstX
      ? [prepareAxis(firstX, hasOtherOrientation, orientation), ...otherX].map(
          showMarkingsOfHiddenAxis,
        )
      : [],
  };
}
