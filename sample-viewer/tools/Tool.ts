import type { OwnWindowSettings } from "../../src/embedded/host/hostPage.ts";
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

type Views = typeof EmbeddedViews.containers & typeof EmbeddedViews.dialogs;

/** One of the views in a window of its own. */
export function openView(
  name: keyof Views,
  describe: (viewer: Viewer) => object = () => ({}),
  settings?: OwnWindowSettings,
): Tool["open"] {
  return (viewer) => {
    const views: Views = { ...EmbeddedViews.containers, ...EmbeddedViews.dialogs };
    viewer.windows
      .createEmbeddedDialog(views[name], describe(viewer), settings)
      .showBy(viewer.chosen?.element, "t-t?");
  };
}
