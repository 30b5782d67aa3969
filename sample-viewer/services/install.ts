import type { MainPanel, WidgetComponent } from "../../src/embedded/host/hostPage.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";
import { ViewerEvents } from "./EventBus.ts";

/** Offers the views all that they ask their page for, under the names that they know. */
export function installServices(viewer: Viewer): void {
  const { server, windows, hostApi } = viewer;
  const getSID = () => viewer.dashboard?.sid;
  const events = new ViewerEvents();
  const applyDashboard = (answer: object) => viewer.dashboard?.apply(answer);
  events.on("error", ({ msg }) => viewer.messages.fail(msg));
  events.on("processDashboardContext", applyDashboard);

  globalThis.RESOURCES = viewer.texts;
  globalThis.RuntimeConfig = {
    getInitData: () => viewer.session,
    getAPIUrl: server.addressOf,
    getSID,
    getRelativePageUrl: server.getPageUrl,
  };
  globalThis.References = {
    getDashboardRecord: () => recordOf(viewer),
    getMainPanel: () => mainPanelOf(viewer),
    getComponentByWidgetId(id) {
      const widget = viewer.dashboard?.findWidget(id);
      return widget && componentOf(viewer, widget);
    },
  };
  globalThis.WidgetUtil = {
    updateWidgetContext({ updateParams }) {
      const { dashboard } = viewer;
      const form = new URLSearchParams({ SID: getSID() ?? "" });
      for (const [name, value] of Object.entries(updateParams)) {
        if (value !== undefined) form.set(name, String(value));
      }
      const widget = dashboard?.findWidget(updateParams.widgetId);
      void dashboard?.update("DataHandler.ashx", form, widget);
    },
    updateWidgetWithContext: applyDashboard,
    getSpawnLocation: ([x, y]) => ({ x: Math.round(x), y: Math.round(y) }),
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
  globalThis.GlobalEvents = events;
  globalThis.WebViewer = {
    config: { Runtime: { getSID } },
    // Only the window on top hears a click beside it, so there is nothing to block.
    custom: { OrvaneUtil: { registerMaskCloseBlocker: () => undefined } },
  };
  addEventListener("resize", () => events.fireEvent("viewportresized", {}));
}

function recordOf({ dashboard }: Viewer) {
  if (!dashboard) throw new Error("No dashboard is open.");
  return dashboard.record;
}

function mainPanelOf(viewer: Viewer): MainPanel {
  const flags: Readonly<Record<string, unknown>> = {
    isEditing: viewer.isEditing,
    isBuilder: viewer.session.get("isBuilder"),
    isAdvancedViewer: viewer.session.get("isAdvancedViewer"),
    previewMobileLayout: false,
    dashboardRecord: viewer.dashboard?.record,
  };
  return {
    getViewModel: () => ({ get: (flag) => flags[flag] }),
    addDialog: viewer.windows.openDialog,
  };
}

function componentOf(viewer: Viewer, widget: ViewerWidget): WidgetComponent {
  const { element } = widget;
  return {
    getEl: () => element,
    getXY() {
      const { left, top } = element.getBoundingClientRect();
      return [left, top];
    },
    setLoading: (isLoading) => widget.setBusy("answer", isLoading),
    addDialog: (configuration, beside = element, alignment = "t-t?") =>
      viewer.windows.openDialog(configuration, beside, alignment),
    getController: () => ({
      fireEvent: () => undefined,
      spawnNavigationLinksDrillMenu: () => false,
    }),
  };
}
