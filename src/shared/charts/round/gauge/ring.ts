import type { ChartInput } from "../../scene.ts";
import { type Box, baselineForCenter, type Shape } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import { getSectorPath } from "../circle.ts";
import { getFittingFont } from "../fitIntoChart.ts";
import { fitCircle, fitSemicircle } from "./fitGauge.ts";
import { drawRingEndLabels, END_LABELS_PX } from "./ringEnds.ts";
import { type GaugeReading, positionOnScale } from "./scale.ts";

const HALF_RING = { from: -90, to: 90 };
/** A full ring is filled counterclockwise. */
const FULL_RING = { from: 360, to: 0 };
const MARGIN_PX = 5;
const INNER_SHARE = 0.85;
const TRACK = "#e6e6e6";
const LABEL_SIZES = { least: 11, most: 34 };
/** The size of the gaps between the ranges of the scale, in degrees. */
const GAP_DEGREES = 1.2;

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
  const { from, to } = isHalf ? HALF_RING : FULL_RING;
  const center = isHalf
    ? fitSemicircle(area, { top: 0, side: 0, bottom: END_LABELS_PX })
    : fitCircle(area, MARGIN_PX);
  const [series] = input.options.series ?? [];
  const innerShare = Number.parseFloat(series?.innerRadius ?? "") / 100 || INNER_SHARE;
  const [inner, outer] = [center.radius * innerShare, center.radius];
  const { scale, value, boundaries, text, color = theme.textColor } = reading;
  const angleAt = (at: number) => from + positionOnScale(at, scale) * (to - from);
  const start = angleAt(series?.threshold === null ? scale.min : (series?.threshold ?? 0));
  const end = value === undefined ? start : angleAt(value);

  const notches = boundaries.map((boundary) => {
    const angle = angleAt(boundary);
    return getSectorPath(center, {
      inner: inner - 1,
      outer: outer + 1,
      from: angle - GAP_DEGREES / 2,
      to: angle + GAP_DEGREES / 2,
    });
  });
  const font = getFittingFont(input, text, inner * 1.5, LABEL_SIZES);
  const y = isHalf ? center.y - 7 : baselineForCenter(center.y, font);
  const valueHeight = text ? font.size / 2 : 0;
  return [
    { kind: "path", d: getSectorPath(center, { inner, outer, from, to }), fill: TRACK },
    ...(start === end
      ? []
      : [
          {
            kind: "path",
            d: getSectorPath(center, { inner, outer, from: start, to: end, isRounded: true }),
            fill: color,
          } as const,
        ]),
    { kind: "path", d: notches.join(""), fill: "#ffffff" },
    ...drawRingEndLabels(input, { ...center, inner, isHalf, valueHeight }, reading),
    {
      kind: "texts",
      font,
      color: theme.textColor,
      anchor: "middle",
      texts: [{ text, x: center.x, y }],
    },
  ];
}
