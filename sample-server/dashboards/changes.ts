import { isDataWidget } from "../widgets/answer.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { switchAnalysisType } from "../widgets/dialogs/analysisTypes.ts";
import { settleMeasures } from "../widgets/dialogs/measureList.ts";
import { applyGridSetup } from "../widgets/grids/gridSetup.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import type { OpenedDashboard } from "./open.ts";
import { continueFrom, readParameters } from "./parameters.ts";

/** Changes that clients send only once. The server stores them with the open dashboard. */
const CHANGES: Readonly<Record<string, (widget: DataWidget, fields: Fields) => DataWidget>> = {
  applyGridSetup: (widget, { gridSetup }) => applyGridSetup(widget, String(gridSetup)),
  switchAnalysisType,
  switchGridType: (widget, { rowsGroupedBy }) => ({
    ...widget,
    grid: { ...widget.grid, isSwapped: rowsGroupedBy === "measure" },
  }),
};

export function changeForGood(
  shown: OpenedDashboard,
  fields: Readonly<Record<string, string>>,
): OpenedDashboard {
  const changes = readActions(fields).flatMap((action) => {
    const name = String(action.subAction);
    const change = Object.hasOwn(CHANGES, name) ? CHANGES[name] : undefined;
    return change ? [(widget: DataWidget) => change(widget, action)] : [];
  });
  if (changes.length === 0) return shown;
  const content = shown.makeContent();
  const saved = content.parameters ?? new Map();
  const parameters = continueFrom(saved, readParameters(fields.widgets));
  const widgets = content.widgets.map((widget) => {
    if (!isDataWidget(widget) || widget.id !== Number(fields.widgetId)) return widget;
    const settled = settleMeasures(widget, parameters.get(widget.id) ?? {});
    return changes.reduce((changed, change) => change(changed), settled);
  });
  return { ...shown, makeContent: () => ({ ...content, widgets }) };
}

function readActions(fields: Readonly<Record<string, string>>): readonly Fields[] {
  if (fields.subAction !== "batchUpdate") return [fields];
  return toList(parse(fields.batchDashboardActionParams)).map(toFields);
}
