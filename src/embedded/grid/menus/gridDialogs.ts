import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { createDialog } from "../../host/dialogs.ts";
import { isSameId } from "../../host/HostApi.ts";
import { dashboardRecord, getSid, isViewing, mainPanel, watchDashboard } from "../../host/page.ts";
import { refuse } from "../../host/request.ts";
import { componentOf } from "../../host/widgets.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
import type { MenuCall } from "./menuItems.ts";

/*
 * The windows to which the menus of a grid lead. A new one is a view of ours: `createDialog` puts it into
 * a window of the page. Those that are opened by a `type` are the page's own. Pages know these types
 * and the names of what comes with them, so they stay as they are, and none is added.
 */

export function openHighlighting({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const panel = mainPanel();
  panel?.addDialog?.(
    {
      type: "highlightColumnDialog",
      widgetId,
      widgetRecord,
      dataIndex: target.field,
      coloredRanges: target.header.coloredRanges,
      cellHighlightingStyles: widgetRecord.getPath("context.cellHighlightingStyles"),
      gridMixGradientDisplay: target.header.gridMixGradientDisplay,
    },
    panel.getEl?.(),
    "c-c?",
    "body",
  );
}

export function openPrecision({ grid, target, beside }: MenuCall): void {
  const dialog = createDialog(
    "GridPrecisionDialog",
    {
      dataIndex: target.field,
      widgetId: grid.host.widgetId,
      dashboardSid: getSid(),
      getParentContainer: () => dialog,
    },
    {
      width: 300,
      height: 110,
      className: "precision-grid-window",
      isResizable: true,
      closesOnMask: true,
    },
  );
  dialog?.showBy(beside, "tl-tl?");
}

/** By what the figures of some dates alone are filtered. */
export function openDateFilters({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const dashboard = dashboardRecord();
  const { dateSetupIndex, dateSetupId } = target.header;
  const component = componentOf(widgetId);
  component?.addDialog?.(
    {
      type: "filtersdialog",
      maxHeight: 500,
      widgetRecord,
      widgetDashboardRecord: dashboard,
      equivFilter: dashboard?.get("equivFilter"),
      dateFilter: dashboard?.get("dateFilter"),
      dateSetupIndex,
      dateSetupId,
    },
    component.getEl?.(),
    "t-t?",
  );
}

export function openDates({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  mainPanel()?.addDialog?.(
    {
      type: "daterangecallout",
      widgetRecord,
      isViewer: isViewing(),
      isSavedDashboard: dashboardRecord()?.get("isSaved"),
      dateSetupIndex,
      dateSetupId,
      isNewRange: false,
    },
    componentOf(widgetId)?.getEl?.(),
    "t-t?",
    "body",
  );
}

export function openHeader({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  const setups = toList<JsonObject>(widgetRecord.getPath("context.dateSetupInfos"));
  const setup = setups.find(({ id }) => isSameId(id, dateSetupId));
  const isOpen = watchDashboard();
  const save = async (index: number, configuration: object): Promise<void> => {
    const fields = {
      dateSetupIndex: index,
      widgetType: widgetRecord.get("type"),
      customHeaderConfiguration: JSON.stringify(configuration),
    };
    let reason = getResourceText("UNEXPECTED_UNKNOWN_ERROR");
    const explain = (given: string) => {
      reason = given;
    };
    const options = { action: "setCustomDateHeader", explain };
    const isSaved = isOpen() && (await changeGrid(grid, fields, options));
    // The window stays open, and says why.
    if (!isSaved) refuse(isOpen() ? reason : getResourceText("DASHBOARD_LEFT"));
  };
  const dialog = createDialog(
    "HeaderCustomizationDialog",
    {
      hostContainer: { onCalloutCancel: () => dialog?.close() },
      // Tells it from that of another widget, where the page has one window for all.
      widgetId,
      previousCustomHeaderConfig: toObject(setup).customHeaderConfiguration ?? null,
      dateSetupIndex,
      dateSetupId,
      appliedFilters: widgetRecord.get("filters"),
      onSave: save,
    },
    // A click beside it would lose what was written.
    { width: 300, height: 465, isResizable: true },
  );
  dialog?.showBy(componentOf(widgetId)?.getEl?.(), "tl-tl?");
}
