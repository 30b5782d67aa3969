import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import {
  generateMeasureParams,
  type MeasureEntry,
  readMeasureEntries,
} from "../measures/measureEntries.ts";
import type { DateSetup } from "./DateSetup.ts";

/**
 * Sends the changed date setups of a widget. The answer contains new date setups for all widgets that share
 * these dates, and later requests repeat them.
 */
export async function saveDateSetups(
  dashboard: Dashboard,
  dialogWidget: Widget,
  request: JsonObject,
): Promise<boolean> {
  const { features, layout, markOutdated, findCurrentWidget, saveToHistory, update, widgets } =
    dashboard;
  const widget = findCurrentWidget(dialogWidget);
  const previousSetups = new Set(widgets.map(({ dateSetups }) => dateSetups));
  const visibleIds = layout.visibleWidgets.map(({ id }) => id);
  const isDone = await update(widget, {
    fields: {
      dateSetup: JSON.stringify(request),
      ...(features.hasFeature("hasLazyLoadingLinkedDatePatch") && {
        widgetIds: JSON.stringify(visibleIds),
      }),
    },
  });
  if (!isDone) return false;
  // Some servers leave out a widget that has no figures for the new dates (strict: `leaveOutEmptyWidgets`).
  // Then, take its date setups from the request.
  if (request.isSave && previousSetups.has(widget.dateSetups)) {
    widget.merge({ dateSetups: request.appliedDateSetups });
    markOutdated(widget);
  }
  for (const each of dashboard.widgets) {
    // Only store the date setups of widgets that got new ones with the answer.
    if (each.dateSetups && !previousSetups.has(each.dateSetups)) {
      addDateSetupsToParameters(dashboard, each, request);
    }
  }
  saveToHistory();
  return true;
}

function addDateSetupsToParameters(
  { features, parameters }: Dashboard,
  widget: Widget,
  { dateSetupIndex, isRemove }: JsonObject,
): void {
  const { id } = widget;
  // After a removal, the remaining date setups keep their names, even if these come from measures.
  const dateSetups = isRemove ? listNamedDateSetups(widget) : widget.dateSetups;
  if (!features.hasFeature("exploreMode")) {
    parameters.updateWidgetParameter(id, "dateSetups", dateSetups);
    return;
  }
  const measures = measuresOf(widget).map(generateMeasureParams);
  parameters.addDrillStep(id, { dateSetup: dateSetups, dateSetupIndex, measures });
}

/** Returns the date setups of a widget. One without a name gets the name of a measure that uses its dates. */
export function listNamedDateSetups(widget: Widget): readonly DateSetup[] {
  const measures = measuresOf(widget);
  return (widget.dateSetups ?? []).map((setup, index) => {
    const measure = measures.find(
      ({ customFieldName, dateSetupIndex }) => customFieldName && dateSetupIndex === index,
    );
    const name = setup.name || measure?.customFieldName;
    return name ? { ...setup, name } : setup;
  });
}

function measuresOf({ context }: Widget): readonly MeasureEntry[] {
  return readMeasureEntries(toObject(context).parameters) ?? [];
}
