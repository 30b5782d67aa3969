import { createColorScale, drawColorBar, getColorBarHeight } from "../colorScale.ts";
import type { Position } from "../gestures.ts";
import type { ChartInput, ComposeChart, Scene, SceneDrag, TapTarget } from "../scene.ts";
import { type Box, boxPath, type Shape } from "../shapes.ts";
import { theme } from "../theme.ts";
import type { MainAxis, ScrollPosition } from "./axes/mainAxis.ts";
import { startDrag, startWheelDrag } from "./drags.ts";
import { drawPlot, type PlotPositions, placePointsAndLabels } from "./drawPlot.ts";
import { findTarget } from "./findTarget.ts";
import { layOutPlot, type PlotLayout } from "./layOutPlot.ts";
import { getVerticalScrollbarArea } from "./marks/scrollbar.ts";
import type { PlotInput } from "./readPlotData.ts";

/** Reduces the height of the chart if it needs room for a colour bar below the plot. */
function createPlotInput(input: ChartInput, scrollPosition: ScrollPosition | undefined): PlotInput {
  const colorScale = createColorScale(input.options);
  const height = input.height - getColorBarHeight(input, colorScale);
  return { ...input, height, scrollPosition, colorScale };
}

/** A chart with two axes, such as a line or column chart. */
export class PlotScene implements Scene {
  readonly input: ChartInput;
  readonly scrollPosition: ScrollPosition | undefined;
  readonly shapes: readonly Shape[];
  readonly scrollbarArea: Box | undefined;
  /** Undefined if all members are visible. */
  readonly visibleMembers: MainAxis["visibleMembers"];
  readonly startWheelDrag: Scene["startWheelDrag"];
  #layout: PlotLayout | undefined;
  #positions: PlotPositions | undefined;

  constructor(input: ChartInput, scrollPosition: ScrollPosition | undefined) {
    const reducedInput = createPlotInput(input, scrollPosition);
    const { layout, shapes } = drawPlot(reducedInput);
    this.input = input;
    this.scrollPosition = scrollPosition;
    this.shapes = reducedInput.colorScale
      ? [...shapes, ...drawColorBar(input, reducedInput.colorScale)]
      : shapes;
    this.scrollbarArea = getVerticalScrollbarArea(layout);
    this.visibleMembers = layout.mainAxis.visibleMembers;
    this.startWheelDrag = this.visibleMembers && ((by) => startWheelDrag(this, by));
  }

  /**
   * Calculated when the user first touches the chart. If all charts of a page stored their layouts, these
   * would take more memory than the drawings.
   */
  get layout(): PlotLayout {
    this.#layout ??= layOutPlot(createPlotInput(this.input, this.scrollPosition));
    return this.#layout;
  }

  get positions(): PlotPositions {
    this.#positions ??= placePointsAndLabels(this.layout);
    return this.#positions;
  }

  findTarget({ x, y }: Position): TapTarget | undefined {
    return findTarget(this.positions, x, y);
  }

  startDrag(from: Position, to: Position): SceneDrag | undefined {
    return startDrag(this, from, to);
  }

  /** Returns the same chart with other visible members. */
  withScrollPosition(scrollPosition: ScrollPosition): PlotScene {
    return new PlotScene(this.input, scrollPosition);
  }

  /** Returns the same chart with a highlighted area. It is shown while the user drags. */
  withHighlightedArea(box: Box): Scene {
    const highlight = { kind: "path", d: boxPath(box), fill: theme.selection } as const;
    return {
      shapes: [...this.shapes, highlight],
      scrollbarArea: this.scrollbarArea,
      findTarget: (at) => this.findTarget(at),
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

/**
 * Returns the scroll position of the previous scene, unless the chart has other members now, or must show
 * another `focus`.
 */
function findScrollPosition(
  input: ChartInput,
  previousScene: PlotScene | undefined,
): ScrollPosition | undefined {
  const { focus = 0, width, height } = input;
  if (!previousScene || !hasSameMembers(previousScene.input, input)) {
    return { member: focus, visibleRange: { min: 0, max: Number.POSITIVE_INFINITY } };
  }
  const { scrollPosition, visibleMembers: shown } = previousScene;
  if (shown && (previousScene.input.focus ?? 0) !== focus)
    return { member: focus, visibleRange: shown };
  const isResized = previousScene.input.width !== width || previousScene.input.height !== height;
  // If the user has scrolled, the first visible member stays visible when the size changes. The result names
  // this member, so that it also stays visible when the size changes again.
  const isScrolled = scrollPosition && !("member" in scrollPosition);
  return isResized && isScrolled
    ? { member: Math.round(scrollPosition.min), visibleRange: scrollPosition }
    : scrollPosition;
}

export const composePlot: ComposeChart = (input, previousScene) =>
  new PlotScene(
    input,
    findScrollPosition(input, previousScene instanceof PlotScene ? previousScene : undefined),
  );
