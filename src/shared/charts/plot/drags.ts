import { isMostlyVertical, type Position } from "../gestures.ts";
import type { Range } from "../range.ts";
import type { SceneDrag } from "../scene.ts";
import { type Box, bottom, right } from "../shapes.ts";
import type { PlotScene } from "./compose.ts";
import { isOnScrollbar } from "./marks/scrollbar.ts";
import { mainScaling, type Scaling, valueScaling } from "./place.ts";

/**
 * Scrolls the members. If the user drags the plot, the members move with the finger. If the user drags the
 * scrollbar, they move the other way.
 */
function dragMembers(scene: PlotScene, from: Position, isPlot: boolean) {
  const { plot, isInverted, main, mainOptions } = scene.layout;
  const window = main.window ?? { min: 0, max: 0, count: 1 };
  const span = window.max - window.min;
  const length = isInverted ? plot.height : plot.width;
  const perPixel =
    (isPlot ? -(span + 1) : window.count) / (mainOptions.reversed ? -length : length);
  const kept = {
    fitted: { min: window.min, max: window.max },
    areInside: scene.places.labels.some(({ label, isInside }) => isInside && !label.series.stack),
  };
  const show = (min: number, whileMoving?: typeof kept) => {
    const first = Math.min(Math.max(min, 0), window.count - 1 - span);
    return scene.withView({ min: first, max: first + span, ...whileMoving });
  };
  const firstAt = (to: Position) =>
    window.min + (isInverted ? to.y - from.y : to.x - from.x) * perPixel;
  return {
    move: (to: Position) => show(firstAt(to), kept),
    end: (at: Position) => ({ scene: show(Math.round(firstAt(at))) }),
    cancel: () => show(window.min),
  };
}

/** Returns the range between the values at two positions. */
function rangeBetween({ valueAt }: Scaling, ...pixels: readonly [number, number]): Range {
  const values = pixels.map(valueAt);
  return { min: Math.min(...values), max: Math.max(...values) };
}

function dragSelection(scene: PlotScene, from: Position): SceneDrag {
  const { layout } = scene;
  const { plot, isInverted } = layout;
  const stretchTo = (to: Position): Range => {
    const [one, other] = isInverted ? [from.y, to.y] : [from.x, to.x];
    const start = isInverted ? plot.top : plot.left;
    const end = start + (isInverted ? plot.height : plot.width);
    return { min: Math.max(Math.min(one, other), start), max: Math.min(Math.max(one, other), end) };
  };
  const mark = ({ min, max }: Range) => {
    const size = Math.max(max - min, 0);
    return scene.withSelection(
      isInverted ? { ...plot, top: min, height: size } : { ...plot, left: min, width: size },
    );
  };
  return {
    move: (to) => mark(stretchTo(to)),
    end: (at) => {
      const { min, max } = stretchTo(at);
      if (min >= max) return { scene };
      return { scene, selected: rangeBetween(mainScaling(layout), min, max) };
    },
    cancel: () => scene,
  };
}

function dragBox(scene: PlotScene, from: Position): SceneDrag {
  const { layout } = scene;
  const { plot, isInverted, values } = layout;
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
    move: (to) => scene.withSelection(boxTo(to)),
    end: (at) => {
      const other = inside(at);
      const [axis] = values;
      if (!axis || one.x === other.x || one.y === other.y) return { scene };
      const [main, value] = [mainScaling(layout), valueScaling(layout, axis)];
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
  const { main, options, isInverted } = layout;
  if (isOnScrollbar(layout, from.x, from.y)) return dragMembers(scene, from, false);
  if (options.chart?.zoomType === "xy") return dragBox(scene, from);
  if (options.chart?.zoomType === "x") {
    const [across, down] = [Math.abs(to.x - from.x), Math.abs(to.y - from.y)];
    const isAlong = isInverted ? down > across : across > down;
    return isAlong ? dragSelection(scene, from) : undefined;
  }
  return main.window && options.chart?.panning !== false
    ? dragMembers(scene, from, true)
    : undefined;
}

/** Returns undefined if the first or last member is already visible, so that the page scrolls instead. */
export function startWheelDrag(scene: PlotScene, by: Position): SceneDrag | undefined {
  if (isMostlyVertical(by) !== scene.layout.isInverted) return undefined;
  const drag = dragMembers(scene, { x: 0, y: 0 }, true);
  return drag.move(by).window?.min === scene.window?.min ? undefined : drag;
}
