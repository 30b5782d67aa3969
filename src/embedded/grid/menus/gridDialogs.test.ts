import { expect, test, vi } from "vitest";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import {
  openDateFiltersDialog,
  openDateRangeDialog,
  openHighlightingDialog,
} from "./gridDialogs.ts";
import type { MenuContext } from "./menuItems.ts";

const cellHighlightingStyles = [{ id: 7 }];
const widgetRecord = new ViewerRecord({ context: { cellHighlightingStyles } });
const filters = { equivFilter: { value: "1" }, dateFilter: { value: "2" } };
const widgetDashboardRecord = new ViewerRecord({ isSaved: true, ...filters });
const setup = { dateSetupIndex: 0, dateSetupId: "1" };
const look = { coloredRanges: {}, gridMixGradientDisplay: "row" };
const call = {
  grid: { host: { widgetId: 6, widgetRecord } },
  target: { dataIndex: "this_1", header: { ...setup, ...look } },
} as unknown as MenuContext;

test.each([
  [
    openHighlightingDialog,
    ["page", "page", "c-c?", "body"],
    {
      type: "highlightColumnDialog",
      widgetId: 6,
      dataIndex: "this_1",
      cellHighlightingStyles,
      ...look,
    },
  ],
  [
    openDateFiltersDialog,
    ["widget", "widget", "t-t?"],
    { type: "filtersdialog", maxHeight: 500, widgetDashboardRecord, ...filters, ...setup },
  ],
  [
    openDateRangeDialog,
    ["page", "widget", "t-t?", "body"],
    {
      type: "daterangecallout",
      isViewer: false,
      isSavedDashboard: true,
      isNewRange: false,
      ...setup,
    },
  ],
])("%o passes the fields to the host page that its dialog needs", (open, place, about) => {
  const addDialog = vi.fn();
  const holder = (name: string) => ({
    getEl: () => name,
    addDialog: (...[configuration, ...beside]: unknown[]) =>
      addDialog(configuration, name, ...beside),
  });
  vi.stubGlobal("References", {
    getDashboardRecord: () => widgetDashboardRecord,
    getMainPanel: () => holder("page"),
    getComponentByWidgetId: () => holder("widget"),
  });
  open(call);
  expect(addDialog).toHaveBeenCalledExactlyOnceWith({ widgetRecord, ...about }, ...place);
});
