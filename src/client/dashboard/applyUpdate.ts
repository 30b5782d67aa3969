import { compareStructural } from "mobx";
import type { App } from "../app/App.ts";
import { type Failure, isPassing } from "../connection/Failure.ts";
import { noSelection } from "../filters/selections.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel, ParameterChange } from "../widgets/WidgetParameters.ts";
import { typeOf } from "../widgets/widgetTypes.ts";
import type { Dashboard } from "./Dashboard.ts";
import { continueTrail } from "./trail.ts";
import type { Updated, Updates } from "./Updates.ts";
import { withdrawOwn } from "./withdrawOwn.ts";

/**
 * Changes an open dashboard at once and tells the server. What that refuses is taken back, and the user is
 * told. Without a widget, the change is one of the whole dashboard.
 */
export async function applyUpdate(
  app: App,
  dashboard: Dashboard,
  updates: Updates,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<boolean> {
  const steps = dashboard.parameters.toList();
  const present = widget && dashboard.presentOf(widget);
  const answer = await change(dashboard, updates, present, update);
  if (answer.ok && update.isKept) {
    const kept = { widgetId: widget?.id, ...update.fields };
    dashboard.trail = continueTrail(dashboard, kept, steps);
  }
  // The server may have kept it without an answer. As long as it says nothing, the widget stays as it is. Which
  // filters a button sets, servers may tell only when they change: so they hear that a lost tap is over.
  const isHeard = update.isKept || present?.kind === "button";
  if (!answer.ok && isHeard && isPassing(answer)) {
    void dashboard.refresh({ widgetId: widget?.id }, { mask: false });
  }
  dashboard.remember();
  // What has taken the place of this dashboard meanwhile has the change, unless only the server keeps it.
  const isLost = !answer.ok && (update.isKept || !dashboard.closed.aborted);
  if (isLost) app.connection.showFailure(answer);
  return answer.ok;
}

async function change(
  dashboard: Dashboard,
  updates: Updates,
  widget: Widget | undefined,
  update: WidgetUpdate,
): Promise<Updated | Failure> {
  const { features, filters: before, parameters } = dashboard;
  const { downLevel, fields, filters = before, merge, once = {}, skipFilters } = update;
  const { parameters: values = {} } = update;
  const { selections: chosenBefore } = dashboard;
  const begin = (change: ParameterChange) => widget && parameters.begin(widget.id, change);
  // All steps that are left can be among them, and so some that have set the same filters.
  const rewritten = begin({ parameters: values });
  const withdrawn = withdrawOwn(dashboard, update);
  const added = begin({ downLevel });
  dashboard.filters = filters;
  const order = updates.beginChange();
  const passing = begin({ parameters: once });
  const asked = updates.ask(
    { widgetId: widget?.id, ...(skipFilters && noSelection(features)), ...fields },
    { isRepeatable: !update.isKept, undo: update.undo },
    merge,
  );
  passing?.takeBack();
  const answer = await asked;
  const changes = [rewritten, ...withdrawn, added];
  if (!answer.ok) {
    for (const each of changes) each?.takeBack();
    if (isRepeated(update)) updates.refuse(order, widget?.id, { filters, before });
    return answer;
  }
  for (const each of changes) each?.settle();
  // Steps can set filters, too. The answer need not name the widgets that this has changed.
  const isOfAll =
    update.filters ||
    widget?.kind === "button" ||
    !compareStructural(dashboard.selections, chosenBefore);
  if (isOfAll) updates.outdateBefore(order);
  const changed = widget ? listChanged(dashboard, widget, update) : [];
  for (const each of changed) if (isLeftOut(each, answer)) dashboard.outdate(each);
  return answer;
}

/** All later questions tell of it, too. */
function isRepeated({ downLevel, filters, parameters }: WidgetUpdate): boolean {
  return Boolean(parameters ?? downLevel ?? filters);
}

/** The widget itself, and those that follow what is done in it: nothing until members are chosen there. */
function listChanged({ parameters, widgets }: Dashboard, widget: Widget, update: WidgetUpdate) {
  if (!update.isKept && !isRepeated(update)) return [];
  const given = [update.parameters?.downLevels ?? [], update.downLevel ?? []].flat();
  // Its measures are its own matter.
  const isStep = given.some(({ measures }) => !measures);
  const steps = parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
  const isFollowed = isStep && steps.some(isOfMembers);
  return isFollowed ? [widget, ...widgets.filter((each) => each.follows(widget))] : [widget];
}

function isOfMembers({ groupBys, hostCodes, isViewBy, measures }: DownLevel): boolean {
  return !groupBys && !measures && (isViewBy === undefined || Boolean(hostCodes));
}

/** Nothing may be said of a widget that has no figures after its change (strict: `leaveOutEmptyWidgets`). */
function isLeftOut(widget: Widget, { brought, isNews }: Updated): boolean {
  return !brought.has(widget.id) && isNews(widget.id) && !typeOf(widget).isSelfContained;
}
