import { colorScaleOf, drawScale, scaleRoom } from "../colorScale.ts";
import type { Position } from "../gestures.ts";
import { look } from "../look.ts";
import type { ChartInput, Compose, Scene, SceneDrag, Target } from "../scene.ts";
import type { Box, Shape } from "../shapes.ts";
import type { MainAxis, MemberView } from "./axes/mainAxis.ts";
import { startDrag } from "./drags.ts";
import { drawPlot, type Plot } from "./draw.ts";
import { findTarget } from "./find.ts";
import { placeGrip } from "./marks/scrollbar.ts";

/** The plot, over whatever room the colours need that explain it. */
function drawOver(input: ChartInput, view: MemberView | undefined): Plot {
  const scale = colorScaleOf(input.options);
  const height = input.height - scaleRoom(input.options, scale);
  return drawPlot({ ...input, height, view, scale });
}

/** All that is drawn, with the box over it that a finger marks. */
function shapesOf(
  { shapes, scale }: Plot,
  input: ChartInput,
  marked: Box | undefined,
): readonly Shape[] {
  const all = scale ? [...shapes, ...drawScale(input, scale)] : shapes;
  if (!marked) return all;
  const { left, top, width, height } = marked;
  const d = `M${left} ${top}h${width}v${height}h${-width}z`;
  return [...all, { kind: "path", d, fill: look.selection }];
}

/** A chart along two axes. */
export class PlotScene implements Scene {
  readonly input: ChartInput;
  readonly view: MemberView | undefined;
  readonly shapes: readonly Shape[];
  readonly grip: Box | undefined;
  readonly window: MainAxis["window"];
  #plot: Plot | undefined;

  constructor(
    input: ChartInput,
    view: MemberView | undefined,
    plot = drawOver(input, view),
    marked?: Box,
  ) {
    this.input = input;
    this.view = view;
    this.shapes = shapesOf(plot, input, marked);
    this.grip = placeGrip(plot.layout);
    this.window = plot.layout.main.window;
  }

  /**
   * Where everything lies. It takes much more memory than the drawing, and most charts are never
   * touched: for those that are, it is worked out again.
   */
  get plot(): Plot {
    this.#plot ??= drawOver(this.input, this.view);
    return this.#plot;
  }

  find({ x, y }: Position): Target | undefined {
    return findTarget(this.plot, x, y);
  }

  startDrag(from: Position, to: Position): SceneDrag | undefined {
    return startDrag(this, from, to);
  }

  /** The same chart with other members in sight. */
  show(view: MemberView): PlotScene {
    return new PlotScene(this.input, view);
  }

  mark(box: Box | undefined): PlotScene {
    return new PlotScene(this.input, this.view, this.plot, box);
  }
}

function hasSameMembers({ options: one }: ChartInput, { options: other }: ChartInput): boolean {
  const [axis, otherAxis] = [one.xAxis?.[0], other.xAxis?.[0]];
  return (
    axis?.categories === otherAxis?.categories &&
    axis?.groupedCategories === otherAxis?.groupedCategories
  );
}

/** Keeps what the user scrolled to, unless there are other members, or another one to look at. */
function viewFor(input: ChartInput, before: PlotScene | undefined): MemberView | undefined {
  const { focus = 0, width, height } = input;
  if (!before || !hasSameMembers(before.input, input)) {
    return { member: focus, from: { min: 0, max: Number.POSITIVE_INFINITY } };
  }
  const shown = before.window;
  if (!shown) return before.view;
  if ((before.input.focus ?? 0) !== focus) return { member: focus, from: shown };
  const isResized = before.input.width !== width || before.input.height !== height;
  return isResized ? { member: Math.round(shown.min), from: shown } : before.view;
}

export const composePlot: Compose = (input, before) =>
  new PlotScene(input, viewFor(input, before instanceof PlotScene ? before : undefined));
