import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { type Failure, isTemporary } from "../connection/Failure.ts";
import { createEmptySelectionFields } from "../filters/selections.ts";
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
  updater: DashboardUpdater,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<boolean> {
  const steps = dashboard.parameters.toList();
  const currentWidget = widget && dashboard.findCurrentWidget(widget);
  const answer = await sendChange(dashboard, updater, currentWidget, update);
  if (answer.ok && update.isStoredByServer) {
    const storedChange = { widgetId: widget?.id, ...update.fields };
    dashboard.trail = appendToTrail(dashboard, storedChange, steps);
  }
  // The server may have made the change, although its answer was lost. So load the widget again. For a
  // button, this request also reverts the tap. Otherwise, the answer to the next tap could lack the button's
  // filters, because servers only send filters that have changed.
  const needsReload = update.isStoredByServer || currentWidget?.kind === "button";
  if (!answer.ok && needsReload && isTemporary(answer)) {
    void dashboard.refresh({ widgetId: widget?.id }, { mask: false });
  }
  dashboard.saveToHistory();
  // If the user has opened the dashboard again in the meantime, it already contains the change, so don't show
  // the failure. This doesn't apply to changes that only the server stores.
  const isChangeLost = !answer.ok && (update.isStoredByServer || !dashboard.closed.aborted);
  if (isChangeLost) app.connection.showFailure(answer);
  return answer.ok;
}

async function sendChange(
  dashboard: Dashboard,
  updater: DashboardUpdater,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<UpdateResult | Failure> {
  const { features, filters: before, parameters } = dashboard;
  const {
    downLevel,
    fields,
    filters = before,
    mergeOptions,
    oneTimeParameters = {},
    skipFilters,
  } = update;
  const { parameters: values = {} } = update;
  const { filterFields: selectionsBefore } = dashboard;
  const begin = (change: ParameterChange) => widget && parameters.beginChange(widget.id, change);
  // Must come before `removeReplacedChoices`, because that must also check the steps in the new `parameters`.
  const parameterChange = begin({ parameters: values });
  const removedChoices = removeReplacedChoices(dashboard, update);
  const stepChange = begin({ downLevel });
  dashboard.filters = filters;
  const requestNumber = updater.markNextRequestAsChange();
  const oneTimeChange = begin({ parameters: oneTimeParameters });
  const request = updater.requestUpdate(
    {
      widgetId: update.affectsOtherWidgets ? undefined : widget?.id,
      ...(skipFilters && createEmptySelectionFields(features)),
      ...fields,
    },
    { isRepeatable: !update.isStoredByServer, undo: update.undo },
    mergeOptions,
  );
  oneTimeChange?.revert();
  const answer = await request;
  const changes = [parameterChange, ...removedChoices, stepChange];
  if (!answer.ok) {
    for (const each of changes) each?.revert();
    if (isSentInLaterRequests(update))
      updater.revertRefusedChange(requestNumber, widget?.id, { filters, before });
    return answer;
  }
  for (const each of changes) each?.commit();
  // New filters affect all widgets, even those that the answer doesn't list.
  const affectsAllWidgets =
    update.filters ||
    widget?.kind === "button" ||
    !compareStructural(dashboard.filterFields, selectionsBefore);
  if (affectsAllWidgets) updater.markFiguresOutdatedBefore(requestNumber);
  // An answer may have given the widget another type, and thus replaced the object.
  const changedWidget = widget && dashboard.findCurrentWidget(widget);
  const changed = changedWidget ? listAffectedWidgets(dashboard, changedWidget, update) : [];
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
 * Returns the changed widget and, if members were selected in it, the widgets that show its focused member.
 */
function listAffectedWidgets(
  { parameters, widgets }: Dashboard,
  widget: Widget,
  update: WidgetUpdate,
) {
  if (!update.isStoredByServer && !isSentInLaterRequests(update)) return [];
  const newSteps = [update.parameters?.downLevels ?? [], update.downLevel ?? []].flat();
  // Steps that only change the measures of a widget don't affect other widgets.
  const isStep = newSteps.some(({ measures }) => !measures);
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
function isMissingInAnswer(widget: Widget, { loadedIds, isCurrentFor }: UpdateResult): boolean {
  return (
    !loadedIds.has(widget.id) && isCurrentFor(widget.id) && !widgetTypeOf(widget).showsNoFigures
  );
}
