import { drawArea } from "./marks/area.ts";
import { readBlocks } from "./marks/blocks.ts";
import { drawColumns } from "./marks/column.ts";
import { drawLine } from "./marks/line.ts";
import { drawMarkers, markerRadius } from "./marks/marker.ts";
import { drawPoints, pointRadius } from "./marks/points.ts";
import { drawWaterfall } from "./marks/waterfall.ts";
import type { PlotType } from "./series.ts";

/** All types of series with two axes. */
export const plotTypes: { readonly [type: string]: PlotType } = {
  line: {
    names: ["line"],
    draw: (placed) => [...drawLine(placed), ...drawMarkers(placed)],
    level: 2,
    radiusOf: markerRadius,
    hasColumns: false,
    standsOnZero: "never",
    stacking: "shares",
    comparesMeasures: false,
    labels: "at ends",
  },
  area: {
    names: ["area"],
    draw: (placed) => [...drawArea(placed), ...drawMarkers(placed)],
    level: 0,
    radiusOf: markerRadius,
    hasColumns: false,
    standsOnZero: "usually",
    stacking: "piled",
    comparesMeasures: false,
    labels: "at ends",
  },
  column: {
    names: ["column", "bar", "coloredColumn"],
    draw: drawColumns,
    level: 1,
    radiusOf: markerRadius,
    hasColumns: true,
    standsOnZero: "always",
    stacking: "piled",
    comparesMeasures: false,
    labels: "at ends",
  },
  waterfall: {
    names: ["waterfall"],
    draw: drawWaterfall,
    level: 1,
    radiusOf: markerRadius,
    hasColumns: true,
    standsOnZero: "usually",
    stacking: "steps",
    comparesMeasures: false,
    labels: "at ends",
  },
  points: {
    names: ["scatter"],
    draw: drawPoints,
    level: 2,
    radiusOf: pointRadius,
    hasColumns: false,
    standsOnZero: "never",
    stacking: "none",
    comparesMeasures: true,
    labels: "beside",
  },
  blocks: {
    names: ["orvaneBlock"],
    draw: drawColumns,
    level: 1,
    radiusOf: markerRadius,
    hasColumns: false,
    standsOnZero: "never",
    stacking: "none",
    comparesMeasures: true,
    labels: "at ends, all or none",
    read: readBlocks,
  },
};
