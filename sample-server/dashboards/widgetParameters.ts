import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";

/** The state of each widget, by its id: drills, sort order, dates, expanded rows. */
export type WidgetParameters = ReadonlyMap<number, Fields>;

export function readParameters(widgets: string | undefined): WidgetParameters {
  const parameters = toList(parseJson(widgets)).map(toFields);
  return new Map(parameters.map((parameter) => [Number(parameter.id), parameter]));
}

/** Combines the state that was saved with the dashboard and what the user has done since. */
export function mergeParameters(saved: WidgetParameters, sent: WidgetParameters): WidgetParameters {
  const ids = new Set([...saved.keys(), ...sent.keys()]);
  return new Map(
    [...ids].map((id) => [id, mergeWidgetParameters(saved.get(id) ?? {}, sent.get(id) ?? {})]),
  );
}

function mergeWidgetParameters(saved: Fields, sent: Fields): Fields {
  const savedSteps = toList(saved.downLevels)
    .filter((step) => sent.clearSavedDownlevels !== true || isSetupStep(toFields(step)))
    .filter((step) => sent.clearSavedFilterSelections !== true || !isFilterStep(toFields(step)));
  return { ...saved, ...sent, downLevels: [...savedSteps, ...toList(sent.downLevels)] };
}

/**
 * Whether a step sets dates, measures or properties of the widget. Such steps are not part of its breadcrumb.
 */
function isSetupStep({ dateSetup, measures, widgetProperties }: Fields): boolean {
  return [dateSetup, measures, widgetProperties].some((set) => set !== undefined);
}

function isFilterStep({ widgetFilters, action }: Fields): boolean {
  return widgetFilters !== undefined || action === "applyselections";
}
