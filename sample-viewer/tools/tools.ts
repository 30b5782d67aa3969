import type { Viewer } from "../Viewer.ts";
import { dateDisplayTool } from "./dateDisplayTool.ts";
import { describeWidgetLinks, hasMembers } from "./describeWidgetLinks.ts";
import { exceptionTools } from "./exceptionTools.ts";
import { filterTools } from "./filterTools.ts";
import { imageTools } from "./imageTools.ts";
import { createViewOpener, type Tool } from "./Tool.ts";

/** Returns a function that opens one of the page's own dialogs, for the whole dashboard. */
const createDialogOpener =
  (type: string): Tool["open"] =>
  ({ windows }) =>
    void windows.openDialog({ type });

const createWidgetDialogOpener =
  (type: string): Tool["open"] =>
  ({ windows, selectedWidget }) =>
    void windows.openDialog(
      { type, widgetRecord: selectedWidget?.record },
      selectedWidget?.element,
      "t-t?",
    );

/**
 * The tools in the list. They open all dialogs except those in the menus of grids. `createViewOpener` is for
 * embedded views, the other functions are for the page's own dialogs.
 */
export const tools: readonly Tool[] = [
  {
    title: "Widget Dates",
    group: "widget",
    isUsable: hasMembers,
    open: createWidgetDialogOpener("daterangecallout"),
  },
  {
    title: "Widget Filters",
    group: "widget",
    isUsable: hasMembers,
    open: createWidgetDialogOpener("filtersdialog"),
  },
  {
    title: "Widget Dynamic Filter",
    group: "widget",
    isUsable: hasMembers,
    open: ({ windows, selectedId }) =>
      void windows.openDialog({ type: "dynamicfilterbuilderdialog", widgetId: selectedId }),
  },
  {
    title: "Widget Saved Dynamic Filters",
    group: "widget",
    isUsable: hasMembers,
    open: createWidgetDialogOpener("savedfilters"),
  },
  dateDisplayTool,
  ...exceptionTools,
  {
    title: "Edit Content",
    group: "widget",
    isUsable: ({ type }) => type === "content" || type === "html",
    open: createViewOpener("ContentEditorDialog", describeContent, {
      width: 760,
      height: 520,
      isResizable: true,
    }),
  },
  {
    title: "Widget Linking",
    group: "widget",
    isUsable: hasMembers,
    open: createViewOpener("WidgetLinkingView", ({ dashboard, selectedId }) => ({
      dashboardSid: dashboard?.sid,
      widgetId: selectedId,
      widgetLinkingData: dashboard && describeWidgetLinks(dashboard),
    })),
  },
  { title: "Dashboard Dates", group: "filters", open: createDialogOpener("daterangecallout") },
  { title: "Dashboard Filters", group: "filters", open: createDialogOpener("filtersdialog") },
  {
    title: "Dynamic Filter",
    group: "filters",
    open: createDialogOpener("dynamicfilterbuilderdialog"),
  },
  { title: "Saved Dynamic Filters", group: "filters", open: createDialogOpener("savedfilters") },
  ...filterTools,
  {
    title: "Compare Regions with Plan",
    group: "dashboard",
    open: ({ quickActions }) =>
      quickActions.open({
        key: "BUILD_WIDGET",
        subKey: "comparative",
        profile: "regions",
        measures: ["Plan"],
        groupBys: [{ keyName: "Store", dimName: "Region" }],
      }),
  },
  {
    title: "Add Units to Compared Regions",
    group: "dashboard",
    open: ({ quickActions }) =>
      quickActions.open({ key: "ADD_MEASURE", profile: "regions", measures: ["Units"] }),
  },
  {
    title: "Diagnostics",
    group: "dashboard",
    open: createViewOpener("DiagnosticsDialog", undefined, { width: 720, height: 420 }),
  },
  ...imageTools,
  {
    title: "Import from Dashboard",
    group: "dashboard",
    open: createDialogOpener("importdashboard"),
  },
  {
    title: "Quick Expressions",
    group: "dashboard",
    open: createViewOpener("QuickExpressions", describeExpressions, {
      width: 300,
      height: 320,
      // This view has no button to close it.
      closesOnMask: true,
    }),
  },
];

/**
 * The expressions are meant for the text of a notification. This page has no such text, so it shows in a
 * message what would be inserted.
 */
function describeExpressions({ messages }: Viewer): object {
  return {
    data: ["dashboardName", "widgetName", "memberName", "value", "date"],
    fieldUpdater: (token: string) => messages.showInfo(token),
  };
}

function describeContent({ selectedWidget, dashboard, server }: Viewer): object {
  const path = dashboard?.getRequestPath("widgets", String(selectedWidget?.id), "content") ?? "";
  return {
    content: selectedWidget?.record.getPath("properties.content") ?? "",
    onSave: async (content: string) =>
      dashboard?.applyAnswer(await server.fetchData(path, { body: { content } })),
  };
}
