import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { isAfterFirstPage } from "../../chart-widgets/readWidgetChart.ts";
import { findMenuItems } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import {
  createBatchUpdateFields,
  propertiesUpdateAction,
} from "../../widget-dialogs/settings/createBatchUpdateFields.ts";
import { hasGrid } from "../../widgets/viewOf.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { listMenuItems, type MenuContext, type MenuItemId } from "./menuItems.ts";

/** Requests all data of the widget, except its filters. */
const ALL_WIDGET_DATA = { fullWidgetRefresh: true, includeFilters: false };

export class WidgetMenu {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #openedWidget: Widget;

  constructor(app: App, dashboard: Dashboard, widget: Widget) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#openedWidget = widget;
    observeFields(this);
  }

  get items(): ReturnType<typeof listMenuItems> {
    return listMenuItems(this.#currentWidget, this.#context);
  }

  async runItem(id: MenuItemId): Promise<void> {
    const { layout } = this.#dashboard;
    if (id === "restore") layout.restoreNormalSize();
    else if (id === "maximize") layout.maximizeWidget(this.#currentWidget);
    else if (id === "explore") void this.#app.dashboards.exploreWidget(this.#currentWidget);
    else if (id === "grid" || id === "chart") await this.#switchMode(id);
    else await this.#switchCustomView(id);
  }

  get #currentWidget(): Widget {
    return this.#dashboard.findCurrentWidget(this.#openedWidget);
  }

  get #context(): MenuContext {
    const { disabledActions, isReadOnly, layout } = this.#dashboard;
    const widget = this.#currentWidget;
    return {
      isReadOnly,
      canExplore: this.#canExplore,
      canMaximize: layout.canMaximize,
      isMaximized: layout.pageFillingWidgets.includes(widget),
      disabled: disabledActions,
    };
  }

  get #canExplore(): boolean {
    const { features, isExplored } = this.#dashboard;
    const { isExplorer = false, widgetTypeConfigs = {} } = this.#app.session.response ?? {};
    const path = "actionMenu.exploreMode";
    const items = findMenuItems(widgetTypeConfigs, this.#currentWidget.kind, path);
    return features.hasFeature("exploreMode") && !isExplored && isExplorer && items.length > 0;
  }

  /**
   * Switches between chart and grid. This happens at once if the data is already loaded, and otherwise when
   * the answer arrives. Also waits while another request is running, because its answer could switch the
   * widget back.
   */
  async #switchMode(mode: "grid" | "chart"): Promise<void> {
    const { isOffline, hasPendingUpdates, parameters, saveToHistory, update } = this.#dashboard;
    if (isUpToDate(this.#currentWidget, mode, isOffline) && !hasPendingUpdates()) {
      parameters.updateWidgetParameter(this.#currentWidget.id, "mode", mode);
      setWidgetMode(this.#currentWidget, mode);
      saveToHistory();
      return;
    }
    const isDone = await update(this.#currentWidget, {
      parameters: { mode },
      fields: ALL_WIDGET_DATA,
    });
    // Some servers don't send the new mode (strict: `leaveOutMode`), so set it here.
    if (isDone && hasDataFor(this.#currentWidget, mode)) setWidgetMode(this.#currentWidget, mode);
  }

  async #switchCustomView(view: "customview" | "customviewgrid"): Promise<void> {
    const { customVisualizationOptions: options } = this.#currentWidget.properties ?? {};
    const customVisualizationOptions = { ...options, showGrid: view === "customviewgrid" };
    await this.#dashboard.update(this.#currentWidget, {
      parameters: { customVisualizationOptions },
      fields: {
        ...ALL_WIDGET_DATA,
        ...createBatchUpdateFields(propertiesUpdateAction({ customVisualizationOptions })),
      },
    });
  }
}

function setWidgetMode(widget: Widget, mode: "grid" | "chart"): void {
  widget.properties = { ...widget.properties, mode };
}

function hasDataFor(widget: Widget, mode: "grid" | "chart"): boolean {
  return mode === "grid" ? hasGrid(widget) : (widget.chart ?? widget.geoData) !== undefined;
}

/**
 * Whether the chart or grid can be shown without a request. Some servers don't send whether its data is
 * outdated (strict: `leaveOutDirtyFlags`). Then, the client must assume that it is.
 */
function isUpToDate(widget: Widget, mode: "grid" | "chart", isOffline: boolean): boolean {
  const isDirty = (mode === "chart" ? widget.chartDirty : widget.gridDirty) ?? !isOffline;
  // After a search, the chart may show a later page. Only a request returns it to the first one.
  const isAtLaterPage =
    !isOffline && mode === "chart" && isAfterFirstPage(widget.copyChartSettings()?.paging);
  return hasDataFor(widget, mode) && !isDirty && !isAtLaterPage;
}
