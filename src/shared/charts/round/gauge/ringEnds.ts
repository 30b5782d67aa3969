import type { ChartInput } from "../../scene.ts";
import type { Box, Shape } from "../../shapes.ts";
import { formatAxisValues } from "../../template.ts";
import { getChartFont } from "../../text.ts";
import { theme } from "../../theme.ts";
import type { Circle } from "../circle.ts";
import { moveBoxIntoChart } from "../fitIntoChart.ts";
import type { GaugeReading } from "./scale.ts";

const GAP_PX = 4;

/** The height of the labels below half a ring, in pixels. */
export const END_LABELS_PX = theme.textSize + GAP_PX;

interface Ring extends Circle {
  readonly inner: number;
  readonly isHalf: boolean;
  /** How far the text of the value extends above the centre of the ring, in pixels. */
  readonly valueHeight: number;
}

/** Returns how far above the centre there is room for two texts beside each other in the ring. */
function getHeightInRing({ inner }: Ring, widest: number): number {
  return Math.sqrt(Math.max(inner ** 2 - (widest + 2 * GAP_PX) ** 2, 0));
}

/** Labels both ends of the scale. The labels are below the ends of a half ring, or inside a full ring. */
export function drawRingEndLabels(input: ChartInput, ring: Ring, { scale }: GaugeReading): Shape[] {
  const font = getChartFont(input, theme.textSize);
  const texts = formatAxisValues([scale.min, scale.max], input.locale ?? "en");
  const widths = texts.map((text) => input.measure(text, font));
  const top = ring.isHalf ? GAP_PX : -getHeightInRing(ring, Math.max(...widths));
  if (!ring.isHalf && top + font.size > -ring.valueHeight) return [];
  const placed = texts.map((text, index) => {
    const width = widths[index] ?? 0;
    const distance = ring.isHalf ? (ring.inner + ring.radius) / 2 : GAP_PX + width / 2;
    const left = ring.x + (index === 0 ? -distance : distance) - width / 2;
    const box: Box = { left, top: ring.y + top, width, height: font.size };
    const movedBox = moveBoxIntoChart(box, input);
    return { text, x: movedBox.left + width / 2, y: movedBox.top + font.size - 1 };
  });
  return [{ kind: "texts", font, color: theme.softTextColor, anchor: "middle", texts: placed }];
}
