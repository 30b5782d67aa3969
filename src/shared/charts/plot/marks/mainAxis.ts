import {
  type Box,
  bottom,
  centredBaseline,
  type PlacedText,
  rotatePosition,
  type Shape,
  snapToPixel,
  strokePath,
} from "../../shapes.ts";
import { lineHeight, shorten, toBold } from "../../text.ts";
import { theme } from "../../theme.ts";
import {
  anchorForRotation,
  LABEL_DISTANCE,
  labelOffsetOf,
  placeTextBelow,
} from "../axes/labelsBelow.ts";
import type { MainLabel } from "../axes/mainAxis.ts";
import type { Layout } from "../layout.ts";
import { SCROLLBAR_SPACE, titleFont } from "../margins.ts";
import { mainScaling, valueToPixel } from "../place.ts";
import { drawGroups } from "./groups.ts";

const TICK_LENGTH = 4;

/** Converts a position on the main axis into an x or y coordinate of the chart. */
function toCoordinate({ plot, isInverted, mainOptions }: Layout, position: number): number {
  const length = isInverted ? plot.height : plot.width;
  const start = isInverted ? plot.top : plot.left;
  return start + (mainOptions.reversed ? length - position : position);
}

function labelTexts(layout: Layout, { position, lines, row, rotation }: MainLabel): PlacedText[] {
  const { plot, mainFont: font, mainOptions, isInverted } = layout;
  const at = toCoordinate(layout, position);
  const height = lineHeight(font);
  if (isInverted) {
    const first = at - ((lines.length - 1) * height) / 2;
    return lines.map((text, line) => ({
      text,
      x: plot.left - LABEL_DISTANCE,
      y: (mainOptions.labels?.y ?? centredBaseline(0, font)) + first + line * height,
    }));
  }
  const y = bottom(plot) + LABEL_DISTANCE + labelOffsetOf(mainOptions.labels, font) + row * height;
  return lines.map((text) => placeTextBelow(text, at, y, font, rotation));
}

/**
 * The position of a member's name. The box of a rotated name uses a coordinate system that is rotated as
 * well.
 */
export interface PlacedName {
  readonly index: number;
  readonly box: Box;
  /** In degrees. */
  readonly rotation: number;
}

function boxOf(layout: Layout, { position, width, lines, row, rotation }: MainLabel): Box {
  const { plot, mainFont: font, mainOptions, isInverted } = layout;
  const at = toCoordinate(layout, position);
  const line = lineHeight(font);
  if (isInverted) {
    const height = lines.length * line;
    return { left: plot.left - LABEL_DISTANCE - width, top: at - height / 2, width, height };
  }
  const top = bottom(plot) + LABEL_DISTANCE + labelOffsetOf(mainOptions.labels, font) + row * line;
  const { x, y } = rotatePosition(placeTextBelow("", at, top, font, rotation), rotation);
  const lefts = { start: x, middle: x - width / 2, end: x - width };
  return { left: lefts[anchorForRotation(rotation)], top: y - font.size + 1, width, height: line };
}

export function placeNames(layout: Layout): PlacedName[] {
  const { main, mainOptions, isMainVisible } = layout;
  if (!isMainVisible || !main.showsMembers || mainOptions.labels?.enabled === false) return [];
  return main.labels.map((label) => {
    const { value: index, rotation } = label;
    return { index, rotation, box: boxOf(layout, label) };
  });
}

function drawLabels(layout: Layout): Shape[] {
  const { mainFont: font, main, mainOptions, isInverted } = layout;
  if (mainOptions.labels?.enabled === false) return [];
  const anchor = isInverted ? "end" : anchorForRotation(main.labels[0]?.rotation ?? 0);
  const color = mainOptions.labels?.style?.color ?? theme.softInk;
  const texts: PlacedText[] = [];
  const selected: PlacedText[] = [];
  for (const label of main.labels)
    (label.isStrong ? selected : texts).push(...labelTexts(layout, label));
  return [
    { kind: "texts", font, color, anchor, texts },
    ...(selected.length > 0
      ? [{ kind: "texts", font: toBold(font), color: theme.ink, anchor, texts: selected } as const]
      : []),
  ];
}

/** Whether there are positive and negative values. The main axis then has no line at the edge of the plot. */
function crossesZero({ values }: Layout): boolean {
  return values.some(({ visible, min, max }) => visible && min < 0 && max > 0);
}

function drawLine(layout: Layout): Shape[] {
  const { plot, mainOptions, main, isInverted } = layout;
  const isTimeAxis = main.levels.length === 0 && mainOptions.type === "datetime";
  const {
    lineWidth = crossesZero(layout) ? 0 : 1,
    lineColor = theme.axisLine,
    tickWidth = isTimeAxis ? 1 : 0,
    tickLength = TICK_LENGTH,
    tickColor = lineColor,
  } = mainOptions;
  const line = isInverted
    ? `M${snapToPixel(plot.left)} ${plot.top}v${plot.height}`
    : `M${plot.left} ${snapToPixel(bottom(plot))}h${plot.width}`;
  const scaling = mainScaling(layout);
  const markOf = ({ value }: MainLabel) => {
    const at = snapToPixel(valueToPixel(scaling, value));
    return isInverted
      ? `M${plot.left} ${at}h${-tickLength}`
      : `M${at} ${bottom(plot)}v${tickLength}`;
  };
  return [
    ...strokePath(() => line, lineColor, lineWidth),
    ...strokePath(() => main.labels.map(markOf).join(""), tickColor, tickWidth),
  ];
}

function drawTitle(layout: Layout): Shape[] {
  const { plot, main, mainOptions, isInverted, width, height, measure } = layout;
  if (!mainOptions.title?.text) return [];
  const color = mainOptions.title.style?.color ?? theme.softInk;
  const font = titleFont(mainOptions, layout.font);
  const middle = isInverted ? plot.top + plot.height / 2 : plot.left + plot.width / 2;
  // The title can be longer than the axis, but not longer than the chart.
  const room = 2 * Math.min(middle, (isInverted ? height : width) - middle);
  const text = shorten(mainOptions.title.text, room, font, measure);
  const foot = main.window ? height - SCROLLBAR_SPACE : height;
  const title: PlacedText = isInverted
    ? { text, x: font.size, y: middle, rotation: -90 }
    : { text, x: middle, y: foot - font.size / 2 };
  return [{ kind: "texts", font, color, anchor: "middle", texts: [title] }];
}

export function drawMainAxis(layout: Layout): Shape[] {
  if (!layout.isMainVisible) return [];
  return [drawLine(layout), drawLabels(layout), drawGroups(layout), drawTitle(layout)].flat();
}
