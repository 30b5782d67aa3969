import type { DataWidget } from "../widgets/definition.ts";
import { switchAnalysisType } from "../widgets/dialogs/analysisTypes.ts";
import { storeMeasureSteps } from "../widgets/dialogs/measureList.ts";
import { applyGridSetup } from "../widgets/grids/gridSetup.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import type { OpenedDashboard } from "./openDashboard.ts";
import { mergeParameters, readParameters } from "./widgetParameters.ts";

/** Changes that clients send only once. The server stores them with the open dashboard. */
const STORED_CHANGES: Readonly<Record<string, (widget: DataWidget, fields: Fields) => DataWidget>> =
  {
    applyGridSetup: (widget, { gridSetup }) => applyGridSetup(widget, String(gridSetup)),
    switchAnalysisType,
    switchGridType: (widget, { rowsGroupedBy }) => ({
      ...widget,
      grid: { ...widget.grid, isSwapped: rowsGroupedBy === "measure" },
    }),
  };

export function applyStoredChanges(
  dashboard: OpenedDashboard,
  fields: Readonly<Record<string, string>>,
): OpenedDashboard {
  const changes = readActions(fields).flatMap((action) => {
    const name = String(action.subAction);
    const change = Object.hasOwn(STORED_CHANGES, name) ? STORED_CHANGES[name] : undefined;
    return change ? [(widget: DataWidget) => change(widget, action)] : [];
  });
  if (changes.length === 0) return dashboard;
  const content = dashboard.makeContent();
  const saved = content.parameters ?? new Map();
  const parameters = mergeParameters(saved, readParameters(fields.widgets));
  const widgets = content.widgets.map((widget) => {
    if (!isDataWidget(widget) || widget.id !== Number(fields.widgetId)) return widget;
    const withMeasures = storeMeasureSteps(widget, parameters.get(widget.id) ?? {});
    return changes.reduce((changed, change) => change(changed), withMeasures);
  });
  return { ...dashboard, makeContent: () => ({ ...content, widgets }) };
}

function readActions(fields: Readonly<Record<string, string>>): readonly Fields[] {
  if (fields.subAction !== "batchUpdate") return [fields];
  return toList(parseJson(fields.batchDashboardActionParams)).map(toFields);
}
