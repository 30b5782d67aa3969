import {
  type Box,
  baselineForCenter,
  bottom,
  createStrokedPath,
  type PlacedText,
  rotatePosition,
  type Shape,
  snapToPixel,
} from "../../shapes.ts";
import { lineHeight, shortenText, toBold } from "../../text.ts";
import { theme } from "../../theme.ts";
import type { MainLabel } from "../axes/mainAxis.ts";
import {
  getRotatedTextAnchor,
  getVerticalLabelOffset,
  LABEL_DISTANCE,
  placeTextBelowAxis,
} from "../axes/placeText.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import { getAxisTitleFont, SCROLLBAR_SPACE } from "../margins.ts";
import { getMainAxisScaling, valueToPixel } from "../placeSeries.ts";
import { drawGroupNames } from "./drawGroupNames.ts";

const TICK_LENGTH = 4;

/** Converts a position on the main axis into an x or y coordinate of the chart. */
function toCoordinate({ plot, isInverted, mainAxisOptions }: PlotLayout, position: number): number {
  const length = isInverted ? plot.height : plot.width;
  const start = isInverted ? plot.top : plot.left;
  return start + (mainAxisOptions.reversed ? length - position : position);
}

function placeLabelTexts(
  layout: PlotLayout,
  { position, lines, row, rotation }: MainLabel,
): PlacedText[] {
  const { plot, mainAxisFont: font, mainAxisOptions, isInverted } = layout;
  const at = toCoordinate(layout, position);
  const height = lineHeight(font);
  if (isInverted) {
    const first = at - ((lines.length - 1) * height) / 2;
    return lines.map((text, line) => ({
      text,
      x: plot.left - LABEL_DISTANCE,
      y: (mainAxisOptions.labels?.y ?? baselineForCenter(0, font)) + first + line * height,
    }));
  }
  const y =
    bottom(plot) +
    LABEL_DISTANCE +
    getVerticalLabelOffset(mainAxisOptions.labels, font) +
    row * height;
  return lines.map((text) => placeTextBelowAxis(text, at, y, font, rotation));
}

/**
 * The position of a member's name. The box of a rotated name uses a coordinate system that is rotated as
 * well.
 */
export interface PlacedMemberName {
  readonly index: number;
  readonly box: Box;
  /** In degrees. */
  readonly rotation: number;
}

function getLabelBox(
  layout: PlotLayout,
  { position, width, lines, row, rotation }: MainLabel,
): Box {
  const { plot, mainAxisFont: font, mainAxisOptions, isInverted } = layout;
  const at = toCoordinate(layout, position);
  const line = lineHeight(font);
  if (isInverted) {
    const height = lines.length * line;
    return { left: plot.left - LABEL_DISTANCE - width, top: at - height / 2, width, height };
  }
  const top =
    bottom(plot) +
    LABEL_DISTANCE +
    getVerticalLabelOffset(mainAxisOptions.labels, font) +
    row * line;
  const { x, y } = rotatePosition(placeTextBelowAxis("", at, top, font, rotation), rotation);
  const lefts = { start: x, middle: x - width / 2, end: x - width };
  return {
    left: lefts[getRotatedTextAnchor(rotation)],
    top: y - font.size + 1,
    width,
    height: line,
  };
}

export function placeMemberNames(layout: PlotLayout): PlacedMemberName[] {
  const { mainAxis, mainAxisOptions, isMainAxisVisible } = layout;
  if (!isMainAxisVisible || !mainAxis.showsMembers || mainAxisOptions.labels?.enabled === false)
    return [];
  return mainAxis.labels.map((label) => {
    const { value: index, rotation } = label;
    return { index, rotation, box: getLabelBox(layout, label) };
  });
}

function drawLabels(layout: PlotLayout): Shape[] {
  const { mainAxisFont: font, mainAxis, mainAxisOptions, isInverted } = layout;
  if (mainAxisOptions.labels?.enabled === false) return [];
  const anchor = isInverted ? "end" : getRotatedTextAnchor(mainAxis.labels[0]?.rotation ?? 0);
  const color = mainAxisOptions.labels?.style?.color ?? theme.softTextColor;
  const texts: PlacedText[] = [];
  const selected: PlacedText[] = [];
  for (const label of mainAxis.labels)
    (label.isBold ? selected : texts).push(...placeLabelTexts(layout, label));
  return [
    { kind: "texts", font, color, anchor, texts },
    ...(selected.length > 0
      ? [
          {
            kind: "texts",
            font: toBold(font),
            color: theme.textColor,
            anchor,
            texts: selected,
          } as const,
        ]
      : []),
  ];
}

/**
 * Whether an axis shows positive and negative values. The main axis then has no line at the edge of the plot,
 * because columns start at zero.
 */
function hasValuesOnBothSides({ valueAxes }: PlotLayout): boolean {
  return valueAxes.some(({ visible, min, max }) => visible && min < 0 && max > 0);
}

function drawLine(layout: PlotLayout): Shape[] {
  const { plot, mainAxisOptions, mainAxis, isInverted } = layout;
  const isTimeAxis = mainAxis.groupLevels.length === 0 && mainAxisOptions.type === "datetime";
  const {
    lineWidth = hasValuesOnBothSides(layout) ? 0 : 1,
    lineColor = theme.axisLine,
    tickWidth = isTimeAxis ? 1 : 0,
    tickLength = TICK_LENGTH,
    tickColor = lineColor,
  } = mainAxisOptions;
  const line = isInverted
    ? `M${snapToPixel(plot.left)} ${plot.top}v${plot.height}`
    : `M${plot.left} ${snapToPixel(bottom(plot))}h${plot.width}`;
  const scaling = getMainAxisScaling(layout);
  const markOf = ({ value }: MainLabel) => {
    const at = snapToPixel(valueToPixel(scaling, value));
    return isInverted
      ? `M${plot.left} ${at}h${-tickLength}`
      : `M${at} ${bottom(plot)}v${tickLength}`;
  };
  return [
    ...createStrokedPath(() => line, lineColor, lineWidth),
    ...createStrokedPath(() => mainAxis.labels.map(markOf).join(""), tickColor, tickWidth),
  ];
}

function drawTitle(layout: PlotLayout): Shape[] {
  const { plot, mainAxis, mainAxisOptions, isInverted, width, height, measure } = layout;
  if (!mainAxisOptions.title?.text) return [];
  const color = mainAxisOptions.title.style?.color ?? theme.softTextColor;
  const font = getAxisTitleFont(mainAxisOptions, layout.font);
  const middle = isInverted ? plot.top + plot.height / 2 : plot.left + plot.width / 2;
  // The title can be longer than the axis, but not than the chart.
  const room = 2 * Math.min(middle, (isInverted ? height : width) - middle);
  const text = shortenText(mainAxisOptions.title.text, room, font, measure);
  const foot = mainAxis.visibleMembers ? height - SCROLLBAR_SPACE : height;
  const title: PlacedText = isInverted
    ? { text, x: font.size, y: middle, rotation: -90 }
    : { text, x: middle, y: foot - font.size / 2 };
  return [{ kind: "texts", font, color, anchor: "middle", texts: [title] }];
}

export function drawMainAxis(layout: PlotLayout): Shape[] {
  if (!layout.isMainAxisVisible) return [];
  return [drawLine(layout), drawLabels(layout), drawGroupNames(layout), drawTitle(layout)].flat();
}
