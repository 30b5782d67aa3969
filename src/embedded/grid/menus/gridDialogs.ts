import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { createDialog } from "../../host/dialogs.ts";
import { isSameId } from "../../host/HostApi.ts";
import {
  getDashboardRecord,
  getMainPanel,
  getSid,
  isViewMode,
  makeDashboardOpenCheck,
} from "../../host/page.ts";
import { throwRefusal } from "../../host/request.ts";
import { findWidgetComponent } from "../../host/widgets.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
import type { MenuContext } from "./menuItems.ts";

/*
 * The dialogs that the menus of a grid open. A new dialog must be a view of this project, opened with
 * `createDialog`. Dialogs with a `type` belong to the host page. It depends on these types and on the names
 * of the other fields, so don't change or add any.
 */

export function openHighlightingDialog({ grid, target }: MenuContext): void {
  const { widgetId, widgetRecord } = grid.host;
  const panel = getMainPanel();
  panel?.addDialog?.(
    {
      type: "highlightColumnDialog",
      widgetId,
      widgetRecord,
      dataIndex: target.dataIndex,
      coloredRanges: target.header.coloredRanges,
      cellHighlightingStyles: widgetRecord.getPath("context.cellHighlightingStyles"),
      gridMixGradientDisplay: target.header.gridMixGradientDisplay,
    },
    panel.getEl?.(),
    "c-c?",
    "body",
  );
}

export function openPrecisionDialog({ grid, target, button }: MenuContext): void {
  const dialog = createDialog(
    "GridPrecisionDialog",
    {
      dataIndex: target.dataIndex,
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
  dialog?.showBy(button, "tl-tl?");
}

/** Opens the host page's dialog for filters that only apply to the columns with certain dates. */
export function openDateFiltersDialog({ grid, target }: MenuContext): void {
  const { widgetId, widgetRecord } = grid.host;
  const dashboard = getDashboardRecord();
  const { dateSetupIndex, dateSetupId } = target.header;
  const component = findWidgetComponent(widgetId);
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

export function openDateRangeDialog({ grid, target }: MenuContext): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  getMainPanel()?.addDialog?.(
    {
      type: "daterangecallout",
      widgetRecord,
      isViewer: isViewMode(),
      isSavedDashboard: getDashboardRecord()?.get("isSaved"),
      dateSetupIndex,
      dateSetupId,
      isNewRange: false,
    },
    findWidgetComponent(widgetId)?.getEl?.(),
    "t-t?",
    "body",
  );
}

export function openHeaderCustomizationDialog({ grid, target }: MenuContext): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  const setups = toList<JsonObject>(widgetRecord.getPath("context.dateSetupInfos"));
  const setup = setups.find(({ id }) => isSameId(id, dateSetupId));
  const isOpen = makeDashboardOpenCheck();
  const save = async (index: number, configuration: object): Promise<void> => {
    const fields = {
      dateSetupIndex: index,
      widgetType: widgetRecord.get("type"),
      customHeaderConfiguration: JSON.stringify(configuration),
    };
    let reason = getResourceText("UNEXPECTED_UNKNOWN_ERROR");
    const explain = (message: string) => {
      reason = message;
    };
    const options = { action: "setCustomDateHeader", explain };
    const isSaved = isOpen() && (await changeGrid(grid, fields, options));
    // If saving fails, the dialog stays open and shows the message of this error.
    if (!isSaved) throwRefusal(isOpen() ? reason : getResourceText("DASHBOARD_LEFT"));
  };
  const dialog = createDialog(
    "HeaderCustomizationDialog",
    {
      hostContainer: { onCalloutCancel: () => dialog?.close() },
      // Some host pages have only one such dialog for all widgets. This id tells them to which widget it
      // belongs.
      widgetId,
      previousCustomHeaderConfig: toObject(setup).customHeaderConfiguration ?? null,
      dateSetupIndex,
      dateSetupId,
      appliedFilters: widgetRecord.get("filters"),
      onSave: save,
    },
    // `closesOnMask` is not set, because a click beside the dialog would discard what the user has typed.
    { width: 300, height: 465, isResizable: true },
  );
  dialog?.showBy(findWidgetComponent(widgetId)?.getEl?.(), "tl-tl?");
}
