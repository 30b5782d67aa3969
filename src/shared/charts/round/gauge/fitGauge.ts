import type { Position } from "../../gestures.ts";
import type { ChartOptions } from "../../options.ts";
import type { Box } from "../../shapes.ts";
import type { Circle } from "../circle.ts";

export type GaugeForm = "vertical" | "horizontal" | "semicircle" | "circle";

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The ratio of width to height for each form of gauge. */
const ratios: { readonly [form: string]: number } = {
  vertical: 0.5,
  horizontal: 4,
  semicircle: 2,
  circle: 1,
};

/**
 * Corrects the size of gauges that show their value as a text, in pixels. `wide` is added to the height
 * before the width is calculated from it. `high` is added to a height that was calculated from the width.
 */
const labelRoom: { readonly [form: string]: readonly [wide: number, high: number] } = {
  semicircle: [-23, 10],
  vertical: [42, -10],
};

export function getGaugeForm({ chart = {}, series }: ChartOptions): GaugeForm {
  if (series?.[0]?.type === "lineargauge") return chart.inverted ? "horizontal" : "vertical";
  return chart.secondaryShape === "semi-circle" ? "semicircle" : "circle";
}

/**
 * Returns the largest size that has the aspect ratio of this form. For an unknown form, returns the full
 * size.
 */
export function fitGauge(
  { width, height }: Size,
  form: string,
  hasLabelRoom: boolean,
  aspectRatios = ratios,
): Size {
  const ratio = aspectRatios[form];
  if (!ratio) return { width, height };
  const [wide, high] = (hasLabelRoom && labelRoom[form]) || [0, 0];
  return width >= ratio * height
    ? { width: Math.min(ratio * (height + wide), width), height }
    : { width, height: Math.min(width / ratio + high, height) };
}

/**
 * Returns the centre and radius that half a dial usually has. In a low chart, its top would be cut off, which
 * `fitSemicircle` prevents.
 */
export function getUsualSemicircle({ width, height }: Size, spacingBottom: number): Circle {
  return {
    x: width / 2,
    y: width / 4 + (height - spacingBottom) / 2,
    radius: (0.9 * width) / 2,
  };
}

interface Spacing {
  readonly top: number;
  readonly side: number;
  readonly bottom: number;
}

/** Returns the largest half dial that fits into an area, without cutting off its top. */
export function fitSemicircle(area: Box, { top, side, bottom }: Spacing, discRatio = 1): Circle {
  const box = { width: area.width - side * 2, height: area.height - top - bottom };
  const { x, y, radius } = getUsualSemicircle(box, bottom);
  const center: Position = {
    x: area.left + side + x,
    y: Math.min(area.top + top + y, area.top + area.height - bottom),
  };
  const highest = (center.y - area.top - 1) / discRatio;
  return { ...center, radius: Math.max(Math.min(radius, highest), 0) };
}

export function fitCircle(area: Box, margin: number): Circle {
  return {
    x: area.left + area.width / 2,
    y: area.top + area.height / 2,
    radius: Math.max(Math.min(area.width, area.height) / 2 - margin, 0),
  };
}
