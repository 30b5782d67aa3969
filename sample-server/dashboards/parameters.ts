import { type Fields, parse, toFields, toList } from "../widgets/json.ts";

/** By widget, all that was done to it: drills, sort order, dates, expanded rows. */
export type WidgetParameters = ReadonlyMap<number, Fields>;

export function readParameters(widgets: string | undefined): WidgetParameters {
  const parameters = toList(parse(widgets)).map(toFields);
  return new Map(parameters.map((parameter) => [Number(parameter.id), parameter]));
}

/** Goes on from what was saved with a dashboard to what its user has done since. */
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

/** Says what the widget shows, and is no step of its path. */
function setsUp({ dateSetup, measures, widgetProperties }: Fields): boolean {
  return [dateSetup, measures, widgetProperties].some((set) => set !== undefined);
}

function setsFilters({ widgetFilters, action }: Fields): boolean {
  return widgetFilters !== undefined || action === "applyselections";
}
