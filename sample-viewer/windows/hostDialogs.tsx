import type { ComponentType } from "react";
import type { Viewer } from "../Viewer.ts";
import { MembersDialog } from "./MembersDialog.tsx";
import type { DialogConfiguration, ViewerWindow } from "./ViewerWindow.ts";

export interface HostDialogProps {
  readonly window: ViewerWindow;
  readonly viewer: Viewer;
  /** What its opener wants, as views know it of the web viewer. */
  readonly configuration: DialogConfiguration;
}

/** The page's own dialogs, by the types under which views ask for them. */
export const hostDialogs: Readonly<Record<string, ComponentType<HostDialogProps>>> = {
  membersdialog: MembersDialog,
};
