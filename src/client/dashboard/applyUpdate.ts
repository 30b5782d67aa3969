import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { type Failure, isTemporary } from "../connection/Failure.ts";
import { emptySelectionFields } from "../filters/selections.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel, ParameterChange } from "../widgets/WidgetParameters.ts";
import { widgetTypeOf } from "../widgets/widgetTypes.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardUpdater, UpdateResult } from "./DashboardUpdater.ts";
import { removeReplacedChoices } from "./removeReplacedChoices.ts";
import { appendToTrail } from "./trail.ts";

/**
 * Changes a widget or, without one, the whole dashboard. The change applies at once. If the server refuses
 * it, reverts it and shows a message. Returns false in this case.
 */
export async function applyUpdate(
  app: App,
  dashboard: Dashboard,
  updates: DashboardUpdater,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<boolean> {
  const steps = dashboard.parameters.toList();
  const present = widget && dashboard.findCurrentWidget(widget);
  const answer = await sendChange(dashboard, updates, present, update);
  if (answer.ok && update.isKept) {
    const kept = { widgetId: widget?.id, ...update.fields };
    dashboard.trail = appendToTrail(dashboard, kept, steps);
  }
  // The server may have made the change although its answer was lost. So load the widget as the server has it
  // now. For a button, this request also reverts the tap at the server. Otherwise, the answer to the next tap
  // may lack the button's filters, because servers only need to send them when they change.
  const isHeard = update.isKept || present?.kind === "button";
  if (!answer.ok && isHeard && isTemporary(answer)) {
    void dashboard.refresh({ widgetId: widget?.id }, { mask: false });
  }
  dashboard.saveToHistory();
  // If the user has opened the dashboard again in the meantime, it already contains the change. Only changes
  // that the server stores may be missing there.
  const isLost = !answer.ok && (update.isKept || !dashboard.closed.aborted);
  if (isLost) app.connection.showFailure(answer);
  return answer.ok;
}

async function sendChange(
  dashboard: Dashboard,
  updates: DashboardUpdater,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<UpdateResult | Failure> {
  const { features, filters: before, parameters } = dashboard;
  const { downLevel, fields, filters = before, merge, once = {}, skipFilters } = update;
  const { parameters: values = {} } = update;
  const { selections: chosenBefore } = dashboard;
  const begin = (change: ParameterChange) => widget && parameters.beginChange(widget.id, change);
  // Must come before `removeReplacedChoices`. `parameters` may contain a new list of steps, and some of these
  // may have set the same filters.
  const rewritten = begin({ parameters: values });
  const withdrawn = removeReplacedChoices(dashboard, update);
  const added = begin({ downLevel });
  dashboard.filters = filters;
  const order = updates.beginChange();
  const passing = begin({ parameters: once });
  const asked = updates.requestUpdate(
    { widgetId: widget?.id, ...(skipFilters && emptySelectionFields(features)), ...fields },
    { isRepeatable: !update.isKept, undo: update.undo },
    merge,
  );
  passing?.revert();
  const answer = await asked;
  const changes = [rewritten, ...withdrawn, added];
  if (!answer.ok) {
    for (const each of changes) each?.revert();
    if (isSentInLaterRequests(update))
      updates.onChangeRefused(order, widget?.id, { filters, before });
    return answer;
  }
  for (const each of changes) each?.commit();
  // The change has affected the filters of the dashboard, and therefore all widgets. The answer need not list
  // them.
  const isOfAll =
    update.filters ||
    widget?.kind === "button" ||
    !compareStructural(dashboard.selections, chosenBefore);
  if (isOfAll) updates.markOutdatedBefore(order);
  const changed = widget ? listAffectedWidgets(dashboard, widget, update) : [];
  for (const each of changed) if (isMissingInAnswer(each, answer)) dashboard.markOutdated(each);
  return answer;
}

/**
 * Whether all later requests also send the change. Otherwise, it only applies to this request, or the server
 * stores it.
 */
function isSentInLaterRequests({ downLevel, filters, parameters }: WidgetUpdate): boolean {
  return Boolean(parameters ?? downLevel ?? filters);
}

/**
 * Returns the widgets that the change affects. If members were selected in a widget, this includes the
 * widgets that follow it.
 */
function listAffectedWidgets(
  { parameters, widgets }: Dashboard,
  widget: Widget,
  update: WidgetUpdate,
) {
  if (!update.isKept && !isSentInLaterRequests(update)) return [];
  const given = [update.parameters?.downLevels ?? [], update.downLevel ?? []].flat();
  // A change of the measures doesn't affect other widgets.
  const isStep = given.some(({ measures }) => !measures);
  const steps = parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
  const isFollowed = isStep && steps.some(isMemberStep);
  return isFollowed ? [widget, ...widgets.filter((each) => each.isLinkedTo(widget))] : [widget];
}

function isMemberStep({ groupBys, hostCodes, isViewBy, measures }: DownLevel): boolean {
  return !groupBys && !measures && (isViewBy === undefined || Boolean(hostCodes));
}

/**
 * Whether the answer lacks the current state of the widget. Servers may leave out a widget that has no
 * figures after the change (strict: `leaveOutEmptyWidgets`).
 */
function isMissingInAnswer(widget: Widget, { brought, isNews }: UpdateResult): boolean {
  return !brought.has(widget.id) && isNews(widget.id) && !widgetTypeOf(widget).isSelfContained;
}
