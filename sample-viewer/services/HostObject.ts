import type { ReactElement } from "react";
import type {
  AnalysisType,
  DropDetails,
  HostApi,
  HostRecord,
  WidgetId,
} from "../../src/embedded/host/HostApi.ts";
import type { ConflictingUpload } from "../../src/embedded/image-manager/ServerImageLibrary.ts";
import { isObject, parseJson, toList } from "../../src/shared/core/json.ts";
import type { LayoutChange } from "../../src/shared/dashboard-grid/WidgetGrid.tsx";
import { findDropTarget } from "../dashboard/DropTarget.ts";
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

  fromTabToTab(_from: Element, _to: Element, ...drop: DropDetails): void {
    this.#moveToGrid(...drop);
  }

  fromTabToDesktop(_from: Element, ...drop: DropDetails): void {
    this.#moveToGrid(...drop);
  }

  fromDesktopToTab(_to: Element, ...drop: DropDetails): void {
    this.#moveToGrid(...drop);
  }

  #moveToGrid(...[change, item, event, wrapper, ...grab]: DropDetails): void {
    const { dashboard } = this.#viewer;
    if (!dashboard) return;
    const target = findDropTarget(dashboard, item, event, wrapper, grab);
    void dashboard.moveWidgetToGrid(change, item, target);
  }

  setGridLines(isShown: boolean, grid: HTMLElement): void {
    grid.classList.toggle("viewer-grid-lines", isShown);
  }

  selectWidget(id?: WidgetId, onSelected?: () => void): void {
    const viewer = this.#viewer;
    viewer.selectWidget(id);
    // In the quick actions, users can select a widget that is not visible.
    if (viewer.quickActions.isOpen) viewer.showSelectedWidget();
    onSelected?.();
  }

  async removeWidget(id: WidgetId, onRemoved: () => void): Promise<void> {
    if (await this.#viewer.dashboard?.removeWidget(id)) onRemoved();
  }

  clearWorkspace(): void {
    void this.#viewer.dashboard?.removeAllWidgets();
  }

  handleWidgetResponse(answer: unknown): void {
    this.#viewer.dashboard?.applyAnswer(answer);
  }

  handleDashboardResponse({ responseText }: { readonly responseText: string }): void {
    this.#viewer.dashboard?.applyAnswer(parseJson(responseText));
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
    this.#viewer.isBlockedByView = isMasked;
  }

  getAnalysisSectionWidgetTypes(widgetType: string): readonly AnalysisType[] {
    const types = this.#viewer.session.get("widgetTypes");
    return toList<AnalysisType>(types).filter(
      (type) => type.widgetType.toLowerCase() !== widgetType.toLowerCase(),
    );
  }

  changeWidgetType(widgetType: string, id: WidgetId): void {
    const { dashboard } = this.#viewer;
    const path = dashboard?.getRequestPath("widgets", String(id), "type");
    if (path) void dashboard?.requestChange(path, { widgetType }, dashboard.findWidget(id));
  }

  updateWidgetProperty(change: { readonly widgetId: WidgetId; readonly properties: object }): void {
    const { widgetId } = change;
    const properties = JSON.stringify(change.properties);
    void this.#viewer.dashboard?.sendAction({
      action: "updateWidgetContext",
      widgetId,
      properties,
    });
  }

  spawnRenameImageDialog(
    imageNode: ConflictingUpload,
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
    this.#openBesideWidget(420, (hostContainer) => {
      const properties = { hostContainer, dashboardSid, widgetId };
      return createView(
        states.MultiSortState,
        { gridData },
        createView(dialogs.MultiSortView, properties),
      );
    });
  }

  spawnTemporalOverrideDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    dashboardSid: string,
  ): void {
    const { createView, dialogs } = EmbeddedViews;
    const properties = { widgetRecord, dataIndex, dashboardSid };
    this.#openBesideWidget(300, (hostContainer) =>
      createView(dialogs.TemporalOverrideView, { ...properties, hostContainer }),
    );
  }

  spawnSparklineSetupDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    dashboardSid: string,
    sparkLineOptions?: object,
  ): void {
    const { createView, dialogs } = EmbeddedViews;
    const properties = { widgetRecord, dataIndex, dashboardSid, sparkLineOptions };
    this.#openBesideWidget(420, ({ close: onClose }) =>
      createView(dialogs.SparklineSetupDialog, { ...properties, onClose }),
    );
  }

  #openBesideWidget(width: number, drawView: (hostContainer: ViewerWindow) => ReactElement): void {
    const { windows, selectedWidget } = this.#viewer;
    windows.createWindow(drawView, { width }).showBy(selectedWidget?.element, "t-t?");
  }
}
