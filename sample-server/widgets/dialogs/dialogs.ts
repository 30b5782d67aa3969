import { answerDateDialog } from "../dates/dateDialog.ts";
import { describeArea } from "../geo/selectArea.ts";
import { type Fields, parse } from "../json.ts";
import type { WidgetView } from "../view.ts";
import { previewGroups } from "./groupList.ts";
import { listAvailableMeasures, previewMeasures } from "./measureList.ts";

type DialogRequest = Readonly<Record<string, string>>;

/**
 * What clients ask while a user is about to change a widget: what there is to choose from, and what
 * a choice would lead to. The widget itself stays as it is.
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
