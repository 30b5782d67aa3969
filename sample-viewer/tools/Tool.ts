import type { OwnWindowSettings } from "../../src/embedded/host/hostPage.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";

export interface Tool {
  readonly title: string;
  /** The part of the list in which the tool appears. */
  readonly group: "widget" | "filters" | "dashboard";
  /** Whether the tool can be used for the selected widget. By default, it can be used for all. */
  readonly isUsable?: (widget: ViewerWidget) => boolean;
  /** Opens the tool's window. `button` is the button that was clicked. */
  readonly open: (viewer: Viewer, button: Element) => void;
}

type Views = typeof EmbeddedViews.containers & typeof EmbeddedViews.dialogs;

/** Returns a function that opens a view in its own window. */
export function createViewOpener(
  name: keyof Views,
  getProperties: (viewer: Viewer) => object = () => ({}),
  settings?: OwnWindowSettings,
): Tool["open"] {
  return (viewer) => {
    const views: Views = { ...EmbeddedViews.containers, ...EmbeddedViews.dialogs };
    viewer.windows
      .createEmbeddedDialog(views[name], getProperties(viewer), settings)
      .showBy(viewer.selectedWidget?.element, "t-t?");
  };
}
