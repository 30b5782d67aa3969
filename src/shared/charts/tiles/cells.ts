import type { ColorScale } from "../colorScale.ts";
import { defaultColors, solid } from "../colors.ts";
import { isPointRecord, type PointRecord, type SeriesOptions } from "../options.ts";
import type { ChartInput } from "../scene.ts";
import type { Box } from "../shapes.ts";
import { type Arrange, squarified, stripesBelow } from "./arrange.ts";

/** What a stripe needs so that its name can be read. */
const NAME_WIDTH_PX = 64;
const NAME_HEIGHT_PX = 18;
/** A cell that the colour axis has no value for. */
const NO_VALUE = "#dfe4e7";
/** The class name with which a server marks cells whose value is below zero. They are as large as it is. */
const NEGATIVE = "negativeDataPoint";

/** A rectangle of a tree map, in its place. */
export interface Cell {
  /** Place of its point in the series. */
  readonly index: number;
  readonly point: PointRecord;
  readonly color: string;
  readonly box: Box;
  /** Others lie in it. */
  readonly isOuter: boolean;
  /** In so many others it lies. */
  readonly level: number;
}

export function isNegative({ className }: PointRecord): boolean {
  return className?.includes(NEGATIVE) === true;
}

interface Branch {
  readonly index: number;
  readonly point: PointRecord;
  readonly inner: readonly Branch[];
  /** What it holds together or, of one without others in it, its own value. */
  readonly size: number;
}

type Data = NonNullable<SeriesOptions["data"]>;

/** The cells by the one that they lie in; undefined for those that stand alone. */
function byParent(data: Data): Map<string | undefined, number[]> {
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

/** Only what has a size: a cell all of whose inner ones are switched off is gone as well. */
function grow(data: Data, isHidden: (index: number) => boolean): Branch[] {
  const groups = byParent(data);
  const growOne = (index: number): Branch => {
    const given = data[index];
    const point = isPointRecord(given) ? given : { value: Number(given) };
    const value = typeof point.value === "number" ? point.value : 0;
    const within = point.id === undefined ? undefined : groups.get(point.id);
    const inner = within ? growAll(within) : [];
    const size = within ? inner.reduce((sum, one) => sum + one.size, 0) : value;
    return { index, point, inner, size };
  };
  const growAll = (indexes: readonly number[]): Branch[] =>
    indexes
      .filter((index) => !isHidden(index))
      .map(growOne)
      .filter(({ size }) => size > 0);
  return growAll(groups.get(undefined) ?? []);
}

/** The colours of all cells: those without one take that of the cell that they lie in. */
export function cellColors(data: Data, palette: readonly string[]): readonly string[] {
  const groups = byParent(data);
  const colors = new Array<string>(data.length).fill(NO_VALUE);
  const paint = (indexes: readonly number[], outer?: string) =>
    indexes.forEach((index, order) => {
      const point = data[index];
      const { color, id } = isPointRecord(point) ? point : {};
      const own = color ? solid(color) : (outer ?? palette[order % palette.length] ?? NO_VALUE);
      colors[index] = own;
      if (id !== undefined) paint(groups.get(id) ?? [], own);
    });
  paint(groups.get(undefined) ?? []);
  return colors;
}

/** Those that the colour axis gives, except to cells with a colour of their own. */
function scaledColors(data: Data, scale: ColorScale): readonly string[] {
  return data.map((point) => {
    const own = isPointRecord(point) ? point.color : undefined;
    return own ? solid(own) : (scale.colorOf(point) ?? NO_VALUE);
  });
}

interface Placing {
  readonly arrange: Arrange;
  readonly colors: readonly string[];
  /** The depth from which on `arrange` counts. */
  readonly outermost: number;
}

function place(branches: readonly Branch[], box: Box, level: number, placing: Placing): Cell[] {
  const sizes = branches.map(({ size }) => size);
  const boxes = placing.arrange(sizes, box, placing.outermost + level);
  return branches.flatMap(({ index, point, inner }, order): Cell[] => {
    const own = boxes[order] ?? box;
    const color = placing.colors[index] ?? NO_VALUE;
    const cell = { index, point, color, box: own, isOuter: inner.length > 0, level };
    return [cell, ...place(inner, own, level + 1, placing)];
  });
}

/** Stripes stand side by side, as long as their names have room there; else they lie in rows. */
function firstDirection(count: number, { width, height }: Box): number {
  const areRowsBetter = width / count < NAME_WIDTH_PX && height / count >= NAME_HEIGHT_PX;
  return areRowsBetter ? 1 : 0;
}

/** Where the stripes of a tree map lie. */
export interface Stripes {
  /** Above each of them, for its name. */
  readonly room: number;
  /** Side by side even if their names are wider than they are. */
  readonly areColumns: boolean;
}

/** All cells in a frame, each before those that lie in it. */
export function placeCells(
  { options, hidden }: ChartInput,
  frame: Box,
  scale: ColorScale | undefined,
  { room, areColumns }: Stripes = { room: 0, areColumns: false },
): Cell[] {
  const [{ data = [], layoutAlgorithm } = {}] = options.series ?? [];
  const off = hidden?.get(0);
  if (off === "all" || frame.width <= 0 || frame.height <= 0) return [];
  const branches = grow(data, (index) => off?.has(index) ?? false);
  const isStriped = layoutAlgorithm === "stripes";
  const palette = options.colors?.length ? options.colors : defaultColors;
  const colors = scale ? scaledColors(data, scale) : cellColors(data, palette);
  const outermost = isStriped && !areColumns ? firstDirection(branches.length, frame) : 0;
  const arrange = isStriped ? stripesBelow(room, outermost) : squarified;
  return place(branches, frame, 0, { arrange, colors, outermost });
}
