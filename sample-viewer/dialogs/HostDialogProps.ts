import type { Viewer } from "../Viewer.ts";
import type { DialogConfiguration, ViewerWindow } from "../windows/ViewerWindow.ts";

export interface HostDialogProps {
  readonly window: ViewerWindow;
  readonly viewer: Viewer;
  /** What its opener wants, as views know it of the web viewer. */
  readonly configuration: DialogConfiguration;
}
