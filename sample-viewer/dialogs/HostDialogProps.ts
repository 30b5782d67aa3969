import type { Viewer } from "../Viewer.ts";
import type { DialogConfiguration, ViewerWindow } from "../windows/ViewerWindow.ts";

export interface HostDialogProps {
  readonly window: ViewerWindow;
  readonly viewer: Viewer;
  /** What the dialog is about, in the format that views use for the web viewer. */
  readonly configuration: DialogConfiguration;
}
