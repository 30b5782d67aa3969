import { colorBarHeight, colorScaleOf, drawColorBar } from "../colorScale.ts";
import type { Position } from "../gestures.ts";
import type { ChartInput, ComposeChart, Scene, SceneDrag, Target } from "../scene.ts";
import { type Box, boxPath, type Shape } from "../shapes.ts";
import { theme } from "../theme.ts";
import type { MainAxis, MemberView } from "./axes/mainAxis.ts";
import type { PlotInput } from "./draft.ts";
import { startDrag, startWheelDrag } from "./drags.ts";
import { drawPlot, type PlotPositions, placePoints } from "./draw.ts";
import { findTarget } from "./find.ts";
import { type Layout, layOutPlot } from "./layout.ts";
import { findScrollbarArea } from "./marks/scrollbar.ts";

/** Leaves room below the plot for the colour bar. */
function plotInput(input: ChartInput, view: MemberView | undefined): PlotInput {
  const scale = colorScaleOf(input.options);
  const height = input.height - colorBarHeight(input, scale);
  return { ...input, height, view, scale };
}

/** A chart with two axes. */
export class PlotScene implements Scene {
  readonly input: ChartInput;
  readonly view: MemberView | undefined;
  readonly shapes: readonly Shape[];
  readonly scrollbarArea: Box | undefined;
  /** Undefined if all members are visible. */
  readonly window: MainAxis["window"];
  readonly startWheelDrag: Scene["startWheelDrag"];
  #layout: Layout | undefined;
  #places: PlotPositions | undefined;

  constructor(input: ChartInput, view: MemberView | undefined) {
    const given = plotInput(input, view);
    const { layout, shapes } = drawPlot(given);
    this.input = input;
    this.view = view;
    this.shapes = given.scale ? [...shapes, ...drawColorBar(input, given.scale)] : shapes;
    this.scrollbarArea = findScrollbarArea(layout);
    this.window = layout.main.window;
    this.startWheelDrag = this.window && ((by) => startWheelDrag(this, by));
  }

  /**
   * Calculated when the user first touches the chart. If all charts of a page stored their layouts, these
   * would take more memory than the drawings.
   */
  get layout(): Layout {
    this.#layout ??= layOutPlot(plotInput(this.input, this.view));
    return this.#layout;
  }

  get places(): PlotPositions {
    this.#places ??= placePoints(this.layout);
    return this.#places;
  }

  find({ x, y }: Position): Target | undefined {
    return findTarget(this.places, x, y);
  }

  startDrag(from: Position, to: Position): SceneDrag | undefined {
    return startDrag(this, from, to);
  }

  /** Returns the same chart with other visible members. */
  withView(view: MemberView): PlotScene {
    return new PlotScene(this.input, view);
  }

  /** Returns the same chart with a highlighted area. It is shown while the user drags. */
  withSelection(box: Box): Scene {
    const marked = { kind: "path", d: boxPath(box), fill: theme.selection } as const;
    return {
      shapes: [...this.shapes, marked],
      scrollbarArea: this.scrollbarArea,
      find: (at) => this.find(at),
    };
  }
}

function hasSameMembers({ options: one }: ChartInput, { options: other }: ChartInput): boolean {
  const [axis, otherAxis] = [one.xAxis?.[0], other.xAxis?.[0]];
  return (
    axis?.categories === otherAxis?.categories &&
    axis?.groupedCategories === otherAxis?.groupedCategories
  );
}

/** Keeps the scroll position, unless the chart has other members now, or must show another `focus`. */
function viewFor(input: ChartInput, before: PlotScene | undefined): MemberView | undefined {
  const { focus = 0, width, height } = input;
  if (!before || !hasSameMembers(before.input, input)) {
    return { member: focus, from: { min: 0, max: Number.POSITIVE_INFINITY } };
  }
  const { view, window: shown } = before;
  if (shown && (before.input.focus ?? 0) !== focus) return { member: focus, from: shown };
  const isResized = before.input.width !== width || before.input.height !== height;
  // If the size changes, the first visible member stays visible. It is remembered for the next change,
  // because a larger chart may start with an earlier member.
  const isScrolled = view && !("member" in view);
  return isResized && isScrolled ? { member: Math.round(view.min), from: view } : view;
}

export const composePlot: ComposeChart = (input, before) =>
  new PlotScene(input, viewFor(input, before instanceof PlotScene ? before : undefined));
