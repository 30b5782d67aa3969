import type { ReactElement } from "react";
import type {
  AnalysisType,
  Drop,
  HostApi,
  HostRecord,
  WidgetId,
} from "../../src/embedded/host/HostApi.ts";
import type { WaitingUpload } from "../../src/embedded/image-manager/ImageManagerState.ts";
import { isObject, parseJson, toList } from "../../src/shared/core/json.ts";
import type { LayoutChange } from "../../src/shared/dashboard-grid/WidgetGrid.tsx";
import { findTarget } from "../dashboard/gridTarget.ts";
import type { Viewer } from "../Viewer.ts";
import type { ViewerWindow } from "../windows/ViewerWindow.ts";

/** The functions of the page that views can call. */
export class HostObject implements HostApi {
  readonly #viewer: Viewer;

  constructor(viewer: Viewer) {
    this.#viewer = viewer;
  }

  updateWidgetLayout(change: LayoutChange): void {
    void this.#viewer.dashboard?.moveWidget(change);
  }

  fromTabToTab(_from: Element, _to: Element, ...drop: Drop): void {
    this.#moveToGrid(...drop);
  }

  fromTabToDesktop(_from: Element, ...drop: Drop): void {
    this.#moveToGrid(...drop);
  }

  fromDesktopToTab(_to: Element, ...drop: Drop): void {
    this.#moveToGrid(...drop);
  }

  #moveToGrid(...[change, item, event, wrapper, ...grab]: Drop): void {
    const { dashboard } = this.#viewer;
    if (!dashboard) return;
    const target = findTarget(dashboard, item, event, wrapper, grab);
    void dashboard.moveToGrid(change, item, target);
  }

  setGridLines(isShown: boolean, grid: HTMLElement): void {
    grid.classList.toggle("viewer-grid-lines", isShown);
  }

  selectWidget(id?: WidgetId, onSelected?: () => void): void {
    const viewer = this.#viewer;
    viewer.choose(id);
    // In the quick actions, users can select a widget that is not visible.
    if (viewer.quickActions.isOpen) viewer.goToChosen();
    onSelected?.();
  }

  async removeWidget(id: WidgetId, onRemoved: () => void): Promise<void> {
    if (await this.#viewer.dashboard?.removeWidget(id)) onRemoved();
  }

  clearWorkspace(): void {
    void this.#viewer.dashboard?.clear();
  }

  handleWidgetResponse(answer: unknown): void {
    this.#viewer.dashboard?.apply(answer);
  }

  handleDashboardResponse({ responseText }: { readonly responseText: string }): void {
    this.#viewer.dashboard?.apply(parseJson(responseText));
  }

  openDashboardCallback({ responseText }: { readonly responseText: string }): void {
    const answer = parseJson(responseText);
    if (isObject(answer)) this.#viewer.showDashboard(answer);
  }

  setWidgetLoading(id: WidgetId): void {
    this.#viewer.dashboard?.findWidget(id)?.loading.begin("view");
  }

  clearWidgetLoading(id: WidgetId): void {
    this.#viewer.dashboard?.findWidget(id)?.loading.end("view");
  }

  setMainPanelMasked(isMasked: boolean): void {
    this.#viewer.isMasked = isMasked;
  }

  getAnalysisSectionWidgetTypes(widgetType: string): readonly AnalysisType[] {
    const types = this.#viewer.session.get("widgetTypes");
    return toList<AnalysisType>(types).filter(
      (type) => type.widgetType.toLowerCase() !== widgetType.toLowerCase(),
    );
  }

  changeWidgetType(widgetType: string, id: WidgetId): void {
    const { dashboard } = this.#viewer;
    const path = dashboard?.pathTo("widgets", String(id), "type");
    if (path) void dashboard?.change(path, { widgetType }, dashboard.findWidget(id));
  }

  updateWidgetProperty(change: { readonly widgetId: WidgetId; readonly properties: object }): void {
    const { widgetId } = change;
    const properties = JSON.stringify(change.properties);
    void this.#viewer.dashboard?.handle({ action: "updateWidgetContext", widgetId, properties });
  }

  spawnRenameImageDialog(
    imageNode: WaitingUpload,
    onRenamed: (answers: readonly object[]) => void,
  ): void {
    const { windows } = this.#viewer;
    const { createView, dialogs } = EmbeddedViews;
    const opener = windows.top?.getEl();
    windows
      .createWindow((hostContainer) =>
        createView(dialogs.ImageManagerRenameView, { hostContainer, imageNode, onRenamed }),
      )
      .showBy(opener, "c-c?");
  }

  onMultiSortRequested(widgetId: WidgetId, dashboardSid: string, gridData: object): void {
    const { createView, states, dialogs } = EmbeddedViews;
    this.#open(420, (hostContainer) => {
      const about = { hostContainer, dashboardSid, widgetId };
      return createView(
        states.MultiSortState,
        { gridData },
        createView(dialogs.MultiSortView, about),
      );
    });
  }

  spawnTemporalOverrideDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    dashboardSid: string,
  ): void {
    const { createView, dialogs } = EmbeddedViews;
    const about = { widgetRecord, dataIndex, dashboardSid };
    this.#open(300, (hostContainer) =>
      createView(dialogs.TemporalOverrideView, { ...about, hostContainer }),
    );
  }

  spawnSparklineSetupDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    dashboardSid: string,
    sparkLineOptions?: object,
  ): void {
    const { createView, dialogs } = EmbeddedViews;
    const about = { widgetRecord, dataIndex, dashboardSid, sparkLineOptions };
    this.#open(420, ({ close: onClose }) =>
      createView(dialogs.SparklineSetupDialog, { ...about, onClose }),
    );
  }

  #open(width: number, drawView: (hostContainer: ViewerWindow) => ReactElement): void {
    const { windows, chosen } = this.#viewer;
    windows.createWindow(drawView, { width }).showBy(chosen?.element, "t-t?");
  }
}
