import type { MainPanel, WidgetComponent } from "../../src/embedded/host/hostPage.ts";
import { isObject } from "../../src/shared/core/json.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import type { Viewer } from "../Viewer.ts";

/** Returns the panel around the dashboard, with the functions that views call. */
export function makeMainPanel(viewer: Viewer): MainPanel {
  const { session, isEditing, dashboard, windows } = viewer;
  const flags: Readonly<Record<string, unknown>> = {
    isEditing,
    isBuilder: session.get("isBuilder"),
    isAdvancedViewer: session.get("isAdvancedViewer"),
    previewMobileLayout: false,
    dashboardRecord: dashboard?.record,
  };
  return {
    getEl: () => document.querySelector(".viewer-main") ?? document.body,
    getViewModel: () => ({ get: (flag) => flags[flag] }),
    addDialog: windows.openDialog,
  };
}

export function makeWidgetComponent(viewer: Viewer, widget: ViewerWidget): WidgetComponent {
  const { element, loading, record } = widget;
  return {
    getEl: () => element,
    // "answer" is a separate reason. Otherwise, this could end the loading state that a view has set through
    // `HostObject`.
    setLoading: (isLoading) => (isLoading ? loading.begin("answer") : loading.end("answer")),
    addDialog: (configuration, beside = element, alignment = "t-t?") =>
      viewer.windows.openDialog(configuration, beside, alignment),
    fireEvent(name) {
      if (name !== "reordermeasuresclick") return;
      viewer.windows.openDialog({ type: "reordermeasures", widgetId: widget.id }, element, "t-t?");
    },
    getController: () => ({
      fireEvent(name, _component, settings) {
        if (name === "spawnCompFromSourceWidget") addRelatedWidget(viewer, widget, settings);
      },
      spawnNavigationLinksDrillMenu(_event, _item, beside, alignment) {
        const links = record.get("dashboardLinks");
        if (!Array.isArray(links) || links.length === 0) return false;
        viewer.windows.openDialog({ type: "dashboardlinks", links }, beside, alignment);
        return true;
      },
    }),
  };
}

/** Adds a widget about the member or date that the user has selected in this one. */
function addRelatedWidget(viewer: Viewer, { id }: ViewerWidget, settings: unknown): void {
  void viewer.dashboard?.sendAction({
    sourceWidgetId: id,
    ...(isObject(settings) && settings),
    action: "updateDashboardContext",
  });
}

/** Returns the cell of the dashboard's grid at a point of the page. */
export function findGridCell(viewer: Viewer, x: number, y: number): { x: number; y: number } {
  const [config] = viewer.dashboard?.breakpointConfigs ?? [];
  const { cols = 1, rowHeight = 1, margin } = config ?? {};
  const grid = document.querySelector(".embedded-grid-layout");
  if (!grid) return { x: 0, y: 0 };
  const { left, top, width } = grid.getBoundingClientRect();
  const column = Math.floor(((x - left) / width) * cols);
  const row = Math.floor((y - top) / (rowHeight + (margin?.y ?? 0)));
  return { x: Math.max(0, Math.min(column, cols - NEW_WIDGET_COLUMNS)), y: Math.max(0, row) };
}

/** The width of a new widget, in columns. */
const NEW_WIDGET_COLUMNS = 4;
