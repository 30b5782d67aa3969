import type { ReactNode } from "react";
import type { PanelPage } from "../ui/panel/Panel.ts";
import { GroupsDialog } from "./groups/GroupsDialog.ts";
import { GroupsDialogView } from "./groups/GroupsDialogView.tsx";
import { MeasuresDialog } from "./measures/MeasuresDialog.ts";
import { MeasuresDialogView } from "./measures/MeasuresDialogView.tsx";

/** Draws a page of any widget dialog, whoever has opened it. Undefined for pages of others. */
export function drawDialogPage(page: PanelPage): ReactNode {
  if (page instanceof GroupsDialog) return <GroupsDialogView dialog={page} />;
  if (page instanceof MeasuresDialog) return <MeasuresDialogView dialog={page} />;
  return undefined;
}
