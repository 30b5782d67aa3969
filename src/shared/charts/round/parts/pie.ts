import type { Position } from "../../gestures.ts";
import type { ChartInput } from "../../scene.ts";
import { contains, formatPixel, type Shape } from "../../shapes.ts";
import { lineHeight } from "../../text.ts";
import { theme } from "../../theme.ts";
import { type Circle, getAngle, getDistance, getPointOnCircle, getSectorPath } from "../circle.ts";
import type { PieOrFunnelDrawing } from "./composePieOrFunnel.ts";
import {
  drawPartLabels,
  getPartLabelFont,
  layOutPartLabel,
  type PlacedPartLabel,
} from "./partLabels.ts";
import { type PieOrFunnelPart, readPercent } from "./readPieOrFunnelParts.ts";

const START_ANGLE = -20;
/**
 * How far a slice can be pulled out, in pixels. There is always room for this. Otherwise, pulling out a slice
 * would change the size of the pie.
 */
const PULL_OUT_PX = 10;
const EDGE_PX = 3;
/** In pixels, from the edge of the pie to its labels. */
const LABEL_DISTANCE_PX = 16;
const MIN_LABEL_WIDTH_PX = 40;
/** The least share of the chart that labels leave for the pie. */
const MIN_PIE_SHARE = 0.52;

/**
 * To leave room for the values of the slices, the pie can be smaller than `MIN_PIE_SHARE` allows, down to
 * this share of that size. If the values need even more room, they are left out.
 */
const MIN_SHARE_WITH_VALUES = 0.6;

/** Names and values are on one line if the pie then still has this share of its largest possible size. */
const ENOUGH_SHARE = 0.75;

/** In pixels. Slices with a shorter edge have no white outline, because it would cover them. */
const MIN_EDGE_WITH_OUTLINE_PX = 12;

interface Slice {
  readonly part: PieOrFunnelPart;
  readonly from: number;
  readonly to: number;
  readonly middle: number;
  /** The centre of the pie, unless the slice is pulled out. */
  readonly center: Position;
}

interface SliceLabel extends PlacedPartLabel {
  readonly slice: Slice;
}

function placePie(input: ChartInput, parts: readonly PieOrFunnelPart[]): Circle {
  const { width, height, measure } = input;
  const font = getPartLabelFont(input);
  const needed = parts.map((part) => layOutPartLabel(part, Number.POSITIVE_INFINITY, input, font));
  const widest = Math.max(...needed.map((label) => label.width), 0);
  const largest = Math.min(width, height) / 2 - PULL_OUT_PX - EDGE_PX;
  const center = { x: width / 2, y: height / 2 };
  if (widest === 0) return { ...center, radius: Math.max(largest, 0) };
  const highest = largest - lineHeight(font) / 2;
  const radiusBeside = (words: number) => width / 2 - LABEL_DISTANCE_PX - EDGE_PX - words;
  // If the pie would be too small with names and values on one line, put the values below the names.
  const names = parts.map(({ name }) => measure(name, font));
  const inOneLine = radiusBeside(Math.max(widest + 1, MIN_LABEL_WIDTH_PX));
  const preferredRadius =
    inOneLine > highest * ENOUGH_SHARE
      ? inOneLine
      : radiusBeside(Math.max(...names, MIN_LABEL_WIDTH_PX));
  const least = (Math.min(width, height) / 2) * MIN_PIE_SHARE;
  const withValues = radiusBeside(Math.max(...parts.map(({ value }) => measure(value, font))) + 1);
  const most =
    withValues >= least * MIN_SHARE_WITH_VALUES ? Math.min(highest, withValues) : highest;
  return { ...center, radius: Math.max(Math.min(most, Math.max(preferredRadius, least)), 0) };
}

/**
 * Moves overlapping labels apart: first downwards from the top, and then upwards from the bottom if they
 * don't fit.
 */
function moveLabelsApart(labels: readonly SliceLabel[], height: number): SliceLabel[] {
  const tops: number[] = [];
  let free = 0;
  for (const { box } of labels) {
    tops.push(Math.max(box.top, free));
    free = (tops.at(-1) ?? 0) + box.height;
  }
  let end = height;
  for (let index = labels.length - 1; index >= 0; index--) {
    const size = labels[index]?.box.height ?? 0;
    tops[index] = Math.min(tops[index] ?? 0, end - size);
    end = tops[index] ?? 0;
  }
  return labels.map((label, index) => ({ ...label, box: { ...label.box, top: tops[index] ?? 0 } }));
}

