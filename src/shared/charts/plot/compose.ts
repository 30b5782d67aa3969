import { colorScaleOf, drawScale, scaleRoom } from "../colorScale.ts";
import type { Position } from "../gestures.ts";
import { look } from "../look.ts";
import type { ChartInput, Compose, Scene, SceneDrag, Target } from "../scene.ts";
import { type Box, outlineOf, type Shape } from "../shapes.ts";
import type { MainAxis, MemberView } from "./axes/mainAxis.ts";
import type { PlotInput } from "./draft.ts";
import { startDrag, startRolling } from "./drags.ts";
import { drawPlot, type Places, placePoints } from "./draw.ts";
import { findTarget } from "./find.ts";
import { type Layout, layOut } from "./layout.ts";
import { placeGrip } from "./marks/scrollbar.ts";

/** Leaves room below the plot for the colour scale. */
function plotInput(input: ChartInput, view: MemberView | undefined): PlotInput {
  const scale = colorScaleOf(input.options);
  const height = input.height - scaleRoom(input, scale);
  return { ...input, height, view, scale };
}

/** A chart with two axes. */
export class PlotScene implements Scene {
  readonly input: ChartInput;
  readonly view: MemberView | undefined;
  readonly shapes: readonly Shape[];
  readonly grip: Box | undefined;
  /** The visible members. Undefined if all are visible. */
  readonly window: MainAxis["window"];
  readonly startRolling: Scene["startRolling"];
  #layout: Layout | undefined;
  #places: Places | undefined;

  constructor(input: ChartInput, view: MemberView | undefined) {
    const given = plotInput(input, view);
    const { layout, shapes } = drawPlot(given);
    this.input = input;
    this.view = view;
    this.shapes = given.scale ? [...shapes, ...drawScale(input, given.scale)] : shapes;
    this.grip = placeGrip(layout);
    this.window = layout.main.window;
    this.startRolling = this.window && ((by) => startRolling(this, by));
  }

  /**
   * Calculated again when it is first needed, which is when the user touches the chart. If all charts stored
   * their layouts, these would take more memory than the drawings.
   */
  get layout(): Layout {
    this.#layout ??= layOut(plotInput(this.input, this.view));
    return this.#layout;
  }

  /** The positions of all points and labels. */
  get places(): Places {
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
  show(view: MemberView): PlotScene {
    return new PlotScene(this.input, view);
  }

  /** Returns the same chart with a selected area, for as long as the user drags. */
  mark(box: Box): Scene {
    const marked = { kind: "path", d: outlineOf(box), fill: look.selection } as const;
    return { shapes: [...this.shapes, marked], grip: this.grip, find: (at) => this.find(at) };
  }
}

function hasSameMembers({ options: one }: ChartInput, { options: other }: ChartInput): boolean {
  const [axis, otherAxis] = [one.xAxis?.[0], other.xAxis?.[0]];
  return (
    axis?.categories === otherAxis?.categories &&
    axis?.groupedCategories === otherAxis?.groupedCategories
  );
}

/** Keeps the scroll position until the list of members changes, or another member has the focus. */
function viewFor(input: ChartInput, before: PlotScene | undefined): MemberView | undefined {
  const { focus = 0, width, height } = input;
  if (!before || !hasSameMembers(before.input, input)) {
    return { member: focus, from: { min: 0, max: Number.POSITIVE_INFINITY } };
  }
  const { view, window: shown } = before;
  if (shown && (before.input.focus ?? 0) !== focus) return { member: focus, from: shown };
  const isResized = before.input.width !== width || before.input.height !== height;
  // After a change of the size, the first visible member stays visible. It is remembered for further changes,
  // because a larger chart may start before it.
  const isScrolled = view && !("member" in view);
  return isResized && isScrolled ? { member: Math.round(view.min), from: view } : view;
}

export const composePlot: Compose = (input, before) =>
  new PlotScene(input, viewFor(input, before instanceof PlotScene ? before : undefined));
