import type { Group } from "../axes/categories.ts";
import { GROUP_DISTANCE, LABEL_DISTANCE, type Layout } from "../layout.ts";
import { look } from "../look.ts";
import { mainScaling, scale } from "../place.ts";
import { bottom, centredBaseline, crisp, type Lettering, type Shape } from "../shapes.ts";
import { lineHeight, shorten, strong } from "../text.ts";

/** A group as far as its members are in sight: pixels along the axis. */
interface Extent {
  readonly from: number;
  readonly to: number;
  /** Another group follows in sight. */
  readonly hasNeighbour: boolean;
}

function extentOf(layout: Layout, group: Group): Extent | undefined {
  const { range } = layout.main;
  const [start, end] = [group.min - 0.5, group.max + 0.5];
  if (end <= range.min || start >= range.max) return undefined;
  const scaling = mainScaling(layout);
  return {
    from: scale(scaling, Math.max(start, range.min)),
    to: scale(scaling, Math.min(end, range.max)),
    hasNeighbour: end < range.max,
  };
}

interface PlacedGroup {
  readonly name: Lettering;
  readonly line: string;
}

function placeBelow(
  { plot, font, measure }: Layout,
  name: string,
  { from, to }: Extent,
  distance: number,
): PlacedGroup {
  const text = shorten(name, to - from - 8, strong(font), measure);
  const y = bottom(plot) + distance;
  return {
    name: { text, x: (from + to) / 2, y: y + font.size },
    line: `M${crisp(to)} ${bottom(plot)}V${y + lineHeight(font)}`,
  };
}

function placeBeside(
  { plot, font }: Layout,
  name: string,
  { from, to }: Extent,
  distance: number,
): PlacedGroup {
  const x = plot.left - distance;
  return {
    name: { text: name, x, y: centredBaseline((from + to) / 2, font) },
    line: `M${plot.left} ${crisp(to)}H${x - 8}`,
  };
}

function placeLevel(layout: Layout, level: readonly Group[], distance: number): PlacedGroup[] {
  const place = layout.isInverted ? placeBeside : placeBelow;
  return level.flatMap((group) => {
    const extent = extentOf(layout, group);
    if (!extent) return [];
    const placed = place(layout, group.name, extent, distance);
    return extent.hasNeighbour ? placed : { ...placed, line: "" };
  });
}

/** Names under (or beside) the members that they hold together, with a line between neighbours. */
export function drawGroups(layout: Layout): Shape[] {
  const { font, main, measure, isInverted } = layout;
  let distance = LABEL_DISTANCE + Math.ceil(main.depth) + (isInverted ? GROUP_DISTANCE : 0);
  const groups = main.levels.flatMap((level) => {
    const placed = placeLevel(layout, level, distance);
    const widest = Math.max(...level.map(({ name }) => measure(name, strong(font))));
    distance += isInverted ? widest + GROUP_DISTANCE : lineHeight(font);
    return placed;
  });
  if (groups.length === 0) return [];
  const d = groups.map(({ line }) => line).join("");
  const texts = groups.map(({ name }) => name);
  const anchor = isInverted ? "end" : "middle";
  return [
    { kind: "path", d, stroke: look.axisLine, strokeWidth: 1 },
    { kind: "texts", font: strong(font), color: look.softInk, anchor, texts },
  ];
}
