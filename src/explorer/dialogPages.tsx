import type { ReactNode } from "react";
import { ListPicker } from "../ui/choices/ListPicker.ts";
import { ListPickerPage } from "../ui/choices/ListPickerView.tsx";
import type { PanelPage } from "../ui/panel/Panel.ts";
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
  if (page instanceof ListPicker) return <ListPickerPage picker={page} />;
  if (page instanceof GroupsDialog) return <GroupsDialogView dialog={page} />;
  if (page instanceof MeasuresDialog) return <MeasuresDialogView dialog={page} />;
  if (page instanceof SettingsDialog) return <SettingsDialogView dialog={page} />;
  if (page instanceof WidgetTypePicker) return <WidgetTypePickerView picker={page} />;
  return undefined;
}
