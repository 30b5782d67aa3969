import type { ReactNode } from "react";
import { ListPicker } from "../../shared/ui/choices/ListPicker.ts";
import { ListPickerPage } from "../../shared/ui/choices/ListPickerView.tsx";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import { DateDialog } from "./dates/DateDialog.ts";
import { DateDialogView } from "./dates/DateDialogView.tsx";
import { DayPicker } from "./dates/DayPicker.ts";
import { PeriodPicker } from "./dates/PeriodPicker.ts";
import { SlotPickerPage } from "./dates/SlotPickerPage.tsx";
import { GroupsDialog } from "./groups/GroupsDialog.ts";
import { GroupsDialogView } from "./groups/GroupsDialogView.tsx";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import { MeasuresDialogView } from "./measures/MeasuresDialogView.tsx";
import { SettingsDialog } from "./settings/SettingsDialog.ts";
import { SettingsDialogView } from "./settings/SettingsDialogView.tsx";
import { WidgetTypePicker } from "./types/WidgetTypePicker.ts";
import { WidgetTypePickerView } from "./types/WidgetTypePickerView.tsx";

/** Draws a page of any widget dialog, whoever has opened it. Undefined for pages of others. */
export function drawDialogPage(page: PanelPage): ReactNode {
  if (page instanceof GroupsDialog) return <GroupsDialogView dialog={page} />;
  if (page instanceof MeasuresDialog) return <MeasuresDialogView dialog={page} />;
  if (page instanceof SettingsDialog) return <SettingsDialogView dialog={page} />;
  if (page instanceof WidgetTypePicker) return <WidgetTypePickerView picker={page} />;
  if (page instanceof DateDialog) return <DateDialogView dialog={page} />;
  if (page instanceof DayPicker || page instanceof PeriodPicker) {
    return <SlotPickerPage picker={page} />;
  }
  if (page instanceof ListPicker) return <ListPickerPage picker={page} />;
  return undefined;
}
