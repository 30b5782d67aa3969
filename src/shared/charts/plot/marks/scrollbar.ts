import { type Box, contains, right, type Shape } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import { SCROLLBAR_SPACE } from "../margins.ts";

const THICKNESS = 5;
const MIN_BAR_LENGTH = 24;
/** In pixels. A finger this close to the scrollbar can still move it. */
const TOUCH_MARGIN = 8;

interface Scrollbar {
  readonly track: Box;
  readonly bar: Box;
}

/** Returns undefined if all members are visible. */
function placeScrollbar(layout: PlotLayout): Scrollbar | undefined {
  const { plot, mainAxis, mainAxisOptions, isInverted, height } = layout;
  if (!mainAxis.visibleMembers) return undefined;
  const { min, max, count } = mainAxis.visibleMembers;
  const length = isInverted ? plot.height : plot.width;
  const barLength = Math.min(Math.max(((max - min + 1) / count) * length, MIN_BAR_LENGTH), length);
  const before = min / (count - 1 - (max - min));
  const offset = (mainAxisOptions.reversed ? 1 - before : before) * (length - barLength);
  const edge = (SCROLLBAR_SPACE - THICKNESS) / 2;
  if (isInverted) {
    const left = right(plot) + edge + 1;
    return {
      track: { left, top: plot.top, width: THICKNESS, height: length },
      bar: { left, top: plot.top + offset, width: THICKNESS, height: barLength },
    };
  }
  const top = height - SCROLLBAR_SPACE + edge;
  return {
    track: { left: plot.left, top, width: length, height: THICKNESS },
    bar: { left: plot.left + offset, top, width: barLength, height: THICKNESS },
  };
}

function getTouchArea({ track: { left, top, width, height } }: Scrollbar): Box {
  return {
    left: left - TOUCH_MARGIN,
    top: top - TOUCH_MARGIN,
    width: width + 2 * TOUCH_MARGIN,
    height: height + 2 * TOUCH_MARGIN,
  };
}

export function isOnScrollbar(layout: PlotLayout, x: number, y: number): boolean {
  const scrollbar = placeScrollbar(layout);
  return scrollbar !== undefined && contains(getTouchArea(scrollbar), x, y);
}

/**
 * Returns the area in which a drag must not scroll the page. Horizontal scrollbars need none, because a
 * horizontal drag doesn't scroll the page.
 */
export function getVerticalScrollbarArea(layout: PlotLayout): Box | undefined {
  const scrollbar = layout.isInverted ? placeScrollbar(layout) : undefined;
  return scrollbar && getTouchArea(scrollbar);
}

function getRoundedPath({ left, top, width, height }: Box): string {
  const radius = Math.min(width, height) / 2;
  const arc = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx} ${dy}`;
  const [across, down] = [width - 2 * radius, height - 2 * radius];
  return `M${left + radius} ${top}h${across}${arc(radius, radius)}v${down}${arc(-radius, radius)}h${-across}${arc(-radius, -radius)}v${-down}${arc(radius, -radius)}z`;
}

export function drawScrollbar(layout: PlotLayout): Shape[] {
  const scrollbar = placeScrollbar(layout);
  if (!scrollbar) return [];
  return [
    { kind: "path", d: getRoundedPath(scrollbar.track), fill: theme.scrollTrack },
    { kind: "path", d: getRoundedPath(scrollbar.bar), fill: theme.scrollBar },
  ];
}
