import { makeCompany } from "../../../../sample-server/company/company.ts";
import type { DataWidget } from "../../../../sample-server/widgets/definition.ts";
import { describeDataWidget } from "../../../../sample-server/widgets/WidgetAnswer.ts";
import type { WidgetContext } from "../../../../sample-server/widgets/WidgetView.ts";
import { mergeDeep } from "../../../shared/charts/merge.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { roundSamples } from "./roundSamples.ts";
import { tileSamples } from "./tileSamples.ts";

export interface Definition extends Omit<DataWidget, "id"> {
  /** Options that are added to the server's chart, such as labels and bands. */
  readonly extra?: WidgetChart;
}

const labels = { plotOptions: { series: { dataLabels: { enabled: true } } } };

const STORES = ["region", "store"] as const;
const PRODUCTS = ["department", "category", "product"] as const;

/** All types of charts in all variants, with figures of the sample company. */
const definitions: readonly Definition[] = [
  { type: "comparative", title: "Columns", measures: ["sales"], by: STORES, isCompared: true },
  {
    type: "comparative",
    title: "Columns with labels",
    measures: ["sales"],
    by: ["department"],
    properties: { enableChartDataLabels: true },
  },
  {
    type: "comparative",
    title: "Two value axes and markers",
    measures: ["sales", "plan", "planRate"],
    by: STORES,
    drawnAs: { planRate: "marker" },
  },
  {
    type: "comparative",
    title: "Values on both sides of zero",
    measures: ["planGap"],
    by: ["store"],
  },
  {
    type: "comparative",
    title: "Bars",
    measures: ["planGap"],
    by: ["store"],
    properties: { graphOrientation: "horizontal", enableChartDataLabels: true },
  },
  {
    type: "comparative",
    title: "Stacked columns",
    measures: ["sales"],
    by: ["region"],
    crossBy: "department",
  },
  {
    type: "comparative",
    title: "Columns stacked to 100 %",
    measures: ["sales"],
    by: ["region"],
    crossBy: "department",
    properties: { showPercent: true },
  },
  {
    type: "comparative",
    title: "A fixed range",
    measures: ["marginRate"],
    by: ["department"],
    axisLimits: { min: 20, max: 40 },
    properties: { enableChartDataLabels: true },
  },
  { type: "comparative", title: "Many members", measures: ["units"], by: ["product"] },
  {
    type: "comparative",
    title: "Lines over members",
    measures: ["sales", "plan"],
    by: STORES,
    properties: { chartSeriesType: "line" },
  },
  {
    type: "multicomparative",
    title: "Members in groups",
    measures: ["sales"],
    by: ["region", "segment"],
  },
  {
    type: "dimensionexception",
    title: "Exceptions",
    measures: ["planRate"],
    by: STORES,
    target: { atLeast: 95, counted: "store" },
  },
  {
    type: "trend",
    title: "Trend against last year",
    measures: ["sales"],
    dates: "last12Months",
    isCompared: true,
  },
  { type: "trend", title: "Days", measures: ["sales"], unit: "day" },
  { type: "mmtrend", title: "Several measures", measures: ["marginRate", "sales"], unit: "week" },
  {
    type: "mmtrend",
    title: "Lines and columns",
    measures: ["marginRate", "sales"],
    unit: "month",
    drawnAs: { sales: "column" },
  },
  {
    type: "comparativetimeseries",
    title: "Members over time",
    measures: ["sales"],
    by: ["region"],
    dates: "last12Months",
  },
  {
    type: "comparativetimeseries",
    title: "Without zero",
    measures: ["marginRate"],
    by: ["region"],
    dates: "last12Months",
    properties: { dynamicAxisScaling: true, chartSeriesType: "line" },
  },
  {
    type: "sharetrend",
    title: "Stacked areas with labels",
    measures: ["sales"],
    by: PRODUCTS,
    dates: "last12Months",
    properties: { enableChartDataLabels: true },
  },
  {
    type: "sharetrend",
    title: "Shares",
    measures: ["sales"],
    by: PRODUCTS,
    dates: "allYears",
    unit: "quarter",
    properties: { showPercent: true },
  },
  {
    type: "exceptiontimeseries",
    title: "Exceptions over time",
    measures: ["planRate"],
    unit: "month",
    target: { atLeast: 95, counted: "store" },
  },
  { type: "waterfall", title: "Waterfall", measures: ["sales"], by: PRODUCTS },
  {
    type: "waterfall",
    title: "Waterfall with labels",
    measures: ["units"],
    by: ["region"],
    extra: labels,
  },
  {
    type: "comparative",
    title: "Stacked bars with labels",
    measures: ["sales"],
    by: ["region"],
    crossBy: "segment",
    properties: { graphOrientation: "horizontal", showPercent: true },
    extra: labels,
  },
  {
    type: "trend",
    title: "Bands and lines",
    measures: ["marginRate"],
    dates: "last12Months",
    properties: { dynamicAxisScaling: true, chartSeriesType: "line" },
    extra: {
      yAxis: [
        {
          gridLineWidth: 1,
          plotBands: [
            { from: 36, to: 40, color: "#e3f0f1", label: { text: "Target", align: "left" } },
          ],
          plotLines: [
            {
              value: 34,
              color: "#b0302b",
              dashStyle: "Dash",
              label: { text: "Minimum", align: "right" },
            },
          ],
        },
      ],
    },
  },
  {
    type: "comparative",
    title: "Markers",
    measures: ["marginRate"],
    by: ["department"],
    drawnAs: { marginRate: "marker" },
    extra: labels,
  },
  {
    type: "multicomparative",
    title: "Groups beside bars",
    measures: ["sales"],
    by: ["region", "segment"],
    extra: { chart: { inverted: true } },
  },
  ...roundSamples,
  ...tileSamples,
];

function makeWidget({ extra, ...definition }: Definition, id: number, surroundings: WidgetContext) {
  const answer = describeDataWidget({ ...definition, id }, {}, surroundings);
  const { chart } = answer;
  const isChart = typeof chart === "object" && chart !== null;
  return new Widget({ ...answer, ...(isChart && { chart: mergeDeep(chart, extra ?? {}) }) });
}

export function createSampleWidgets(): Widget[] {
  const surroundings = { company: makeCompany(), features: {}, filters: [] };
  return definitions.map((definition, index) => makeWidget(definition, index + 1, surroundings));
}
