import type { ChartInput, Scene } from "../../scene.ts";
import type { Shape } from "../../shapes.ts";
import { drawBar } from "./bar.ts";
import { drawDial } from "./dial.ts";
import { fitGauge, getGaugeForm } from "./fitGauge.ts";
import { drawRing } from "./ring.ts";
import { type GaugeReading, readGauge } from "./scale.ts";

/** The values of the option `type` for gauges with a needle, a ring and a bar. */
export const gaugeTypes: readonly string[] = ["gauge", "solidgauge", "lineargauge"];

function drawGauge(input: ChartInput, reading: GaugeReading): Shape[] {
  const { options, width, height } = input;
  const form = getGaugeForm(options);
  const isSolid = options.series?.[0]?.type === "solidgauge";
  const hasLabelRoom = !isSolid && reading.text !== "";
  const size = fitGauge(input, form, hasLabelRoom, options.aspectRatioMap);
  const area = { ...size, left: (width - size.width) / 2, top: (height - size.height) / 2 };
  // A horizontal bar always has the full width of the chart. It has no fixed ratio, because its thickness
  // hardly changes.
  if (form === "horizontal") return drawBar(input, { ...area, left: 0, width }, reading, true);
  if (form === "vertical") return drawBar(input, area, reading, false);
  return (isSolid ? drawRing : drawDial)(input, area, reading, form === "semicircle");
}

/** A tap anywhere in the chart selects the value. */
export function composeGauge(input: ChartInput): Scene {
  const reading = readGauge(input);
  if (reading.value === undefined && !reading.text)
    return { shapes: [], findTarget: () => undefined };
  return {
    shapes: drawGauge(input, reading),
    findTarget: (at) => ({ kind: "point", series: 0, index: 0, ...at }),
  };
}
