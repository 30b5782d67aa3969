import type { MainLabel } from "../axes/mainAxis.ts";
import { LABEL_DISTANCE, type Layout } from "../layout.ts";
import { look } from "../look.ts";
import { mainScaling, scale } from "../place.ts";
import { bottom, centredBaseline, crisp, type Lettering, type Shape } from "../shapes.ts";
import { lineHeight, strong } from "../text.ts";
import { drawGroups } from "./groups.ts";

const TICK_LENGTH = 4;

/** Where a label's position lies in the chart, whichever way the axis runs. */
function place({ plot, isInverted, mainOptions }: Layout, position: number): number {
  const length = isInverted ? plot.height : plot.width;
  const start = isInverted ? plot.top : plot.left;
  return start + (mainOptions.reversed ? length - position : position);
}

function labelTexts(layout: Layout, { position, lines, row, isTurned }: MainLabel): Lettering[] {
  const { plot, font, isInverted } = layout;
  const at = place(layout, position);
  const height = lineHeight(font);
  if (isInverted) {
    const first = at - ((lines.length - 1) * height) / 2;
    return lines.map((text, line) => ({
      text,
      x: plot.left - LABEL_DISTANCE,
      y: centredBaseline(first + line * height, font),
    }));
  }
  if (isTurned) {
    const [x, y] = [at + font.size * 0.4, bottom(plot) + LABEL_DISTANCE + font.size * 0.5];
    return lines.map((text) => ({ text, x, y, rotation: -45 }));
  }
  const y = bottom(plot) + LABEL_DISTANCE + font.size - 1 + row * height;
  return lines.map((text) => ({ text, x: Math.round(at * 10) / 10, y }));
}

function drawLabels(layout: Layout): Shape[] {
  const { font, main, mainOptions, isInverted } = layout;
  if (mainOptions.labels?.enabled === false) return [];
  const anchor = isInverted || main.labels[0]?.isTurned ? "end" : "middle";
  const color = mainOptions.labels?.style?.color ?? look.softInk;
  const texts = (isStrong: boolean) =>
    main.labels
      .filter((label) => label.isStrong === isStrong)
      .flatMap((label) => labelTexts(layout, label));
  const selected = texts(true);
  return [
    { kind: "texts", font, color, anchor, texts: texts(false) },
    ...(selected.length > 0
      ? [{ kind: "texts", font: strong(font), color: look.ink, anchor, texts: selected } as const]
      : []),
  ];
}

/** With values on both sides of zero, the line at zero is the one that the members stand on. */
function crossesZero({ values }: Layout): boolean {
  return values.some(({ visible, min, max }) => visible && min < 0 && max > 0);
}

function drawLine(layout: Layout): Shape[] {
  const { plot, mainOptions, main, isInverted } = layout;
  const isTimeAxis = main.levels.length === 0 && mainOptions.type === "datetime";
  const {
    lineWidth = crossesZero(layout) ? 0 : 1,
    lineColor = look.axisLine,
    tickWidth = isTimeAxis ? 1 : 0,
    tickLength = TICK_LENGTH,
    tickColor = lineColor,
  } = mainOptions;
  const line = isInverted
    ? `M${crisp(plot.left)} ${plot.top}v${plot.height}`
    : `M${plot.left} ${crisp(bottom(plot))}h${plot.width}`;
  const scaling = mainScaling(layout);
  const ticks = main.labels.map(({ value }) => {
    const at = crisp(scale(scaling, value));
    return isInverted
      ? `M${plot.left} ${at}h${-tickLength}`
      : `M${at} ${bottom(plot)}v${tickLength}`;
  });
  return [
    ...(lineWidth > 0
      ? [{ kind: "path", d: line, stroke: lineColor, strokeWidth: lineWidth } as const]
      : []),
    ...(tickWidth > 0
      ? [{ kind: "path", d: ticks.join(""), stroke: tickColor, strokeWidth: tickWidth } as const]
      : []),
  ];
}

function drawTitle(layout: Layout): Shape[] {
  const { plot, mainOptions, font, isInverted, height } = layout;
  const text = mainOptions.title?.text;
  if (!text) return [];
  const color = mainOptions.title?.style?.color ?? look.softInk;
  const title: Lettering = isInverted
    ? { text, x: font.size, y: plot.top + plot.height / 2, rotation: -90 }
    : { text, x: plot.left + plot.width / 2, y: height - font.size / 2 };
  return [{ kind: "texts", font, color, anchor: "middle", texts: [title] }];
}

export function drawMainAxis(layout: Layout): Shape[] {
  if (!layout.isMainVisible) return [];
  return [...drawLine(layout), ...drawLabels(layout), ...drawGroups(layout), ...drawTitle(layout)];
}
