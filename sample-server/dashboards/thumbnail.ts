import { DATA_TYPES } from "../widgets/dataTypes.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import type { FixedLayout } from "./layouts.ts";
import type { OpenedDashboard } from "./openDashboard.ts";

const WIDTH = 320;
const HEIGHT = 200;
const GAP = 8;

/** The number of slots in each row. */
const SLOTS_PER_ROW: Record<FixedLayout | "dl", readonly number[]> = {
  dl: [1, 2, 1],
  l1: [1],
  l2x1: [2, 1],
  l2x1v: [2],
  l2x1h: [1, 1],
  l2x2: [2, 2],
  l3x2a: [3, 2],
  l3x2b: [3, 3],
  l3x3: [3, 3, 3],
  l3x1: [3, 1],
  l3x2: [3, 2],
  l4x1: [4, 1],
  l3x1v: [3],
  l4x1v: [4],
};

const COLORS = ["#5179d6", "#2f5e8c", "#07bace", "#7588dd", "#2fa675"];

/** Makes the thumbnails of similar dashboards look different. */
interface Variation {
  readonly salt: number;
  readonly color: string;
}

function makeVariation(id: string): Variation {
  let salt = 0;
  for (const character of id) salt = (salt * 7 + character.charCodeAt(0)) % 1000;
  return { salt, color: COLORS[salt % COLORS.length] ?? "" };
}

interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Returns a small SVG image of a dashboard, with an icon for each widget. */
export function drawThumbnail({ id, makeContent }: OpenedDashboard): string {
  const { layout, slots, widgets } = makeContent();
  const variation = makeVariation(id);
  const rows = SLOTS_PER_ROW[layout];
  const height = (HEIGHT - GAP) / rows.length - GAP;
  const boxes = rows.flatMap((count, row) => {
    const width = (WIDTH - GAP) / count - GAP;
    return Array.from({ length: count }, (_, column) => ({
      x: GAP + column * (width + GAP),
      y: GAP + row * (height + GAP),
      width,
      height,
    }));
  });
  const icons = boxes.map((box, index) => {
    const widget =
      layout === "dl" ? widgets.filter(isDataWidget)[index] : findWidget(widgets, slots[index]);
    return `${rectangle(box, "#fff", 4)}${widget ? drawWidgetIcon(widget, inset(box), variation) : ""}`;
  });
  const background = rectangle({ x: 0, y: 0, width: WIDTH, height: HEIGHT }, "#e9edf2", 0);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}">${background}${icons.join("")}</svg>`;
}

function findWidget(widgets: readonly WidgetDefinition[], slot: readonly number[] = []) {
  return widgets.find(({ id }) => id === slot[0]);
}

function inset({ x, y, width, height }: Box): Box {
  return { x: x + 10, y: y + 10, width: width - 20, height: height - 20 };
}

function rectangle({ x, y, width, height }: Box, fill: string, radius = 1): string {
  const attributes = `x="${round(x)}" y="${round(y)}" width="${round(width)}" height="${round(height)}"`;
  return `<rect ${attributes} rx="${radius}" fill="${fill}"/>`;
}

function drawWidgetIcon(widget: WidgetDefinition, box: Box, variation: Variation): string {
  if (!isDataWidget(widget)) return drawColumns(widget.id, box, variation);
  if (widget.mode === "grid") return drawGridLines(box);
  const { icon } = DATA_TYPES[widget.type];
  if (icon === "ring") return drawRing(widget.id, box, variation);
  if (icon === "curve") return drawCurve(widget.id, box, variation);
  if (icon === "areas") return drawAreas(box, variation);
  return drawColumns(widget.id, box, variation);
}

/** Returns a height from 0.15 to 0.95. It differs between widgets, and goes up and down like real figures. */
function makeSampleHeight(id: number, index: number): number {
  return 0.55 + 0.4 * Math.sin(id * 2.1 + index * 1.7);
}

function drawColumns(id: number, { x, y, width, height }: Box, variation: Variation): string {
  const count = Math.max(3, Math.round(width / 14));
  const step = width / count;
  return Array.from({ length: count }, (_, index) => {
    const size = height * makeSampleHeight(id + variation.salt, index);
    const column = { x: x + index * step, y: y + height - size, width: step * 0.7, height: size };
    return rectangle(column, index % 2 ? "#c7c7c7" : variation.color);
  }).join("");
}

function drawCurve(id: number, { x, y, width, height }: Box, variation: Variation): string {
  const points = Array.from({ length: 9 }, (_, index) => {
    const top = y + height * (1 - makeSampleHeight(id + variation.salt, index * 0.6));
    return `${round(x + (index * width) / 8)},${round(top)}`;
  }).join(" ");
  const bottom = round(y + height);
  const area = `${points} ${round(x + width)},${bottom} ${round(x)},${bottom}`;
  return (
    `<polygon points="${area}" fill="${variation.color}" opacity=".25"/>` +
    `<polyline points="${points}" fill="none" stroke="${variation.color}" stroke-width="2"/>`
  );
}

function drawRing(id: number, { x, y, width, height }: Box, variation: Variation): string {
  const radius = Math.min(width, height) / 2 - 5;
  const length = 2 * Math.PI * radius;
  const circle = `cx="${round(x + width / 2)}" cy="${round(y + height / 2)}" r="${round(radius)}"`;
  const dash = `stroke-dasharray="${round(length * makeSampleHeight(id + variation.salt, 0))} ${round(length)}"`;
  return (
    `<circle ${circle} fill="none" stroke="#66cc66" stroke-width="10"/>` +
    `<circle ${circle} fill="none" stroke="${variation.color}" stroke-width="10" ${dash}/>`
  );
}

function drawGridLines({ x, y, width, height }: Box): string {
  const count = Math.max(3, Math.round(height / 10));
  return Array.from({ length: count }, (_, index) => {
    const line = { x, y: y + (index * height) / count, width, height: 4 };
    return rectangle(line, index === 0 ? "#2f5e8c" : "#d5dbe3");
  }).join("");
}

function drawAreas({ x, y, width, height }: Box, variation: Variation): string {
  const half = width / 2 - 1;
  return (
    rectangle({ x, y, width: half, height }, variation.color) +
    rectangle({ x: x + half + 2, y, width: half, height: height * 0.6 }, "#66cc66") +
    rectangle(
      { x: x + half + 2, y: y + height * 0.6 + 2, width: half, height: height * 0.4 - 2 },
      "#ffc700",
    )
  );
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
