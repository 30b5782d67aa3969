import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import { isLaterPage } from "../../chart-widgets/readWidgetChart.ts";
import { findMenuItems } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import {
  batchUpdateFields,
  propertiesUpdate,
} from "../../widget-dialogs/settings/batchUpdateFields.ts";
import { hasGrid } from "../../widgets/viewOf.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { listMenuItems, type MenuItemId, type MenuSituation } from "./menuItems.ts";

/** Requests all data of the widget, except its filters. */
const WHOLE_WIDGET = { fullWidgetRefresh: true, includeFilters: false };

export class WidgetMenu {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #opened: Widget;

  constructor(app: App, dashboard: Dashboard, widget: Widget) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#opened = widget;
    observeFields(this);
  }

  get items(): ReturnType<typeof listMenuItems> {
    return listMenuItems(this.#widget, this.#situation);
  }

  async onItemTapped(id: MenuItemId): Promise<void> {
    const { layout } = this.#dashboard;
    if (id === "restore") layout.restore();
    else if (id === "maximize") layout.fillPage(this.#widget);
    else if (id === "explore") void this.#app.dashboards.exploreWidget(this.#widget);
    else if (id === "grid" || id === "chart") await this.#onModeItemTap(id);
    else await this.#onCustomViewModeTapped(id);
  }

  get #widget(): Widget {
    return this.#dashboard.findCurrentWidget(this.#opened);
  }

  get #situation(): MenuSituation {
    const { description, disabled, isReadOnly, layout } = this.#dashboard;
    const widget = this.#widget;
    return {
      isReadOnly,
      currentMode: description.currentMode,
      canExplore: this.#canExplore,
      canMaximize: layout.canMaximize,
      isMaximized: layout.filling.includes(widget),
      disabled,
    };
  }

  get #canExplore(): boolean {
    const { features } = this.#dashboard;
    const { isExplorer = false, widgetTypeConfigs = {} } = this.#app.session.response ?? {};
    const path = "actionMenu.exploreMode";
    const items = findMenuItems(widgetTypeConfigs, this.#widget.kind, path);
    return features.hasFeature("exploreMode") && isExplorer && items.length > 0;
  }

  /**
   * Switches at once if the data is already loaded. Otherwise, the widget keeps its mode until the answer
   * arrives. It also waits while another request is running, because that answer could switch the mode back.
   */
  async #onModeItemTap(mode: "grid" | "chart"): Promise<void> {
    const { isOffline, hasPendingUpdates, parameters, saveToHistory, update } = this.#dashboard;
    if (isUpToDate(this.#widget, mode, isOffline) && !hasPendingUpdates()) {
      parameters.updateWidgetParameter(this.#widget.id, "mode", mode);
      setMode(this.#widget, mode);
      saveToHistory();
      return;
    }
    const isDone = await update(this.#widget, { parameters: { mode }, fields: WHOLE_WIDGET });
    // Some servers don't send the mode (strict: `leaveOutMode`).
    if (isDone && hasDataFor(this.#widget, mode)) setMode(this.#widget, mode);
  }

  async #onCustomViewModeTapped(view: "customview" | "customviewgrid"): Promise<void> {
    const { customVisualizationOptions: options } = this.#widget.properties ?? {};
    const customVisualizationOptions = { ...options, showGrid: view === "customviewgrid" };
    await this.#dashboard.update(this.#widget, {
      parameters: { customVisualizationOptions },
      fields: {
        ...WHOLE_WIDGET,
        ...batchUpdateFields(propertiesUpdate({ customVisualizationOptions })),
      },
    });
  }
}

function setMode(widget: Widget, mode: "grid" | "chart"): void {
  widget.properties = { ...widget.properties, mode };
}

function hasDataFor(widget: Widget, mode: "grid" | "chart"): boolean {
  return mode === "grid" ? hasGrid(widget) : (widget.chart ?? widget.geoData) !== undefined;
}

/**
 * Whether the chart or grid can be shown without a request. Some servers don't say whether its data is
 * outdated (strict: `leaveOutAge`), so the client must assume that it is.
 */
function isUpToDate(widget: Widget, mode: "grid" | "chart", isOffline: boolean): boolean {
  const isDirty = (mode === "chart" ? widget.chartDirty : widget.gridDirty) ?? !isOffline;
  // After a search, the chart may be at a later page. Only a request returns it to the first one.
  const isLedAway = !isOffline && mode === "chart" && isLaterPage(widget.getWidgetInfo()?.paging);
  return hasDataFor(widget, mode) && !isDirty && !isLedAway;
}
