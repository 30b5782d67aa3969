import type { Position } from "../../gestures.ts";
import type { ChartInput } from "../../scene.ts";
import { contains, formatPixel, type Shape } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import type { PieOrFunnelDrawing } from "./composePieOrFunnel.ts";
import {
  drawPartLabels,
  getPartLabelFont,
  layOutPartLabel,
  type PlacedPartLabel,
} from "./partLabels.ts";
import { type PieOrFunnelPart, readPercent } from "./readPieOrFunnelParts.ts";

const NECK = { width: 0.35, height: 0.25 };
const MARGIN_PX = 10;
const LABEL_DISTANCE_PX = 12;
/** The least share of the chart's width that labels leave for the funnel. */
const MIN_FUNNEL_SHARE = 0.45;
/**
 * In pixels. If a section of the funnel is lower than this, it has no white outline, because the outline
 * would cover it.
 */
const MIN_HEIGHT_WITH_OUTLINE_PX = 4;
/** The largest ratio of width to height. A wider shape would not look like a funnel. */
const MAX_RATIO = 1.6;

/** `halfWidthAt` returns half of the funnel's width at a height from 0 (top) to 1 (bottom). */
interface FunnelOutline {
  readonly centerX: number;
  readonly top: number;
  readonly height: number;
  halfWidthAt(share: number): number;
  readonly neckStart: number;
}

function createFunnelOutline(
  { options, height }: ChartInput,
  width: number,
  left: number,
): FunnelOutline {
  const [series] = options.series ?? [];
  const neckStart = 1 - readPercent(series?.neckHeight, NECK.height);
  const neck = readPercent(series?.neckWidth, NECK.width);
  const narrowed = (share: number) => (neckStart > 0 ? Math.min(share / neckStart, 1) : 1);
  return {
    centerX: left + width / 2,
    top: MARGIN_PX,
    height: Math.max(height - MARGIN_PX * 2, 0),
    halfWidthAt: (share) => (width / 2) * (1 - narrowed(share) * (1 - neck)),
    neckStart,
  };
}

function getPartPath(
  { centerX, top, height, halfWidthAt, neckStart }: FunnelOutline,
  { from, to }: PieOrFunnelPart,
) {
  const corners = [from, ...(from < neckStart && neckStart < to ? [neckStart] : []), to];
  const at = (side: number) => (share: number) =>
    `${formatPixel(centerX + side * halfWidthAt(share))} ${formatPixel(top + share * height)}`;
  return `M${[...corners.map(at(1)), ...corners.toReversed().map(at(-1))].join("L")}z`;
}

export function drawFunnel(
  input: ChartInput,
  parts: readonly PieOrFunnelPart[],
): PieOrFunnelDrawing {
  const font = getPartLabelFont(input);
  const all = parts.map(
    (part) => layOutPartLabel(part, Number.POSITIVE_INFINITY, input, font).width,
  );
  const widest = Math.max(...all, 0);
  const free = input.width - MARGIN_PX * 2;
  const labelRoom =
    widest > 0 ? Math.min(widest + LABEL_DISTANCE_PX, free * (1 - MIN_FUNNEL_SHARE)) : 0;
  const width = Math.max(Math.min(free - labelRoom, input.height * MAX_RATIO), 0);
  const outline = createFunnelOutline(input, width, (input.width - width - labelRoom) / 2);
  const { centerX, top, height, halfWidthAt } = outline;

  // Each label is beside the middle of its section. If labels overlap, those of the largest sections are
  // shown.
  const labels: PlacedPartLabel[] = [];
  const near = centerX + width / 2 + LABEL_DISTANCE_PX;
  for (const part of parts.toSorted((one, other) => other.to - other.from - (one.to - one.from))) {
    const { lines, ...size } = layOutPartLabel(part, input.width - near, input, font);
    if (size.width === 0) continue;
    const centre = top + ((part.from + part.to) / 2) * height;
    const box = { ...size, left: near, top: centre - size.height / 2 };
    const isFree = labels.every(
      ({ box: other }) => box.top >= other.top + other.height || other.top >= box.top + box.height,
    );
    if (isFree) labels.push({ part, lines, box });
  }
  const connectors = labels.map(({ part, box }) => {
    const share = (part.from + part.to) / 2;
    const [from, y] = [centerX + halfWidthAt(share) + 2, top + share * height].map(formatPixel);
    return `M${from} ${y}H${formatPixel(box.left - 3)}`;
  });
  const shapes: Shape[] = [
    ...parts.map(
      (part): Shape => ({
        kind: "path",
        d: getPartPath(outline, part),
        fill: part.color,
        ...((part.to - part.from) * height >= MIN_HEIGHT_WITH_OUTLINE_PX && {
          stroke: theme.surface,
          strokeWidth: 1.5,
        }),
      }),
    ),
    { kind: "path", d: connectors.join(""), stroke: theme.axisLine, strokeWidth: 1 },
    drawPartLabels(labels, font, "start"),
  ];

  const isAt = (part: PieOrFunnelPart, { x, y }: Position) => {
    const share = (y - top) / height;
    return share >= part.from && share <= part.to && Math.abs(x - centerX) <= halfWidthAt(share);
  };
  return {
    shapes,
    findPart: (at) =>
      labels.find(({ box }) => contains(box, at.x, at.y))?.part ??
      parts.find((part) => isAt(part, at)),
  };
}
