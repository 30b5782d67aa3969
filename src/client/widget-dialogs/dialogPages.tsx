import type { ReactNode } from "react";
import { ListPicker } from "../../shared/ui/choices/ListPicker.ts";
import { ListPickerPage } from "../../shared/ui/choices/ListPickerView.tsx";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import { DateDialog } from "./dates/DateDialog.ts";
import { DateDialogView } from "./dates/DateDialogView.tsx";
import { DatePartsPage } from "./dates/DatePartsPage.tsx";
import { DayPicker } from "./dates/DayPicker.ts";
import { PeriodPicker } from "./dates/PeriodPicker.ts";
import { GroupsDialog } from "./groups/GroupsDialog.ts";
import { GroupsDialogView } from "./groups/GroupsDialogView.tsx";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import { MeasuresDialogView } from "./measures/MeasuresDialogView.tsx";
import { SettingsDialog } from "./settings/SettingsDialog.ts";
import { SettingsDialogView } from "./settings/SettingsDialogView.tsx";
import { WidgetTypePicker } from "./types/WidgetTypePicker.ts";
import { WidgetTypePickerView } from "./types/WidgetTypePickerView.tsx";

/** Returns a function that draws pages of this class, and returns false for all others. */
function pageView<Page extends PanelPage>(
  Kind: abstract new (...given: never[]) => Page,
  draw: (page: Page) => ReactNode,
) {
  return (page: PanelPage) => page instanceof Kind && draw(page);
}

const pageViews = [
  pageView(GroupsDialog, (dialog) => <GroupsDialogView dialog={dialog} />),
  pageView(MeasuresDialog, (dialog) => <MeasuresDialogView dialog={dialog} />),
  pageView(SettingsDialog, (dialog) => <SettingsDialogView dialog={dialog} />),
  pageView(WidgetTypePicker, (picker) => <WidgetTypePickerView picker={picker} />),
  pageView(DateDialog, (dialog) => <DateDialogView dialog={dialog} />),
  pageView(DayPicker, (picker) => <DatePartsPage picker={picker} />),
  pageView(PeriodPicker, (picker) => <DatePartsPage picker={picker} />),
  pageView(ListPicker, (picker) => <ListPickerPage picker={picker} />),
];

/** Draws a page of any widget dialog. Returns undefined for all other pages. */
export function drawDialogPage(page: PanelPage): ReactNode {
  return pageViews.map((draw) => draw(page)).find(Boolean);
}
