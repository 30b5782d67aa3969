import { type ChartForm, DATA_TYPE_NAMES, DATA_TYPES } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import { describeToolkit } from "../dialogs/analysisTypes.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";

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
            options: (DATA_TYPES[type].forms ?? []).map(({ name, display }) => ({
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
        ...describeToolkit(type, hasMultiBy),
      },
    ]),
  );
}

/** Returns the widget with the chart type that the user has selected last, if it exists. */
export function applyChartType(widget: DataWidget, { downLevels }: Fields): DataWidget {
  const { forms } = DATA_TYPES[widget.type];
  if (!forms) return widget;
  const chosen = toList(downLevels)
    .map((step) => toFields(parse(String(toFields(step).widgetProperties))).showChartType)
    .flatMap((name) => forms.find((form) => form.name === name) ?? [])
    .at(-1);
  const { name, properties } = chosen ?? findOwnForm(widget, forms);
  const changed = chosen ? properties : {};
  return { ...widget, properties: { ...widget.properties, ...changed, showChartType: name } };
}

function findOwnForm({ properties = {} }: DataWidget, forms: readonly ChartForm[]): ChartForm {
  const [usual = { name: "", display: "", properties: {} }] = forms;
  const own: Fields = { ...usual.properties, ...properties };
  const isOwn = (form: ChartForm) =>
    Object.entries(form.properties).every(([key, value]) => own[key] === value);
  return forms.find(isOwn) ?? usual;
}
