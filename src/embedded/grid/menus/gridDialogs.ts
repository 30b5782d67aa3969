import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { createDialog } from "../../host/dialogs.ts";
import { isSameId } from "../../host/HostApi.ts";
import {
  dashboardOpenCheck,
  dashboardRecord,
  getSid,
  isViewMode,
  mainPanel,
} from "../../host/page.ts";
import { throwRefusal } from "../../host/request.ts";
import { widgetComponentOf } from "../../host/widgets.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
import type { MenuCall } from "./menuItems.ts";

/*
 * The dialogs that the menus of a grid open. A new dialog must be a view of this project, opened with
 * `createDialog`. Dialogs with a `type` belong to the host page. It depends on these types and on the names
 * of the other fields, so don't change or add any.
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

/** Opens the filters that only apply to the figures of certain dates. */
export function openDateFilters({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const dashboard = dashboardRecord();
  const { dateSetupIndex, dateSetupId } = target.header;
  const component = widgetComponentOf(widgetId);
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

export function openDateRange({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  mainPanel()?.addDialog?.(
    {
      type: "daterangecallout",
      widgetRecord,
      isViewer: isViewMode(),
      isSavedDashboard: dashboardRecord()?.get("isSaved"),
      dateSetupIndex,
      dateSetupId,
      isNewRange: false,
    },
    widgetComponentOf(widgetId)?.getEl?.(),
    "t-t?",
    "body",
  );
}

export function openHeaderCustomization({ grid, target }: MenuCall): void {
  const { widgetId, widgetRecord } = grid.host;
  const { dateSetupIndex, dateSetupId } = target.header;
  const setups = toList<JsonObject>(widgetRecord.getPath("context.dateSetupInfos"));
  const setup = setups.find(({ id }) => isSameId(id, dateSetupId));
  const isOpen = dashboardOpenCheck();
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
    // This error keeps the dialog open, which then shows the reason.
    if (!isSaved) throwRefusal(isOpen() ? reason : getResourceText("DASHBOARD_LEFT"));
  };
  const dialog = createDialog(
    "HeaderCustomizationDialog",
    {
      hostContainer: { onCalloutCancel: () => dialog?.close() },
      // Some host pages have only one dialog for all widgets. This id tells them to which widget it belongs.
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
  dialog?.showBy(widgetComponentOf(widgetId)?.getEl?.(), "tl-tl?");
}
