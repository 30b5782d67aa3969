import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { generateMeasureParams, type MeasureEntry, readEntries } from "../measures/entries.ts";
import type { DateSetup } from "./DateSetup.ts";

/**
 * Changes the date setups that a widget has. The server settles them, also those of other widgets
 * that have their dates from it, and later requests repeat what it has made of them.
 */
export async function saveDateSetups(
  dashboard: Dashboard,
  opened: Widget,
  request: JsonObject,
): Promise<boolean> {
  const { features, layout, outdate, presentOf, remember, update, widgets } = dashboard;
  const widget = presentOf(opened);
  const before = new Set(widgets.map(({ dateSetups }) => dateSetups));
  const visible = layout.visibleWidgets.map(({ id }) => id);
  const isDone = await update(widget, {
    fields: {
      dateSetup: JSON.stringify(request),
      ...(features.hasFeature("hasLazyLoadingLinkedDatePatch") && {
        widgetIds: JSON.stringify(visible),
      }),
    },
  });
  if (!isDone) return false;
  // Nothing may be said of a widget that has no figures for these dates (strict: `leaveOutEmptyWidgets`).
  if (request.isSave && before.has(widget.dateSetups)) {
    widget.merge({ dateSetups: request.appliedDateSetups });
    outdate(widget);
  }
  for (const answered of dashboard.widgets) {
    // Only answers to such a request tell them.
    if (answered.dateSetups && !before.has(answered.dateSetups)) {
      recordDateSetups(dashboard, answered, request);
    }
  }
  remember();
  return true;
}

function recordDateSetups(
  { features, parameters }: Dashboard,
  widget: Widget,
  { dateSetupIndex, isRemove }: JsonObject,
): void {
  const { id } = widget;
  // What is left keeps the names that it had from measures.
  const dateSetups = isRemove ? nameSetups(widget) : widget.dateSetups;
  if (!features.hasFeature("exploreMode")) {
    parameters.updateWidgetParameter(id, "dateSetups", dateSetups);
    return;
  }
  const measures = measuresOf(widget).map(generateMeasureParams);
  parameters.applyDownlevel(id, { dateSetup: dateSetups, dateSetupIndex, measures });
}

/** The setups of a widget. Those without a name take that of a measure which is about their dates. */
export function nameSetups(widget: Widget): readonly DateSetup[] {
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
  return readEntries(toObject(context).parameters) ?? [];
}
