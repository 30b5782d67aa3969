import type { HostApi } from "../../src/embedded/host/HostApi.ts";
import { isObject, parseJson } from "../../src/shared/core/json.ts";
import type { Viewer } from "../Viewer.ts";

/** What views may have the page do. */
export function makeHostApi(viewer: Viewer): HostApi {
  const apply = (text: string) => viewer.dashboard?.apply(parseJson(text));
  return {
    updateWidgetLayout: (change) => void viewer.dashboard?.moveWidgets(change),
    setGridLines: (isShown, grid) => grid.classList.toggle("viewer-grid-lines", isShown),
    selectWidget(id, onSelected) {
      viewer.choose(id);
      onSelected?.();
    },
    confirm(message, answer) {
      viewer.windows.openDialog({ type: "confirm", message, answer });
    },
    removeWidget(id, onRemoved) {
      viewer.dashboard?.removeWidget(id);
      onRemoved();
    },
    handleWidgetResponse: (response) => viewer.dashboard?.apply(response),
    handleDashboardResponse: ({ responseText }) => apply(responseText),
    openDashboardCallback({ responseText }) {
      const answer = parseJson(responseText);
      if (isObject(answer)) viewer.showDashboard(answer);
    },
    setWidgetLoading: (id) => viewer.dashboard?.findWidget(id)?.setBusy("view", true),
    clearWidgetLoading: (id) => viewer.dashboard?.findWidget(id)?.setBusy("view", false),
    setMainPanelMasked(isMasked) {
      viewer.isMasked = isMasked;
    },
  };
}
