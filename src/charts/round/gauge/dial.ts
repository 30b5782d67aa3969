import { look } from "../../look.ts";
import { hideOverlappingLabels, type Ranked } from "../../overlap.ts";
import type { ChartInput } from "../../scene.ts";
import { type Box, centredBaseline, type Lettering, type Shape, writePixel } from "../../shapes.ts";
import type { Font } from "../../text.ts";
import { type Circle, drawSector, pointAt } from "../circle.ts";
import { fittingFont, fontFor, keepInside } from "../frame.ts";
import { placeHalf, placeWhole } from "./area.ts";
import { type Reading, shareOf, ticksOn } from "./scale.ts";
import { breadthOf, fillOf } from "./status.ts";

const HALF = { from: -80, to: 80 };
const WHOLE = { from: -150, to: 150 };
const SPACING = { top: 10, side: 3, bottom: 25 };
/** The disc reaches a little over the scale. */
const DISC = 1.03;
const BAND_PX = 12;
const TICK_PX = 6;
const PIVOT_PX = 5;
const NEEDLE = { length: 0.93, base: 5, tip: 0.5, color: "#444444" };
/** How far below the centre the value's line lies. */
const LABEL_BELOW = { half: 23, whole: 60 };
const LABEL_SIZES = { least: 11, most: 17 };
/** Smaller dials have a slimmer needle. */
const SLIM_BELOW_PX = 80;
/** Below this radius, the scale's ends are all that can be read. */
const SMALL_PX = 60;

interface Label extends Ranked {
  readonly angle?: number;
  readonly text: Lettering;
}

/** A text around its centre. */
function makeLabel(text: string, x: number, y: number, font: Font, input: ChartInput): Label {
  const [width, height] = [input.measure(text, font), font.size];
  const box = keepInside({ left: x - width / 2, top: y - height / 2, width, height }, input);
  const baseline = centredBaseline(box.top + height / 2, font);
  return { box, text: { text, x: box.left + width / 2, y: baseline } };
}

function drawNeedle(centre: Circle, angle: number): Shape[] {
  const slimness = Math.min(centre.radius / SLIM_BELOW_PX, 1);
  const at = (radius: number, turn: number) => {
    const { x, y } = pointAt(centre, radius, angle + turn);
    return `${writePixel(x)} ${writePixel(y)}`;
  };
  const { length, base, tip, color } = NEEDLE;
  const end = pointAt(centre, centre.radius * length, angle);
  const beside = (turn: number) => {
    const { x, y } = pointAt(end, tip, angle + turn);
    return `${writePixel(x)} ${writePixel(y)}`;
  };
  const [left, right] = [-90, 90].map((turn) => at(base * slimness, turn));
  const d = `M${left}L${beside(-90)}L${beside(90)}L${right}z`;
  const pivot = drawSector(centre, { inner: 0, outer: PIVOT_PX * slimness, from: 0, to: 360 });
  return [{ kind: "path", d: d + pivot, fill: color }];
}

/** A scale around a needle. */
export function drawDial(input: ChartInput, area: Box, reading: Reading, isHalf: boolean): Shape[] {
  const { from, to } = isHalf ? HALF : WHOLE;
  const centre = isHalf ? placeHalf(area, SPACING, DISC) : placeWhole(area, SPACING.top);
  const { radius } = centre;
  const angleAt = (value: number) => from + shareOf(value, reading.scale) * (to - from);
  const disc = isHalf ? { from: -90, to: 90 } : { from: 0, to: 360 };
  const band = Math.min(BAND_PX, radius / 6);

  const bands = reading.bands.map(({ from: start, to: end, color = look.axisLine }): Shape => {
    const inner = radius - band * breadthOf(color);
    const sector = { inner, outer: radius, from: angleAt(start), to: angleAt(end) };
    return { kind: "path", d: drawSector(centre, sector), fill: fillOf(color) };
  });

  const length = (radius * (to - from) * Math.PI) / 180;
  const ticks = ticksOn(reading.scale, radius < SMALL_PX ? 0 : length, input.locale ?? "en");
  const font = fontFor(input, look.textSize);
  const names = ticks.map(({ value, text }, index): Label => {
    const angle = angleAt(value);
    const radians = (angle * Math.PI) / 180;
    const reach =
      (Math.abs(Math.sin(radians)) * input.measure(text, font)) / 2 +
      (Math.abs(Math.cos(radians)) * font.size) / 2;
    const { x, y } = pointAt(centre, radius - band - TICK_PX - 3 - reach, angle);
    const isEnd = index === 0 || index === ticks.length - 1;
    return { ...makeLabel(text, x, y, font, input), angle, rank: isEnd ? 1 : 0 };
  });

  const room = isHalf ? area.width : radius;
  const valueFont = fittingFont(input, reading.text, room, LABEL_SIZES);
  const below = isHalf ? LABEL_BELOW.half : Math.min(LABEL_BELOW.whole, radius * 0.42);
  const middle = centre.y + below - valueFont.size * 0.36;
  const value = makeLabel(reading.text, centre.x, middle, valueFont, input);
  const shown = hideOverlappingLabels([{ ...value, rank: 2 }, ...names]).filter(
    (label) => label.text !== value.text,
  );
  const marks = shown.map(({ angle = 0 }) => {
    const ends = [radius - band, radius - band - TICK_PX].map((distance) => {
      const { x, y } = pointAt(centre, distance, angle);
      return `${writePixel(x)} ${writePixel(y)}`;
    });
    return `M${ends.join("L")}`;
  });

  return [
    {
      kind: "path",
      d: drawSector(centre, { inner: 0, outer: radius * DISC, ...disc }),
      fill: {
        linearGradient: { x1: 0, y1: 0, x2: 0, y2: 1 },
        stops: [
          [0, "#ffffff"],
          [1, "#efebfa"],
        ],
      },
      stroke: look.axisLine,
      strokeWidth: 1,
    },
    ...bands,
    { kind: "path", d: marks.join(""), stroke: look.softInk, strokeWidth: 1 },
    ...(reading.value === undefined ? [] : drawNeedle(centre, angleAt(reading.value))),
    // Over the needle, which never hides a figure.
    {
      kind: "texts",
      font,
      color: look.ink,
      anchor: "middle",
      halo: look.halo,
      texts: shown.map(({ text }) => text),
    },
    { kind: "texts", font: valueFont, color: look.ink, anchor: "middle", texts: [value.text] },
  ];
}
