import type { Viewer } from "../Viewer.ts";
import { createChartView } from "./chartViews.ts";
import { componentOf, locate, mainPanelOf } from "./components.ts";

/** Provides everything that views expect from their page, under the names that they use. */
export function installServices(viewer: Viewer): void {
  const { server, windows, hostApi } = viewer;
  const apply = (answer: object) => viewer.dashboard?.apply(answer);

  globalThis.RESOURCES = viewer.texts;
  globalThis.RuntimeConfig = {
    getInitData: () => viewer.session,
    getAPIUrl: server.addressOf,
    getSID: () => viewer.dashboard?.sid,
    getRelativePageUrl: server.getPageUrl,
  };
  globalThis.References = {
    getDashboardRecord() {
      if (!viewer.dashboard) throw new Error("No dashboard is open.");
      return viewer.dashboard.record;
    },
    getMainPanel: () => mainPanelOf(viewer),
    getComponentByWidgetId(id) {
      const widget = viewer.dashboard?.findWidget(id);
      return widget && componentOf(viewer, widget);
    },
  };
  globalThis.WidgetUtil = {
    updateWidgetContext: ({ updateParams }) => void viewer.dashboard?.handle(updateParams),
    updateWidgetWithContext: apply,
    getSpawnLocation: ([x, y]) => locate(viewer, x, y),
  };
  globalThis.SelectedByUtil = {
    toKeyDimension: (selectedBy) => {
      const { keyId, dimId, keyName, dimName } = Object(selectedBy);
      return { keyId, dimensionId: dimId, keyName, dimensionName: dimName };
    },
  };
  globalThis.SystemUtil = { isPermissionAllowed: viewer.isAllowed };
  globalThis.EmbeddedDialogCreator = windows;
  globalThis.EmbeddedViewApi = hostApi;
  globalThis.WebViewer = {
    config: { Runtime: { getSID: () => viewer.dashboard?.sid } },
    createChartView,
    // Does nothing, because only the top window reacts to clicks beside it anyway.
    custom: { OrvaneUtil: { registerMaskCloseBlocker: () => undefined } },
  };
  globalThis.orvane = { GlobalEvents: viewer.events };
  listen(viewer);
}

/** Handles the events that views fire. */
function listen(viewer: Viewer): void {
  const { events } = viewer;
  events.on("error", ({ msg }) => viewer.messages.fail(msg));
  events.on("confirm", ({ msg: message, fn: answer }) => {
    viewer.windows.openDialog({ type: "confirm", message, answer });
  });
  events.on("processDashboardContext", viewer.takeContext);
  events.on("mergecollectionsreadytosave", (merged) => {
    viewer.windows.openDialog({ type: "savecollection", merged });
  });
  events.on("updateDashboardContext", ({ updateParams }) => {
    void viewer.dashboard?.handle(updateParams);
  });
}
