import type { Viewer } from "../Viewer.ts";
import { createChartView } from "./chartViews.ts";
import { findGridCell, makeMainPanel, makeWidgetComponent } from "./components.ts";

/** Provides everything that views expect from their page, under the names that they use. */
export function installHostGlobals(viewer: Viewer): void {
  const { server, windows, hostApi } = viewer;
  const apply = (answer: object) => viewer.dashboard?.applyAnswer(answer);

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
    getMainPanel: () => makeMainPanel(viewer),
    getComponentByWidgetId(id) {
      const widget = viewer.dashboard?.findWidget(id);
      return widget && makeWidgetComponent(viewer, widget);
    },
  };
  globalThis.WidgetUtil = {
    updateWidgetContext: ({ updateParams }) => void viewer.dashboard?.sendAction(updateParams),
    updateWidgetWithContext: apply,
    getSpawnLocation: ([x, y]) => findGridCell(viewer, x, y),
  };
  globalThis.SelectedByUtil = {
    toKeyDimension: (selectedBy) => {
      const { keyId, dimId, keyName, dimName } = Object(selectedBy);
      return { keyId, dimensionId: dimId, keyName, dimensionName: dimName };
    },
  };
  globalThis.SystemUtil = { isPermissionAllowed: viewer.isPermissionAllowed };
  globalThis.EmbeddedDialogCreator = windows;
  globalThis.EmbeddedViewApi = hostApi;
  globalThis.WebViewer = {
    config: { Runtime: { getSID: () => viewer.dashboard?.sid } },
    createChartView,
    // Does nothing, because only the top window reacts to clicks beside it anyway.
    custom: { OrvaneUtil: { registerMaskCloseBlocker: () => undefined } },
  };
  globalThis.orvane = { GlobalEvents: viewer.events };
  handleViewEvents(viewer);
}

/** Handles the events that views fire. */
function handleViewEvents(viewer: Viewer): void {
  const { events } = viewer;
  events.on("error", ({ msg }) => viewer.messages.showError(msg));
  events.on("confirm", ({ msg: message, fn: answer }) => {
    viewer.windows.openDialog({ type: "confirm", message, answer });
  });
  events.on("processDashboardContext", viewer.applyAndShowNewWidgets);
  events.on("mergecollectionsreadytosave", (merged) => {
    viewer.windows.openDialog({ type: "savecollection", merged });
  });
  events.on("updateDashboardContext", ({ updateParams }) => {
    void viewer.dashboard?.sendAction(updateParams);
  });
}
