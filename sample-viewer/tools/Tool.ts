import type { WindowSettings } from "../../src/embedded/host/hostPage.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";

export interface Tool {
  readonly title: string;
  /** What it is about. */
  readonly group: "widget" | "filters" | "dashboard";
  /** Of the chosen widget. Without it, the tool fits them all. */
  readonly fits?: (widget: ViewerWidget) => boolean;
  /** Opens its window. The second is the tool's own button. */
  readonly open: (viewer: Viewer, button: Element) => void;
}

/** One of the views in a window, by the name under which pages draw it. */
export function openView(
  view: string,
  describe: (viewer: Viewer) => object = () => ({}),
  settings?: WindowSettings,
): Tool["open"] {
  return (viewer) => {
    const dialog = viewer.windows.createEmbeddedDialog(view, describe(viewer), settings);
    dialog.showBy(viewer.chosen?.element, "t-t?");
  };
}
