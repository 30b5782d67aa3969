import { toObjects } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import {
  type CompleteFilter,
  Filter,
  type FilterSelection,
  hasCompleteSelection,
} from "../widgets/Filter.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetHost } from "../widgets/WidgetHost.ts";
import { type DownLevel, WidgetParameters } from "../widgets/WidgetParameters.ts";
import {
  type FilterOwner,
  loadSelectedMembers,
  lookSameInRequests,
  type SendFilterRequest,
} from "./memberLoaders.ts";
import {
  readPartialSelections,
  readSelections,
  selectionFields,
  toKeyedFilters,
} from "./selections.ts";

/** Servers list at least this many selected members, so a shorter list is complete. */
const MIN_LISTED_MEMBERS = 5;

type LoadResult =
  | { readonly ok: true; readonly filters: readonly CompleteFilter[] }
  | { readonly ok: false; readonly message: string };

/**
 * Returns the filters with all selected members, so that they can be stored, or sent without the dashboard's
 * handle. If the server doesn't answer, shows a message and returns undefined.
 */
export async function loadCompleteFilters(
  app: App,
  dashboard: Dashboard,
  filters: readonly Filter[],
  widget?: Widget,
): Promise<readonly CompleteFilter[] | undefined> {
  if (filters.every(hasCompleteSelection)) return filters;
  const work = () => loadMissingMembers(dashboard, filters, widget);
  const found = await app.mask.runCancellable(work, app.texts.LOADING);
  if (found?.ok) return found.filters;
  if (found?.message) void app.messages.alert("", found.message);
  return undefined;
}

/**
 * Loads the selected members that the server has not listed. Otherwise, they would be lost when the
 * dashboard's handle becomes invalid. Sends one request after the other, because each contains all
 * selections, and several at once would delay the user's own requests.
 */
export async function loadMissingSelectedMembers(dashboard: Dashboard): Promise<void> {
  const isLong = (filter: Filter) =>
    !hasCompleteSelection(filter) && filter.chosenMembers.length >= MIN_LISTED_MEMBERS;
  const long = dashboard.filters.filter(isLong);
  if (long.length === 0) return;
  for (const filter of long) {
    // Stop if an answer has replaced the filters. Another call then loads the members for the new ones.
    if (dashboard.closed.aborted || !dashboard.filters.includes(filter)) return;
    await loadMissingMembers(dashboard, [filter]);
  }
  dashboard.saveToHistory();
}

async function loadMissingMembers(
  dashboard: Dashboard,
  filters: readonly Filter[],
  widget?: Widget,
): Promise<LoadResult> {
  const owner = filterOwnerOf(dashboard, widget);
  const createRequestSender = (filter: Filter): SendFilterRequest => {
    const filterFields = {
      resource: "dashboard",
      ...otherSelectionFields(dashboard, filter, widget),
    };
    return (fields, signal) =>
      dashboard.requests.send({ ...filterFields, ...fields }, { mask: false, signal });
  };
  const answers = await Promise.all(
    filters
      .filter((filter) => !hasCompleteSelection(filter))
      .map(async (filter) => {
        const answer = await loadSelectedMembers(
          createRequestSender(filter),
          filter,
          owner,
          dashboard.closed,
        );
        if (answer.ok) filter.setCompleteMembers(answer.data ?? filter.chosenMembers);
        return answer;
      }),
  );
  const failed = answers.find(({ ok }) => !ok);
  return failed && !failed.ok
    ? failed
    : { ok: true, filters: filters.filter(hasCompleteSelection) };
}

export function filterOwnerOf(dashboard: Dashboard, widget: Widget | undefined): FilterOwner {
  const { description, layout } = dashboard;
  const isExplored = description.currentMode === "explore";
  return {
    widgetId: widget?.id,
    exploredWidgetId: isExplored ? layout.visibleWidgets[0]?.id : undefined,
    filters: widget ? filtersOfWidget(dashboard, dashboard.findCurrentWidget(widget)) : [],
  };
}

/**
 * Returns the selections in the other filters, for a request about the members of `filter`. Filters that the
 * request can't distinguish from `filter` are sent without members. Otherwise, the answer would contain their
 * members, too.
 */