/** If there is no room for all labels on one side of the pie, those of the smallest slices are left out. */
function placeFittingLabels(
  labels: readonly SliceLabel[],
  height: number,
  radius: number,
): SliceLabel[] {
  const size = ({ part }: PlacedPartLabel) => part.to - part.from;
  let free = height;
  const fittingLabels: SliceLabel[] = [];
  for (const label of labels.toSorted((one, other) => size(other) - size(one))) {
    free -= label.box.height;
    if (free < 0) break;
    fittingLabels.push(label);
  }
  while (fittingLabels.length > 0) {
    const fromTop = fittingLabels.toSorted((one, other) => one.box.top - other.box.top);
    const placed = moveLabelsApart(fromTop, height);
    if (placed.every((label) => isLineOutsidePie(label, radius))) return placed;
    fittingLabels.pop();
  }
  return [];
}

function placeLabels(
  input: ChartInput,
  slices: readonly Slice[],
  { radius }: Circle,
  isRight: boolean,
): SliceLabel[] {
  const { width, height } = input;
  const font = getPartLabelFont(input);
  const near = width / 2 + (isRight ? 1 : -1) * (radius + LABEL_DISTANCE_PX);
  const room = isRight ? width - near - EDGE_PX : near - EDGE_PX;
  const labels = slices
    .filter(({ part, middle }) => part.name + part.value !== "" && middle < 180 === isRight)
    .map((slice) => {
      const { part, middle, center } = slice;
      const label = layOutPartLabel(part, room, input, font);
      const { y } = getPointOnCircle(center, radius + LABEL_DISTANCE_PX / 2, middle);
      const left = isRight ? near : near - label.width;
      const { lines } = label;
      return { part, slice, lines, box: { ...label, left, top: y - label.height / 2 } };
    })
    .filter(({ lines }) => lines.length > 0);
  return placeFittingLabels(labels, height, radius);
}

/** The line from a slice to its label has a bend. Returns the position of this bend. */
function getLineBend({ slice, box }: SliceLabel, radius: number): Position {
  const { x, y } = getPointOnCircle(slice.center, radius + LABEL_DISTANCE_PX / 2, slice.middle);
  return { x, y: (y + box.top + box.height / 2) / 2 };
}

/**
 * Whether the line from a slice to its label stays outside of the pie. A line to a distant label would cross
 * other slices.
 */
function isLineOutsidePie(label: SliceLabel, radius: number): boolean {
  return getDistance(label.slice.center, getLineBend(label, radius)) >= radius;
}

function drawConnector(label: SliceLabel, radius: number): string {
  const { slice, box } = label;
  const from = getPointOnCircle(slice.center, radius + 1, slice.middle);
  const x = slice.middle < 180 ? box.left - 3 : box.left + box.width + 3;
  const places = [from, getLineBend(label, radius), { x, y: box.top + box.height / 2 }];
  return `M${places.map((place) => `${formatPixel(place.x)} ${formatPixel(place.y)}`).join("L")}`;
}

/** Draws a pie, or a doughnut if the series has an `innerSize`. */
export function drawPie(input: ChartInput, parts: readonly PieOrFunnelPart[]): PieOrFunnelDrawing {
  const [series] = input.options.series ?? [];
  const circle = placePie(input, parts);
  const { radius } = circle;
  const hole = radius * readPercent(series?.innerSize, 0);
  const start = series?.startAngle ?? START_ANGLE;
  const slices = parts.map((part): Slice => {
    const [from, to] = [start + part.from * 360, start + part.to * 360];
    const middle = ((from + to) / 2 + 360) % 360;
    const center = part.isPulledOut ? getPointOnCircle(circle, PULL_OUT_PX, middle) : circle;
    return { part, from, to, middle, center };
  });
  const sides = [false, true].map((isRight) => placeLabels(input, slices, circle, isRight));
  const labels = sides.flat();
  const connectors = labels.map((label) => drawConnector(label, radius));
  const font = getPartLabelFont(input);
  const hasOutline = ({ from, to }: Pick<Slice, "from" | "to">) =>
    parts.length > 1 && ((to - from) / 180) * Math.PI * radius >= MIN_EDGE_WITH_OUTLINE_PX;
  const shapes: Shape[] = [
    ...slices.map(
      ({ part, from, to, center }): Shape => ({
        kind: "path",
        d: getSectorPath(center, { inner: hole, outer: radius, from, to }),
        fill: part.color,
        ...(hasOutline({ from, to }) && {
          stroke: theme.surface,
          strokeWidth: 1.5,
          lineJoin: "round",
        }),
      }),
    ),
    { kind: "path", d: connectors.join(""), stroke: theme.axisLine, strokeWidth: 1 },
    drawPartLabels(sides[0] ?? [], font, "end"),
    drawPartLabels(sides[1] ?? [], font, "start"),
  ];

  const isIn = ({ from, to, center }: Slice, at: Position) => {
    const far = getDistance(center, at);
    const turned = (getAngle(center, at) - from + 720) % 360;
    return far <= radius && far >= hole && turned <= to - from;
  };
  return {
    shapes,
    findPart: (at) =>
      labels.find(({ box }) => contains(box, at.x, at.y))?.part ??
      slices.find((slice) => isIn(slice, at))?.part,
  };
}
