import { type ChartTypeOption, DATA_TYPE_NAMES, DATA_TYPES } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import { describeExploreSettings } from "../dialogs/analysisTypes.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";

const EXPLORE = {
  name: "exploreMode",
  display: "Explore",
  visibility: { chart: true, grid: true },
};

/** Returns the menu items for each type of widget, which clients get at the sign-in. */
export function describeWidgetTypes(hasMultiBy: boolean): Record<string, unknown> {
  return Object.fromEntries(
    DATA_TYPE_NAMES.map((type) => [
      type,
      {
        propertyMenu: [
          {
            name: "showChartType",
            options: (DATA_TYPES[type].chartTypes ?? []).map(({ name, display }) => ({
              name,
              display,
              visibility: { chart: true, grid: false },
            })),
          },
          {
            name: "actionMenu",
            options: DATA_TYPES[type].hasNoExploreMode ? [] : [EXPLORE],
          },
        ],
        ...describeExploreSettings(type, hasMultiBy),
      },
    ]),
  );
}

/** Returns the widget with the chart type that the user has selected last, if it exists. */
export function applyChartType(widget: DataWidget, { downLevels }: Fields): DataWidget {
  const { chartTypes } = DATA_TYPES[widget.type];
  if (!chartTypes) return widget;
  const selectedType = toList(downLevels)
    .map((step) => toFields(parseJson(String(toFields(step).widgetProperties))).showChartType)
    .flatMap((name) => chartTypes.find((form) => form.name === name) ?? [])
    .at(-1);
  const { name, properties } = selectedType ?? findInitialChartType(widget, chartTypes);
  const changed = selectedType ? properties : {};
  return { ...widget, properties: { ...widget.properties, ...changed, showChartType: name } };
}

function findInitialChartType(
  { properties = {} }: DataWidget,
  chartTypes: readonly ChartTypeOption[],
): ChartTypeOption {
  const [defaultType = { name: "", display: "", properties: {} }] = chartTypes;
  const ownProperties: Fields = { ...defaultType.properties, ...properties };
  const hasSameProperties = (chartType: ChartTypeOption) =>
    Object.entries(chartType.properties).every(([key, value]) => ownProperties[key] === value);
  return chartTypes.find(hasSameProperties) ?? defaultType;
}
