import type { ColorScale } from "../colorScale.ts";
import { defaultColors, toSolidColor } from "../colors.ts";
import { isPointRecord, type PointRecord, type SeriesOptions } from "../options.ts";
import type { ChartInput } from "../scene.ts";
import type { Box } from "../shapes.ts";
import { createStripeDivider, type DivideBox, squarify } from "./divideBox.ts";

/**
 * In pixels. If a column or row of the tree map were narrower or lower than this, its name would not be
 * readable.
 */
const NAME_WIDTH_PX = 64;
const NAME_HEIGHT_PX = 18;
/** The colour of cells without a `colorValue`. */
const NO_VALUE = "#dfe4e7";
/**
 * The class name of cells with a negative value. `value` is positive, because it determines the size of the
 * cell.
 */
const NEGATIVE_CLASS = "negativeDataPoint";

export interface TreemapCell {
  /** The index of the cell's point in the series. */
  readonly index: number;
  readonly point: PointRecord;
  readonly color: string;
  readonly box: Box;
  readonly hasInnerCells: boolean;
  /** The number of outer cells that contain this one. */
  readonly level: number;
}

export function isNegativeCell({ className }: PointRecord): boolean {
  return className?.includes(NEGATIVE_CLASS) === true;
}

interface CellNode {
  readonly index: number;
  readonly point: PointRecord;
  readonly innerCells: readonly CellNode[];
  /** The sum of the inner cells or, if there are none, the value of the cell. */
  readonly size: number;
}

type Data = NonNullable<SeriesOptions["data"]>;

/**
 * Returns the indexes of the inner cells by the id of their outer cell. The outermost cells have the key
 * undefined.
 */
function groupByParent(data: Data): Map<string | undefined, number[]> {
  const ids = new Set(data.map((point) => (isPointRecord(point) ? point.id : undefined)));
  const groups = new Map<string | undefined, number[]>();
  data.forEach((point, index) => {
    const named = isPointRecord(point) ? point.parent : undefined;
    const parent = ids.has(named) ? named : undefined;
    const group = groups.get(parent);
    if (group) group.push(index);
    else groups.set(parent, [index]);
  });
  return groups;
}

/**
 * Builds the tree of visible cells. Cells without a size are left out, also if the reason is that all their
 * inner cells are hidden.
 */
function buildTree(data: Data, isHidden: (index: number) => boolean): CellNode[] {
  const groups = groupByParent(data);
  const createNode = (index: number): CellNode => {
    const pointOptions = data[index];
    const point = isPointRecord(pointOptions) ? pointOptions : { value: Number(pointOptions) };
    const value = typeof point.value === "number" ? point.value : 0;
    const innerIndexes = point.id === undefined ? undefined : groups.get(point.id);
    const innerCells = innerIndexes ? createNodes(innerIndexes) : [];
    const size = innerIndexes ? innerCells.reduce((sum, one) => sum + one.size, 0) : value;
    return { index, point, innerCells, size };
  };
  const createNodes = (indexes: readonly number[]): CellNode[] =>
    indexes
      .filter((index) => !isHidden(index))
      .map(createNode)
      .filter(({ size }) => size > 0);
  return createNodes(groups.get(undefined) ?? []);
}

/**
 * A cell without its own colour has the colour of its outer cell. The outermost cells have colours from the
 * palette.
 */
export function getCellColors(data: Data, palette: readonly string[]): readonly string[] {
  const groups = groupByParent(data);
  const colors = new Array<string>(data.length).fill(NO_VALUE);
  const paint = (indexes: readonly number[], outer?: string) =>
    indexes.forEach((index, order) => {
      const point = data[index];
      const { color, id } = isPointRecord(point) ? point : {};
      const own = color
        ? toSolidColor(color)
        : (outer ?? palette[order % palette.length] ?? NO_VALUE);
      colors[index] = own;
      if (id !== undefined) paint(groups.get(id) ?? [], own);
    });
  paint(groups.get(undefined) ?? []);
  return colors;
}

/** Returns the colours from the colour axis, except for cells with their own colour. */
function getColorAxisColors(data: Data, scale: ColorScale): readonly string[] {
  return data.map((point) => {
    const own = isPointRecord(point) ? point.color : undefined;
    return own ? toSolidColor(own) : (scale.colorOf(point) ?? NO_VALUE);
  });
}

interface CellArrangement {
  readonly divideBox: DivideBox;
  readonly colors: readonly string[];
  /**
   * The depth at which the outermost cells are divided. Stripes are columns at an even depth, and rows at an
   * odd one.
   */
  readonly outermostDepth: number;
}

function placeNodes(
  nodes: readonly CellNode[],
  box: Box,
  level: number,
  arrangement: CellArrangement,
): TreemapCell[] {
  const sizes = nodes.map(({ size }) => size);
  const boxes = arrangement.divideBox(sizes, box, arrangement.outermostDepth + level);
  return nodes.flatMap(({ index, point, innerCells }, order): TreemapCell[] => {
    const own = boxes[order] ?? box;
    const color = arrangement.colors[index] ?? NO_VALUE;
    const cell = { index, point, color, box: own, hasInnerCells: innerCells.length > 0, level };
    return [cell, ...placeNodes(innerCells, own, level + 1, arrangement)];
  });
}

/**
 * Returns 0 if the outermost stripes should be columns, or 1 if they should be rows. They are rows if columns
 * would be too narrow for their names.
 */
function getOutermostDepth(count: number, { width, height }: Box): number {
  const areRowsBetter = width / count < NAME_WIDTH_PX && height / count >= NAME_HEIGHT_PX;
  return areRowsBetter ? 1 : 0;
}

export interface StripeOptions {
  /** The space above each outermost stripe for its name, in pixels. */
  readonly nameHeight: number;
  /** Whether the outermost stripes are columns even if these are too narrow for their names. */
  readonly areColumns: boolean;
}

/** Returns all cells in an order in which outer cells come before their inner cells. */
export function placeCells(
  { options, hidden }: ChartInput,
  frame: Box,
  scale: ColorScale | undefined,
  { nameHeight, areColumns }: StripeOptions = { nameHeight: 0, areColumns: false },
): TreemapCell[] {
  const [{ data = [], layoutAlgorithm } = {}] = options.series ?? [];
  const hiddenPoints = hidden?.get(0);
  if (hiddenPoints === "all" || frame.width <= 0 || frame.height <= 0) return [];
  const nodes = buildTree(data, (index) => hiddenPoints?.has(index) ?? false);
  const isStriped = layoutAlgorithm === "stripes";
  const palette = options.colors?.length ? options.colors : defaultColors;
  const colors = scale ? getColorAxisColors(data, scale) : getCellColors(data, palette);
  const outermostDepth = isStriped && !areColumns ? getOutermostDepth(nodes.length, frame) : 0;
  const divideBox = isStriped ? createStripeDivider(nameHeight, outermostDepth) : squarify;
  return placeNodes(nodes, frame, 0, { divideBox, colors, outermostDepth });
}