export function otherSelectionFields(
  dashboard: Dashboard,
  filter: Filter | undefined,
  widget?: Widget,
  filters = dashboard.filters,
): RequestFields {
  const isIndistinguishable = (other: Filter) =>
    filter !== undefined && lookSameInRequests(filter, other);
  if (!widget) {
    const distinguishableFilters = filters.map((each) =>
      isIndistinguishable(each) ? each.withoutMembers() : each,
    );
    return selectionFields(distinguishableFilters, dashboard.features);
  }
  const { filters: items = [], id } = dashboard.findCurrentWidget(widget);
  const indistinguishableItems = items.filter((item) => isIndistinguishable(new Filter(item)));
  if (indistinguishableItems.length === 0) return {};
  const steps = new WidgetParameters(dashboard.parameters.toList());
  for (const filterItem of indistinguishableItems) {
    steps.addDrillStep(id, { action: "removefilteritem", filterItem });
  }
  return { widgets: encodeURIComponent(JSON.stringify(steps.toList())) };
}

/**
 * Returns the filters of a widget. The server lists only some members of a long selection. The others are in
 * the step with which the user has selected them.
 */
export function filtersOfWidget(
  { features, parameters }: Pick<WidgetHost, "features" | "parameters">,
  { id, filters: items = [] }: Widget,
): readonly Filter[] {
  const filters = items.map((item) => new Filter(item));
  const selections = selectionsInSteps(
    parameters.getWidgetParameter(id, "downLevels") ?? [],
    features,
  );
  for (const [key, filter] of toKeyedFilters(filters, features)) {
    const chosen = selections.get(key);
    // The answer may be older than the step. Only take the members from the step if it has as many as the
    // filter in the answer. Some servers don't send this number.
    const { memberCount = chosen?.members.length } = filter;
    if (chosen && chosen.members.length === memberCount) completeSelection(filter, chosen);
  }
  return filters;
}

/**
 * Returns the selections that the widget's steps have set in its filters. Leaves out filters that a later
 * step has changed.
 */
function selectionsInSteps(steps: readonly DownLevel[], features: Features) {
  const position = steps.findLastIndex(({ widgetFilters }) => widgetFilters !== undefined);
  const selections = new Map(Object.entries(readPartialSelections(steps[position]?.widgetFilters)));
  const later = steps.slice(position + 1).map(({ filterItem }) => filterItem);
  const changed = toObjects(later).map((item) => new Filter(item));
  for (const [key] of toKeyedFilters(changed, features)) selections.delete(key);
  return selections;
}

/**
 * The server lists only some members of a long selection. Adds the others from `before`, if the selection has
 * not changed since. With `isAnswerToChange`, the request has set these selections, so they can't have
 * changed. Otherwise, compares the descriptions.
 */
export function restoreCompleteSelections(
  filters: readonly Filter[],
  before: readonly Filter[],
  isAnswerToChange: boolean,
): void {
  for (const filter of filters) {
    const known = before.find((each) => each.isSameAs(filter));
    const hasSameDescription =
      filter.displayText !== "" && filter.displayText === known?.displayText;
    if (known && hasCompleteSelection(known) && (isAnswerToChange || hasSameDescription))
      completeSelection(filter, known.selection);
  }
}

/**
 * Adds the selected members that are missing in the server's answer, after a dashboard was opened with stored
 * selections.
 */
export function restoreStoredSelections(
  filters: readonly Filter[],
  selections: RequestFields,
  features: Features,
): void {
  const written = readSelections(selections);
  for (const [key, filter] of toKeyedFilters(filters, features)) {
    const chosen = written[key];
    // Only use the stored selection if it has more members. Otherwise, it may be incomplete, too.
    if (chosen && chosen.members.length > filter.chosenMembers.length)
      completeSelection(filter, chosen);
  }
}

/**
 * Adds the selected members that are missing in a filter. Keeps the names from the latest answer, because a
 * member may have been renamed.
 */
function completeSelection(
  filter: Filter,
  { members, isExcluded }: Pick<FilterSelection, "members" | "isExcluded">,
) {
  const codes = new Set(members.map(({ value }) => value));
  const isListed =
    filter.chosenMembers.length > 0 && filter.chosenMembers.every(({ value }) => codes.has(value));
  if (hasCompleteSelection(filter) || isExcluded !== filter.isExcluded || !isListed) return;
  const named = new Map(filter.chosenMembers.map((each) => [each.name && each.value, each]));
  filter.setCompleteMembers(members.map((each) => named.get(each.value) ?? each));
}
