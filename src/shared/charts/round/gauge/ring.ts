import type { ChartInput } from "../../scene.ts";
import { type Box, centredBaseline, type Shape } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import { sectorPath } from "../circle.ts";
import { fittingFont } from "../frame.ts";
import { fitCircle, fitSemicircle } from "./area.ts";
import { drawRingEnds, ENDS_PX } from "./ringEnds.ts";
import { type GaugeReading, positionOnScale } from "./scale.ts";

const HALF = { from: -90, to: 90 };
/** A full ring is filled counterclockwise. */
const WHOLE = { from: 360, to: 0 };
const MARGIN_PX = 5;
const INNER_SHARE = 0.85;
const TRACK = "#e6e6e6";
const LABEL_SIZES = { least: 11, most: 34 };
/** The size of the gaps between the ranges of the scale, in degrees. */
const NOTCH = 1.2;

/**
 * Draws a ring that is filled from the option `threshold` to the value. Without this option, it is filled
 * from 0. If it is null, the ring is filled from the start of the scale.
 */
export function drawRing(
  input: ChartInput,
  area: Box,
  reading: GaugeReading,
  isHalf: boolean,
): Shape[] {
  const { from, to } = isHalf ? HALF : WHOLE;
  const centre = isHalf
    ? fitSemicircle(area, { top: 0, side: 0, bottom: ENDS_PX })
    : fitCircle(area, MARGIN_PX);
  const [series] = input.options.series ?? [];
  const innerShare = Number.parseFloat(series?.innerRadius ?? "") / 100 || INNER_SHARE;
  const [inner, outer] = [centre.radius * innerShare, centre.radius];
  const { scale, value, boundaries, text, color = theme.ink } = reading;
  const angleAt = (at: number) => from + positionOnScale(at, scale) * (to - from);
  const start = angleAt(series?.threshold === null ? scale.min : (series?.threshold ?? 0));
  const end = value === undefined ? start : angleAt(value);

  const notches = boundaries.map((boundary) => {
    const angle = angleAt(boundary);
    return sectorPath(centre, {
      inner: inner - 1,
      outer: outer + 1,
      from: angle - NOTCH / 2,
      to: angle + NOTCH / 2,
    });
  });
  const font = fittingFont(input, text, inner * 1.5, LABEL_SIZES);
  const y = isHalf ? centre.y - 7 : centredBaseline(centre.y, font);
  const taken = text ? font.size / 2 : 0;
  return [
    { kind: "path", d: sectorPath(centre, { inner, outer, from, to }), fill: TRACK },
    ...(start === end
      ? []
      : [
          {
            kind: "path",
            d: sectorPath(centre, { inner, outer, from: start, to: end, isRounded: true }),
            fill: color,
          } as const,
        ]),
    { kind: "path", d: notches.join(""), fill: "#ffffff" },
    ...drawRingEnds(input, { ...centre, inner, isHalf, taken }, reading),
    {
      kind: "texts",
      font,
      color: theme.ink,
      anchor: "middle",
      texts: [{ text, x: centre.x, y }],
    },
  ];
}
