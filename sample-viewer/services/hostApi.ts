import type { AnalysisType, Drop, HostApi, WidgetId } from "../../src/embedded/host/HostApi.ts";
import { isObject, parseJson, toList } from "../../src/shared/core/json.ts";
import { findTarget } from "../dashboard/gridTarget.ts";
import type { Viewer } from "../Viewer.ts";

/** What views may have the page do. */
export function makeHostApi(viewer: Viewer): HostApi {
  const apply = (answer: unknown) => viewer.dashboard?.apply(answer);
  const loadingOf = (id: WidgetId) => viewer.dashboard?.findWidget(id)?.loading;
  const openView = (view: string, properties: object, width: number) => {
    const all = { ...properties, onClose: () => dialog.close() };
    const dialog = viewer.windows.createEmbeddedDialog(view, all, { width, closesOnMask: false });
    dialog.showBy(viewer.chosen?.element, "t-t?");
  };
  const moveToGrid = (...[change, item, event, wrapper, ...grab]: Drop) => {
    const { dashboard } = viewer;
    if (!dashboard) return;
    const target = findTarget(dashboard, item, event, wrapper, grab);
    void dashboard.moveToGrid(change, item, target);
  };
  return {
    updateWidgetLayout: (change) => void viewer.dashboard?.moveWidgets(change),
    fromTabToTab: (_from, _to, ...drop) => moveToGrid(...drop),
    fromTabToDesktop: (_from, ...drop) => moveToGrid(...drop),
    fromDesktopToTab: (_to, ...drop) => moveToGrid(...drop),
    setGridLines: (isShown, grid) => grid.classList.toggle("viewer-grid-lines", isShown),
    selectWidget(id, onSelected) {
      viewer.choose(id);
      // Their user may have asked for one that is out of sight.
      if (viewer.quickActions.isOpen) viewer.goToChosen();
      onSelected?.();
    },
    confirm(message, answer) {
      viewer.windows.openDialog({ type: "confirm", message, answer });
    },
    async removeWidget(id, onRemoved) {
      if (await viewer.dashboard?.removeWidget(id)) onRemoved();
    },
    clearWorkspace: () => void viewer.dashboard?.clear(),
    handleWidgetResponse: apply,
    handleDashboardResponse: ({ responseText }) => apply(parseJson(responseText)),
    openDashboardCallback({ responseText }) {
      const answer = parseJson(responseText);
      if (isObject(answer)) viewer.showDashboard(answer);
    },
    setWidgetLoading: (id) => loadingOf(id)?.begin("view"),
    clearWidgetLoading: (id) => loadingOf(id)?.end("view"),
    setMainPanelMasked(isMasked) {
      viewer.isMasked = isMasked;
    },
    getAnalysisSectionWidgetTypes(widgetType) {
      const types = viewer.session.get("widgetTypes");
      return toList<AnalysisType>(types).filter(
        (type) => type.widgetType.toLowerCase() !== widgetType.toLowerCase(),
      );
    },
    changeWidgetType(widgetType, id) {
      const { dashboard } = viewer;
      const path = dashboard?.pathTo("widgets", String(id), "type");
      if (path) void dashboard?.change(path, { widgetType }, dashboard.findWidget(id));
    },
    updateWidgetProperty({ widgetId, properties }) {
      const change = { properties: JSON.stringify(properties) };
      void viewer.dashboard?.handle({ action: "updateWidgetContext", widgetId, ...change });
    },
    spawnRenameImageDialog(imageNode, onRenamed) {
      const properties = { imageNode, onRenamed };
      const opener = viewer.windows.top?.getEl();
      viewer.windows
        .createEmbeddedDialog("dialogs.ImageManagerRenameView", properties)
        .showBy(opener, "c-c?");
    },
    onMultiSortRequested: (widgetId, dashboardSid, gridData) =>
      openView("dialogs.MultiSortDialog", { widgetId, dashboardSid, gridData }, 420),
    spawnTemporalOverrideDialog: (widgetRecord, dataIndex, dashboardSid) =>
      openView("dialogs.TemporalOverrideView", { widgetRecord, dataIndex, dashboardSid }, 300),
    spawnSparklineSetupDialog: (widgetRecord, dataIndex, dashboardSid, sparkLineOptions) =>
      openView(
        "dialogs.SparklineSetupDialog",
        { widgetRecord, dataIndex, dashboardSid, sparkLineOptions },
        420,
      ),
  };
}
