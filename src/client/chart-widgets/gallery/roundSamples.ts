import type { Definition } from "./samples.ts";

const PRODUCTS = ["department", "category", "product"] as const;

const GAUGE = { type: "gauge", measures: ["marginRate"], scale: [20, 33, 37, 50] } as const;

/** Pies, funnels and gauges. */
export const roundSamples: readonly Definition[] = [
  { type: "mix", title: "Pie", measures: ["sales"], by: PRODUCTS },
  {
    type: "mix",
    title: "Pie with names and values",
    measures: ["sales"],
    by: ["category"],
    properties: { enableChartDataLabels: true, enableChartNameLabels: true },
  },
  {
    type: "mix",
    title: "Doughnut with values",
    measures: ["margin"],
    by: ["region"],
    properties: { chartSeriesType: "doughnut", enableChartDataLabels: true },
  },
  {
    type: "mix",
    title: "Funnel",
    measures: ["sales"],
    by: ["segment"],
    properties: {
      chartSeriesType: "funnel",
      enableChartDataLabels: true,
      enableChartNameLabels: true,
    },
  },
  { ...GAUGE, title: "Dial", properties: { graphOrientation: "semicircle" } },
  { ...GAUGE, title: "Full dial", properties: { graphOrientation: "circle" } },
  { ...GAUGE, title: "Half a ring", properties: { graphOrientation: "semicircle", isSolid: true } },
  {
    ...GAUGE,
    title: "Ring around zero",
    measures: ["planGap"],
    scale: [-4e6, -1e6, 0, 4e6],
    properties: { graphOrientation: "circle", isSolid: true },
  },
  {
    ...GAUGE,
    title: "Lying scale",
    properties: { chartSeriesType: "linear", graphOrientation: "horizontal" },
  },
  {
    ...GAUGE,
    title: "Upright scale",
    properties: { chartSeriesType: "linear", graphOrientation: "vertical" },
  },
  {
    type: "gauge",
    title: "Number",
    measures: ["sales"],
    properties: { chartSeriesType: "numeric" },
  },
];
