import {
  baselineForCenter,
  bottom,
  type PlacedText,
  type Shape,
  snapToPixel,
} from "../../shapes.ts";
import { lineHeight, shortenText, toBold, wrapText } from "../../text.ts";
import { theme } from "../../theme.ts";
import type { MemberGroup } from "../axes/categories.ts";
import type { GroupLevel } from "../axes/mainAxis.ts";
import { GROUP_DISTANCE } from "../axes/memberAxis.ts";
import { LABEL_DISTANCE } from "../axes/placeText.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import { getMainAxisScaling, valueToPixel } from "../placeSeries.ts";

/** The visible part of a group on the main axis, in pixels. */
interface Extent {
  readonly from: number;
  readonly to: number;
  readonly hasNextGroup: boolean;
}

function getVisibleExtent(layout: PlotLayout, group: MemberGroup): Extent | undefined {
  const { range } = layout.mainAxis;
  const [start, end] = [group.min - 0.5, group.max + 0.5];
  if (end <= range.min || start >= range.max) return undefined;
  const scaling = getMainAxisScaling(layout);
  return {
    from: valueToPixel(scaling, Math.max(start, range.min)),
    to: valueToPixel(scaling, Math.min(end, range.max)),
    hasNextGroup: end < range.max,
  };
}

interface PlacedGroup {
  readonly name: readonly PlacedText[];
  readonly line: string;
}

function placeNameBelow(
  { plot, mainAxisFont: font, measure }: PlotLayout,
  name: string,
  { from, to }: Extent,
  distance: number,
): PlacedGroup {
  const text = shortenText(name, Math.abs(to - from) - 8, toBold(font), measure);
  const y = bottom(plot) + distance;
  return {
    name: [{ text, x: (from + to) / 2, y: y + font.size }],
    line: `M${snapToPixel(to)} ${bottom(plot)}V${y + lineHeight(font)}`,
  };
}

function placeNameBeside(
  { plot, mainAxisFont: font, measure }: PlotLayout,
  name: string,
  { from, to }: Extent,
  distance: number,
  depth: number,
): PlacedGroup {
  const x = plot.left - distance - GROUP_DISTANCE;
  const height = lineHeight(font);
  const most = Math.max(Math.floor(Math.abs(to - from) / height), 1);
  const lines = wrapText(name, depth - GROUP_DISTANCE + 1, most, toBold(font), measure);
  const first = (from + to - (lines.length - 1) * height) / 2;
  return {
    name: lines.map((text, line) => ({
      text,
      x,
      y: baselineForCenter(first + line * height, font),
    })),
    line: `M${plot.left} ${snapToPixel(to)}H${x - 8}`,
  };
}

function placeGroupLevel(
  layout: PlotLayout,
  { groups, thickness }: GroupLevel,
  distance: number,
): PlacedGroup[] {
  const place = layout.isInverted ? placeNameBeside : placeNameBelow;
  return groups.flatMap((group) => {
    const extent = getVisibleExtent(layout, group);
    if (!extent) return [];
    const placed = place(layout, group.name, extent, distance, thickness);
    return extent.hasNextGroup ? placed : { ...placed, line: "" };
  });
}

/** Draws the names of groups next to the names of their members, with lines between neighbouring groups. */
export function drawGroupNames(layout: PlotLayout): Shape[] {
  const { mainAxisFont: font, mainAxis, isInverted } = layout;
  let distance = LABEL_DISTANCE + Math.ceil(mainAxis.labelThickness);
  const groups = mainAxis.groupLevels.flatMap((level) => {
    const placed = placeGroupLevel(layout, level, distance);
    distance += level.thickness;
    return placed;
  });
  if (groups.length === 0) return [];
  const d = groups.map(({ line }) => line).join("");
  const texts = groups.flatMap(({ name }) => name);
  const anchor = isInverted ? "end" : "middle";
  return [
    { kind: "path", d, stroke: theme.axisLine, strokeWidth: 1 },
    { kind: "texts", font: toBold(font), color: theme.softTextColor, anchor, texts },
  ];
}
