import {
  type ColorScale,
  createColorScale,
  drawColorBar,
  getColorBarHeight,
} from "../colorScale.ts";
import { composeTitleMessage } from "../composeTitleMessage.ts";
import type { Position } from "../gestures.ts";
import { getSpacing } from "../plot/margins.ts";
import type { ChartInput, ComposeChart, Scene, TapTarget } from "../scene.ts";
import { type Box, contains, formatPixel, type Shape } from "../shapes.ts";
import {
  drawCellLabels,
  type OuterCellName,
  placeOuterCellNames,
  placeStripeNames,
} from "./cellLabels.ts";
import { isNegativeCell, placeCells, type TreemapCell } from "./cells.ts";

const GAP_COLOR = "#ffffff";
const OUTER_GAP_PX = 3;
/** In pixels, between the name of a stripe and the stripe above it. */
const NAME_DISTANCE = 2;
const NEGATIVE_EDGE_PX = 2;

function getTreemapBox(input: ChartInput, scale: ColorScale | undefined): Box {
  const { options, width, height } = input;
  const { top, right, bottom, left } = getSpacing(options, { width, height });
  return {
    left,
    top,
    width: width - left - right,
    height: height - top - bottom - getColorBarHeight(input, scale),
  };
}

function getBoxPath({ left, top, width, height }: Box, inset = 0): string {
  const [x, y] = [formatPixel(left + inset), formatPixel(top + inset)];
  const [across, down] = [width - 2 * inset, height - 2 * inset];
  return across > 0 && down > 0
    ? `M${x} ${y}h${formatPixel(across)}v${formatPixel(down)}H${x}z`
    : "";
}

/** Draws all cells of the same colour as one path, because browsers draw few elements faster than many. */
function drawCells(cells: readonly TreemapCell[]): Shape[] {
  const paths = new Map<string, string>();
  for (const { color, box, hasInnerCells } of cells) {
    if (!hasInnerCells) paths.set(color, (paths.get(color) ?? "") + getBoxPath(box));
  }
  const outer = cells
    .filter(({ hasInnerCells }) => hasInnerCells)
    .map(({ box }) => getBoxPath(box));
  return [
    ...Array.from(
      paths,
      ([fill, d]): Shape => ({ kind: "path", d, fill, stroke: GAP_COLOR, strokeWidth: 1 }),
    ),
    { kind: "path", d: outer.join(""), stroke: GAP_COLOR, strokeWidth: OUTER_GAP_PX },
  ];
}

/**
 * Draws red edges around cells with negative values. The white lines inside make these edges visible on red
 * cells.
 */
function drawNegativeEdges(cells: readonly TreemapCell[]): Shape[] {
  const negative = cells.filter(({ point }) => isNegativeCell(point));
  if (negative.length === 0) return [];
  const edge = (inset: number) => negative.map(({ box }) => getBoxPath(box, inset)).join("");
  return [
    {
      kind: "path",
      d: edge(NEGATIVE_EDGE_PX + 1),
      stroke: GAP_COLOR,
      strokeWidth: NEGATIVE_EDGE_PX,
    },
    { kind: "path", d: edge(NEGATIVE_EDGE_PX), stroke: "red", strokeWidth: NEGATIVE_EDGE_PX },
  ];
}

interface PlacedCells {
  readonly cells: readonly TreemapCell[];
  readonly names: readonly OuterCellName[];
}

/**
 * Places the cells of a tree map that is divided into columns or rows, with the names of these stripes above
 * them. Returns undefined if there is no room for the names.
 */
function placeStripes(
  input: ChartInput,
  frame: Box,
  scale: ColorScale | undefined,
  areColumns: boolean,
): PlacedCells | undefined {
  const isStripe = ({ hasInnerCells, level }: TreemapCell) => hasInnerCells && level === 0;
  const cells = placeCells(input, frame, scale, { nameHeight: 0, areColumns });
  const stripeNames = placeStripeNames(cells.filter(isStripe), input);
  if (stripeNames.length === 0) return undefined;
  const nameHeight = Math.max(...stripeNames.map(({ box }) => box.height)) + NAME_DISTANCE;
  const lowered = placeCells(input, frame, scale, { nameHeight, areColumns });
  const stripes = lowered.filter(isStripe);
  if (stripes.length === 0 || stripes.some(({ box }) => box.height < nameHeight)) return undefined;
  const others = lowered.filter((cell) => !isStripe(cell));
  const names = [...placeStripeNames(stripes, input), ...placeOuterCellNames(others, input)];
  return { cells: lowered, names };
}

/**
 * The names of outer cells usually cover a part of their inner cells. In stripes, the inner cells are too
 * small for that, so the names are above the stripes if there is room.
 */
function placeCellsAndNames(
  input: ChartInput,
  frame: Box,
  scale: ColorScale | undefined,
): PlacedCells {
  const isStriped = input.options.series?.[0]?.layoutAlgorithm === "stripes";
  const striped =
    isStriped &&
    (placeStripes(input, frame, scale, false) ?? placeStripes(input, frame, scale, true));
  if (striped) return striped;
  const cells = placeCells(input, frame, scale);
  return { cells, names: placeOuterCellNames(cells, input) };
}

/** A tree map. The areas of its cells are proportional to their values, and cells can contain other cells. */
class TreemapScene implements Scene {
  readonly shapes: readonly Shape[];
  readonly #cells: readonly TreemapCell[];
  readonly #outerCellNames: readonly OuterCellName[];

  constructor(input: ChartInput) {
    const scale = createColorScale(input.options);
    const { cells, names } = placeCellsAndNames(input, getTreemapBox(input, scale), scale);
    this.#cells = cells;
    this.#outerCellNames = names;
    this.shapes = [
      ...drawCells(this.#cells),
      ...drawNegativeEdges(this.#cells),
      ...drawCellLabels(this.#cells, this.#outerCellNames, input),
      ...drawColorBar(input, scale),
    ];
  }

  get isEmpty(): boolean {
    return this.#cells.length === 0;
  }

  /** Returns the outer cell whose name is at this position. If there is none, returns the innermost cell. */
  findTarget({ x, y }: Position): TapTarget | undefined {
    const named = this.#outerCellNames.find(({ box }) => contains(box, x, y));
    const cell = named?.cell ?? this.#cells.findLast(({ box }) => contains(box, x, y));
    if (!cell) return undefined;
    const { left, top, width, height } = named?.box ?? cell.box;
    return {
      kind: "point",
      series: 0,
      index: cell.index,
      x: left + width / 2,
      y: top + height / 2,
    };
  }
}

export const composeTreemap: ComposeChart = (input) => {
  const scene = new TreemapScene(input);
  return (scene.isEmpty && composeTitleMessage(input)) || scene;
};
