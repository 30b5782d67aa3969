import { type Fields, parse, toFields, toList } from "../widgets/json.ts";

/** The state of each widget, by its id: drills, sort order, dates, expanded rows. */
export type WidgetParameters = ReadonlyMap<number, Fields>;

export function readParameters(widgets: string | undefined): WidgetParameters {
  const parameters = toList(parse(widgets)).map(toFields);
  return new Map(parameters.map((parameter) => [Number(parameter.id), parameter]));
}

/** Combines the state that was saved with the dashboard and what the user has done since. */
export function continueFrom(saved: WidgetParameters, given: WidgetParameters): WidgetParameters {
  const ids = new Set([...saved.keys(), ...given.keys()]);
  return new Map([...ids].map((id) => [id, join(saved.get(id) ?? {}, given.get(id) ?? {})]));
}

function join(saved: Fields, given: Fields): Fields {
  const kept = toList(saved.downLevels)
    .filter((step) => given.clearSavedDownlevels !== true || setsUp(toFields(step)))
    .filter((step) => given.clearSavedFilterSelections !== true || !setsFilters(toFields(step)));
  return { ...saved, ...given, downLevels: [...kept, ...toList(given.downLevels)] };
}

/**
 * Whether a step sets dates, measures or properties of the widget. Such steps are not part of its breadcrumb.
 */
function setsUp({ dateSetup, measures, widgetProperties }: Fields): boolean {
  return [dateSetup, measures, widgetProperties].some((set) => set !== undefined);
}

function setsFilters({ widgetFilters, action }: Fields): boolean {
  return widgetFilters !== undefined || action === "applyselections";
}
