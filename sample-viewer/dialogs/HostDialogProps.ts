import type { Viewer } from "../Viewer.ts";
import type { DialogConfiguration, ViewerWindow } from "../windows/ViewerWindow.ts";

export interface HostDialogProps {
  readonly window: ViewerWindow;
  readonly viewer: Viewer;
  /** The properties with which an embedded view or the page has requested the dialog. */
  readonly configuration: DialogConfiguration;
}
