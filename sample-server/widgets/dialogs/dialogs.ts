import { answerDateDialog } from "../dates/dateDialog.ts";
import { describeArea } from "../geo/selectArea.ts";
import { type Fields, parse } from "../json.ts";
import type { WidgetView } from "../view.ts";
import { previewGroups } from "./groupList.ts";
import { listAvailableMeasures, previewMeasures } from "./measureList.ts";

type DialogRequest = Readonly<Record<string, string>>;

/**
 * Requests of dialogs in which the user changes a widget. They return the options, and previews of a choice.
 * The widget itself doesn't change.
 */
const DIALOGS: Readonly<Record<string, (view: WidgetView, fields: DialogRequest) => Fields>> = {
  getselectioninfo: describeArea,
  getMeasures: listAvailableMeasures,
  setMeasures: previewMeasures,
  groupBys: previewGroups,
};

export function answerDialog(view: WidgetView, fields: DialogRequest): Fields | undefined {
  const { dateSetup, subAction = "" } = fields;
  if (dateSetup !== undefined) return answerDateDialog(view, parse(dateSetup));
  return Object.hasOwn(DIALOGS, subAction) ? DIALOGS[subAction]?.(view, fields) : undefined;
}
