import { isMostlyVertical, type Position } from "../gestures.ts";
import type { Range } from "../range.ts";
import type { SceneDrag } from "../scene.ts";
import { type Box, bottom, right } from "../shapes.ts";
import { isOnScrollbar } from "./marks/scrollbar.ts";
import type { PlotScene } from "./PlotScene.ts";
import { type AxisScaling, getMainAxisScaling, getValueAxisScaling } from "./placeSeries.ts";

/**
 * Scrolls the members. If the user drags the plot, the members move with the finger. If the user drags the
 * scrollbar, they move the other way.
 */
function createScrollDrag(scene: PlotScene, from: Position, isInPlot: boolean) {
  const { plot, isInverted, mainAxis, mainAxisOptions } = scene.layout;
  const visibleMembers = mainAxis.visibleMembers ?? { min: 0, max: 0, count: 1 };
  const span = visibleMembers.max - visibleMembers.min;
  const length = isInverted ? plot.height : plot.width;
  const perPixel =
    (isInPlot ? -(span + 1) : visibleMembers.count) / (mainAxisOptions.reversed ? -length : length);
  const whileScrolling = {
    fittedMembers: { min: visibleMembers.min, max: visibleMembers.max },
    areLabelsInside: scene.positions.labels.some(
      ({ label, isInside }) => isInside && !label.series.valueRanges,
    ),
  };
  const show = (min: number, fixedSettings?: typeof whileScrolling) => {
    const first = Math.min(Math.max(min, 0), visibleMembers.count - 1 - span);
    return scene.withScrollPosition({ min: first, max: first + span, ...fixedSettings });
  };
  const firstMemberAt = (to: Position) =>
    visibleMembers.min + (isInverted ? to.y - from.y : to.x - from.x) * perPixel;
  return {
    move: (to: Position) => show(firstMemberAt(to), whileScrolling),
    end: (at: Position) => ({ scene: show(Math.round(firstMemberAt(at))) }),
    cancel: () => show(visibleMembers.min),
  };
}

/** Converts two positions in pixels into the range of values between them. */
function rangeBetween({ valueAt }: AxisScaling, ...pixels: readonly [number, number]): Range {
  const values = pixels.map(valueAt);
  return { min: Math.min(...values), max: Math.max(...values) };
}

function createRangeDrag(scene: PlotScene, from: Position): SceneDrag {
  const { layout } = scene;
  const { plot, isInverted } = layout;
  const selectTo = (to: Position): Range => {
    const [one, other] = isInverted ? [from.y, to.y] : [from.x, to.x];
    const start = isInverted ? plot.top : plot.left;
    const end = start + (isInverted ? plot.height : plot.width);
    return { min: Math.max(Math.min(one, other), start), max: Math.min(Math.max(one, other), end) };
  };
  const highlight = ({ min, max }: Range) => {
    const size = Math.max(max - min, 0);
    return scene.withHighlightedArea(
      isInverted ? { ...plot, top: min, height: size } : { ...plot, left: min, width: size },
    );
  };
  return {
    move: (to) => highlight(selectTo(to)),
    end: (at) => {
      const { min, max } = selectTo(at);
      if (min >= max) return { scene };
      return { scene, selected: rangeBetween(getMainAxisScaling(layout), min, max) };
    },
    cancel: () => scene,
  };
}

function createBoxDrag(scene: PlotScene, from: Position): SceneDrag {
  const { layout } = scene;
  const { plot, isInverted, valueAxes } = layout;
  const inside = ({ x, y }: Position) => ({
    x: Math.min(Math.max(x, plot.left), right(plot)),
    y: Math.min(Math.max(y, plot.top), bottom(plot)),
  });
  const one = inside(from);
  const boxTo = (to: Position): Box => {
    const other = inside(to);
    return {
      left: Math.min(one.x, other.x),
      top: Math.min(one.y, other.y),
      width: Math.abs(one.x - other.x),
      height: Math.abs(one.y - other.y),
    };
  };
  return {
    move: (to) => scene.withHighlightedArea(boxTo(to)),
    end: (at) => {
      const other = inside(at);
      const [axis] = valueAxes;
      if (!axis || one.x === other.x || one.y === other.y) return { scene };
      const [main, value] = [getMainAxisScaling(layout), getValueAxisScaling(layout, axis)];
      const x = rangeBetween(isInverted ? value : main, one.x, other.x);
      const y = rangeBetween(isInverted ? main : value, one.y, other.y);
      const [along, across] = isInverted ? [y, x] : [x, y];
      return { scene, selected: { ...along, across } };
    },
    cancel: () => scene,
  };
}

export function startDrag(scene: PlotScene, from: Position, to: Position): SceneDrag | undefined {
  const { layout } = scene;
  const { mainAxis, options, isInverted } = layout;
  if (isOnScrollbar(layout, from.x, from.y)) return createScrollDrag(scene, from, false);
  if (options.chart?.zoomType === "xy") return createBoxDrag(scene, from);
  if (options.chart?.zoomType === "x") {
    const [across, down] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)];
    const isAlong = isInverted ? down > across : across > down;
    return isAlong ? createRangeDrag(scene, from) : undefined;
  }
  return mainAxis.visibleMembers && options.chart?.panning !== false
    ? createScrollDrag(scene, from, true)
    : undefined;
}

/** Returns undefined if the members can't scroll further in this direction. The page then scrolls instead. */
export function startWheelDrag(scene: PlotScene, by: Position): SceneDrag | undefined {
  if (isMostlyVertical(by) !== scene.layout.isInverted) return undefined;
  const drag = createScrollDrag(scene, { x: 0, y: 0 }, true);
  return drag.move(by).visibleMembers?.min === scene.visibleMembers?.min ? undefined : drag;
}
