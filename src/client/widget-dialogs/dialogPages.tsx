import type { ReactNode } from "react";
import { ListPicker } from "../../shared/ui/choices/ListPicker.ts";
import { ListPickerPage } from "../../shared/ui/choices/ListPickerView.tsx";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import { DateDialog } from "./dates/DateDialog.ts";
import { DateDialogView } from "./dates/DateDialogView.tsx";
import { DatePartsPage } from "./dates/DatePartsPage.tsx";
import { DayPicker } from "./dates/DayPicker.ts";
import { PeriodPicker } from "./dates/PeriodPicker.ts";
import { GroupByDialog } from "./groups/GroupByDialog.ts";
import { GroupByDialogView } from "./groups/GroupByDialogView.tsx";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import { MeasuresDialogView } from "./measures/MeasuresDialogView.tsx";
import { SettingsDialog } from "./settings/SettingsDialog.ts";
import { SettingsDialogView } from "./settings/SettingsDialogView.tsx";
import { WidgetTypePicker } from "./types/WidgetTypePicker.ts";
import { WidgetTypePickerView } from "./types/WidgetTypePickerView.tsx";

/** Returns a function that draws a page if it has this class, and returns false for all other pages. */
function createPageView<Page extends PanelPage>(
  PageClass: abstract new (...args: never[]) => Page,
  draw: (page: Page) => ReactNode,
) {
  return (page: PanelPage) => page instanceof PageClass && draw(page);
}

const pageViews = [
  createPageView(GroupByDialog, (dialog) => <GroupByDialogView dialog={dialog} />),
  createPageView(MeasuresDialog, (dialog) => <MeasuresDialogView dialog={dialog} />),
  createPageView(SettingsDialog, (dialog) => <SettingsDialogView dialog={dialog} />),
  createPageView(WidgetTypePicker, (picker) => <WidgetTypePickerView picker={picker} />),
  createPageView(DateDialog, (dialog) => <DateDialogView dialog={dialog} />),
  createPageView(DayPicker, (picker) => <DatePartsPage picker={picker} />),
  createPageView(PeriodPicker, (picker) => <DatePartsPage picker={picker} />),
  createPageView(ListPicker, (picker) => <ListPickerPage picker={picker} />),
];

/** Draws a page that belongs to a dialog of a widget. Returns undefined for all other pages. */
export function drawDialogPage(page: PanelPage): ReactNode {
  return pageViews.map((draw) => draw(page)).find(Boolean);
}
