import type { DataWidget } from "../definition.ts";
import { describeToolkit } from "../dialogs/analysisTypes.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";

interface ChartType {
  readonly name: string;
  readonly display: string;
  /** How such a chart differs from the others of its widget. */
  readonly properties: Fields;
}

function chartType(name: string, display: string, properties: Fields): ChartType {
  return { name, display, properties };
}

const MEMBER_CHARTS = [
  chartType("column", "Columns", { chartSeriesType: "column", graphOrientation: "vertical" }),
  chartType("bar", "Bars", { chartSeriesType: "column", graphOrientation: "horizontal" }),
  chartType("line", "Lines", { chartSeriesType: "line", graphOrientation: "vertical" }),
];

/** The forms that a user can give to the chart of a widget. The first is the usual one. */
const CHART_TYPES: Readonly<Partial<Record<DataWidget["type"], readonly ChartType[]>>> = {
  comparative: MEMBER_CHARTS,
  multicomparative: MEMBER_CHARTS,
  trend: [
    chartType("area", "Area", { chartSeriesType: "area" }),
    chartType("line", "Line", { chartSeriesType: "line" }),
    chartType("column", "Columns", { chartSeriesType: "column" }),
  ],
  sharetrend: [
    chartType("stacked", "Amounts", { showPercent: false }),
    chartType("percent", "Shares in percent", { showPercent: true }),
  ],
  mix: [
    chartType("pie", "Pie", { chartSeriesType: "pie" }),
    chartType("doughnut", "Doughnut", { chartSeriesType: "doughnut" }),
    chartType("funnel", "Funnel", { chartSeriesType: "funnel" }),
  ],
  scattergram: [
    chartType("scatter", "Points", { chartSeriesType: "scatter" }),
    chartType("block", "Blocks", { chartSeriesType: "block" }),
  ],
  crosstab: [
    chartType("treemap", "Tree Map", { chartSeriesType: "treemap" }),
    chartType("stripes", "Stripes", { chartSeriesType: "stripes" }),
    chartType("column", "Stacked Columns", { chartSeriesType: "column" }),
  ],
};

const EXPLORABLE: Readonly<Record<DataWidget["type"], boolean>> = {
  comparative: true,
  multicomparative: true,
  comparativetimeseries: true,
  dimensionexception: true,
  exceptiontimeseries: true,
  mix: true,
  mmtrend: true,
  scattergram: true,
  sharetrend: true,
  trend: true,
  waterfall: true,
  crosstab: true,
  gauge: false,
  geoWidget: false,
};

/** What a client may offer for each type of widget, as it learns at the sign-in. */
export function describeWidgetTypes(hasMultiBy: boolean): Record<string, unknown> {
  const types = Object.keys(EXPLORABLE).filter(isDataType);
  return Object.fromEntries(
    types.map((type) => [
      type,
      {
        propertyMenu: [
          {
            name: "showChartType",
            options: (CHART_TYPES[type] ?? []).map(({ name, display }) => ({
              name,
              display,
              visibility: { chart: true, grid: false },
            })),
          },
          {
            name: "actionMenu",
            options: EXPLORABLE[type]
              ? [
                  {
                    name: "exploreMode",
                    display: "Explore",
                    visibility: { chart: true, grid: true },
                  },
                ]
              : [],
          },
        ],
        ...describeToolkit(type, hasMultiBy),
      },
    ]),
  );
}

function isDataType(type: string): type is DataWidget["type"] {
  return Object.hasOwn(EXPLORABLE, type);
}

/** The widget in the form that its user has chosen last, if there is such a form. */
export function applyChartType(widget: DataWidget, { downLevels }: Fields): DataWidget {
  const types = CHART_TYPES[widget.type];
  if (!types) return widget;
  const chosen = toList(downLevels)
    .map((step) => toFields(parse(String(toFields(step).widgetProperties))).showChartType)
    .flatMap((name) => types.find((type) => type.name === name) ?? [])
    .at(-1);
  const { name, properties } = chosen ?? findOwnType(widget, types);
  const changed = chosen ? properties : {};
  return { ...widget, properties: { ...widget.properties, ...changed, showChartType: name } };
}

function findOwnType({ properties = {} }: DataWidget, types: readonly ChartType[]): ChartType {
  const [usual = chartType("", "", {})] = types;
  const own: Fields = { ...usual.properties, ...properties };
  const isOwn = (type: ChartType) =>
    Object.entries(type.properties).every(([key, value]) => own[key] === value);
  return types.find(isOwn) ?? usual;
}
