import { drawArea } from "./marks/area.ts";
import { getBlockBoxes, readBlockPoints } from "./marks/blocks.ts";
import { drawColumns } from "./marks/column.ts";
import { drawLine } from "./marks/line.ts";
import { drawMarkers, getMarkerRadius } from "./marks/marker.ts";
import { drawPoints, getPointRadius } from "./marks/points.ts";
import { drawWaterfall } from "./marks/waterfall.ts";
import type { PlotType } from "./series.ts";

/** All types of series with two axes. */
export const plotTypes: { readonly [type: string]: PlotType } = {
  line: {
    names: ["line"],
    draw: (placed) => [...drawLine(placed), ...drawMarkers(placed)],
    layer: 2,
    radiusOf: getMarkerRadius,
    hasColumns: false,
    startsAtZero: "never",
    stacking: "shares",
    comparesMeasures: false,
    labelPlacement: "at ends",
  },
  area: {
    names: ["area"],
    draw: (placed) => [...drawArea(placed), ...drawMarkers(placed)],
    layer: 0,
    radiusOf: getMarkerRadius,
    hasColumns: false,
    startsAtZero: "usually",
    stacking: "piled",
    comparesMeasures: false,
    labelPlacement: "at ends",
  },
  column: {
    names: ["column", "bar", "coloredColumn"],
    draw: drawColumns,
    layer: 1,
    radiusOf: getMarkerRadius,
    hasColumns: true,
    startsAtZero: "always",
    stacking: "piled",
    comparesMeasures: false,
    labelPlacement: "at ends",
  },
  waterfall: {
    names: ["waterfall"],
    draw: drawWaterfall,
    layer: 1,
    radiusOf: getMarkerRadius,
    hasColumns: true,
    startsAtZero: "usually",
    stacking: "steps",
    comparesMeasures: false,
    labelPlacement: "at ends",
  },
  points: {
    names: ["scatter"],
    draw: drawPoints,
    layer: 2,
    radiusOf: getPointRadius,
    hasColumns: false,
    startsAtZero: "never",
    stacking: "none",
    comparesMeasures: true,
    labelPlacement: "beside",
  },
  blocks: {
    names: ["orvaneBlock"],
    draw: drawColumns,
    layer: 1,
    radiusOf: getMarkerRadius,
    hasColumns: false,
    startsAtZero: "never",
    stacking: "none",
    comparesMeasures: true,
    labelPlacement: "at ends, all or none",
    readPoints: readBlockPoints,
    getBoxes: getBlockBoxes,
  },
};
