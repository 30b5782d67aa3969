import { answerDateDialog } from "../dates/dateDialog.ts";
import { describeMembersInArea } from "../geo/mapArea.ts";
import { type Fields, parseJson } from "../json.ts";
import type { WidgetView } from "../WidgetView.ts";
import { previewGroupBys } from "./groupByList.ts";
import { listAvailableMeasures, previewMeasures } from "./measureList.ts";

type DialogRequest = Readonly<Record<string, string>>;

/**
 * Requests of dialogs in which the user changes a widget. They return the options, and previews of a choice.
 * The widget itself doesn't change.
 */
const DIALOGS: Readonly<Record<string, (view: WidgetView, fields: DialogRequest) => Fields>> = {
  getselectioninfo: describeMembersInArea,
  getMeasures: listAvailableMeasures,
  setMeasures: previewMeasures,
  groupBys: previewGroupBys,
};

export function answerDialog(view: WidgetView, fields: DialogRequest): Fields | undefined {
  const { dateSetup, subAction = "" } = fields;
  if (dateSetup !== undefined) return answerDateDialog(view, parseJson(dateSetup));
  return Object.hasOwn(DIALOGS, subAction) ? DIALOGS[subAction]?.(view, fields) : undefined;
}
