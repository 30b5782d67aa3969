import { toObjects } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { type Chosen, Filter, isWhole, type WholeFilter } from "../widgets/Filter.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { type DownLevel, WidgetParameters } from "../widgets/WidgetParameters.ts";
import { type AskServer, askForChosen, type FilterPlace, isAskedAlike } from "./askForMembers.ts";
import { listKeyed, readListed, readSelections, selectionFields } from "./selections.ts";

/** A list that a server has cut is longer than a few members. */
const FEWEST_LISTED = 5;

type Found =
  | { readonly ok: true; readonly filters: readonly WholeFilter[] }
  | { readonly ok: false; readonly message: string };

/**
 * The same filters with all members that are chosen in them, for who tells or keeps them elsewhere.
 * Undefined without an answer, of which the user has been told.
 */
export async function findWhole(
  app: App,
  dashboard: Dashboard,
  filters: readonly Filter[],
  widget?: Widget,
): Promise<readonly WholeFilter[] | undefined> {
  if (filters.every(isWhole)) return filters;
  const work = () => ask(app, dashboard, filters, widget);
  const found = await app.mask.during(work, app.texts.LOADING);
  if (found?.ok) return found.filters;
  if (found?.message) void app.messages.alert("", found.message);
  return undefined;
}

/**
 * Asks for the others of a long choice in time: once the handle is forgotten, nobody knows them. Each
 * question tells all choices, so many at once would hold up what the user does.
 */
export async function learnLongChoices(app: App, dashboard: Dashboard): Promise<void> {
  const isLong = (filter: Filter) => !isWhole(filter) && filter.chosen.length >= FEWEST_LISTED;
  const long = dashboard.filters.filter(isLong);
  if (long.length === 0) return;
  for (const filter of long) {
    // Whoever has listed the filters anew goes on with those.
    if (dashboard.closed.aborted || !dashboard.filters.includes(filter)) return;
    await ask(app, dashboard, [filter]);
  }
  dashboard.remember();
}

async function ask(
  { dashboards }: App,
  dashboard: Dashboard,
  filters: readonly Filter[],
  widget?: Widget,
): Promise<Found> {
  const place = findPlace(dashboard, widget);
  const askAbout = (filter: Filter): AskServer => {
    const about = { resource: "dashboard", ...fieldsOfOthers(dashboard, filter, widget) };
    return (fields, signal) => dashboards.ask({ ...about, ...fields }, { mask: false, signal });
  };
  const answers = await Promise.all(
    filters
      .filter((filter) => !isWhole(filter))
      .map(async (filter) => {
        const answer = await askForChosen(askAbout(filter), filter, place, dashboard.closed);
        if (answer.ok) filter.complete(answer.data ?? filter.chosen);
        return answer;
      }),
  );
  const failed = answers.find(({ ok }) => !ok);
  return failed && !failed.ok ? failed : { ok: true, filters: filters.filter(isWhole) };
}

export function findPlace(dashboard: Dashboard, widget: Widget | undefined): FilterPlace {
  const { description, layout } = dashboard;
  const isExplored = description.currentMode === "explore";
  return {
    own: widget?.id,
    explored: isExplored ? layout.visibleWidgets[0]?.id : undefined,
    filters: widget ? filtersOf(dashboard, dashboard.presentOf(widget)) : [],
  };
}

/**
 * What a question about the members of a filter says of the others. Those that it can't tell from this one
 * let all pass meanwhile, so that the answer names the members of this one alone.
 */
export function fieldsOfOthers(
  dashboard: Dashboard,
  filter: Filter | undefined,
  widget?: Widget,
  filters = dashboard.filters,
): RequestFields {
  const isAlike = (other: Filter) => filter !== undefined && isAskedAlike(filter, other);
  if (!widget) {
    const apart = filters.map((each) => (isAlike(each) ? each.cleared() : each));
    return selectionFields(apart, dashboard.features);
  }
  const { filters: items = [], id } = dashboard.presentOf(widget);
  const alike = items.filter((item) => isAlike(new Filter(item)));
  if (alike.length === 0) return {};
  const steps = new WidgetParameters(dashboard.parameters.toList());
  for (const filterItem of alike) {
    steps.applyDownlevel(id, { action: "removefilteritem", filterItem });
  }
  return { widgets: encodeURIComponent(JSON.stringify(steps.toList())) };
}

/** The filters of a widget. Of a long choice, the step that has set it knows more than the answer to it. */
export function filtersOf(
  { features, parameters }: Pick<WidgetHost, "features" | "parameters">,
  { id, filters: items = [] }: Widget,
): readonly Filter[] {
  const filters = items.map((item) => new Filter(item));
  const told = readSteps(parameters.getWidgetParameter(id, "downLevels") ?? [], features);
  for (const [key, filter] of listKeyed(filters, features)) {
    const chosen = told.get(key);
    // The answer may not know the step yet. Not all servers count.
    const { memberCount = chosen?.members.length } = filter;
    if (chosen && chosen.members.length === memberCount) keep(filter, chosen);
  }
  return filters;
}

/** What the steps of a widget say of its filters, as far as its path has not changed that since. */
function readSteps(steps: readonly DownLevel[], features: Features) {
  const position = steps.findLastIndex(({ widgetFilters }) => widgetFilters !== undefined);
  const told = new Map(Object.entries(readListed(steps[position]?.widgetFilters)));
  const later = steps.slice(position + 1).map(({ filterItem }) => filterItem);
  const changed = toObjects(later).map((item) => new Filter(item));
  for (const [key] of listKeyed(changed, features)) told.delete(key);
  return told;
}

/**
 * An answer lists filters again. What was whole before stays so, unless somebody else than the user of
 * the panel may have changed it: a step of a widget can choose fewer members.
 */
export function keepWhole(
  filters: readonly Filter[],
  before: readonly Filter[],
  isJustTold: boolean,
): void {
  for (const filter of filters) {
    const known = before.find((each) => each.isSameAs(filter));
    const isAsBefore = filter.displayText !== "" && filter.displayText === known?.displayText;
    if (known && isWhole(known) && (isJustTold || isAsBefore)) keep(filter, known.passing);
  }
}

/** The same for a dashboard that opens with selections which were written before. */
export function keepWritten(
  filters: readonly Filter[],
  selections: RequestFields,
  features: Features,
): void {
  const written = readSelections(selections);
  for (const [key, filter] of listKeyed(filters, features)) {
    const chosen = written[key];
    // As many as are listed may be just those that were listed before.
    if (chosen && chosen.members.length > filter.chosen.length) keep(filter, chosen);
  }
}

/** What the server has named just now may have been called otherwise before. */
function keep(filter: Filter, { members, isExcluded }: Pick<Chosen, "members" | "isExcluded">) {
  const codes = new Set(members.map(({ value }) => value));
  const isListed = filter.chosen.length > 0 && filter.chosen.every(({ value }) => codes.has(value));
  if (isWhole(filter) || isExcluded !== filter.isExcluded || !isListed) return;
  const named = new Map(filter.chosen.map((each) => [each.name && each.value, each]));
  filter.complete(members.map((each) => named.get(each.value) ?? each));
}
