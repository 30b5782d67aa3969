import type { Viewer } from "../Viewer.ts";
import { dateDisplay } from "./dateDisplay.ts";
import { exceptionTools } from "./exceptionTools.ts";
import { filterTools } from "./filterTools.ts";
import { imageTools } from "./imageTools.ts";
import { describeLinking, hasMembers } from "./linkingData.ts";
import { openView, type Tool } from "./Tool.ts";

/** Returns a function that opens one of the page's own dialogs, for the whole dashboard. */
const openOwn =
  (type: string): Tool["open"] =>
  ({ windows }) =>
    void windows.openDialog({ type });

const openForWidget =
  (type: string): Tool["open"] =>
  ({ windows, chosen }) =>
    void windows.openDialog({ type, widgetRecord: chosen?.record }, chosen?.element, "t-t?");

/**
 * The tools in the list. They open all dialogs except those in the menus of grids. `createViewOpener` is for
 * embedded views, the other functions are for the page's own dialogs.
 */
export const tools: readonly Tool[] = [
  {
    title: "Widget Dates",
    group: "widget",
    fits: hasMembers,
    open: openForWidget("daterangecallout"),
  },
  {
    title: "Widget Filters",
    group: "widget",
    fits: hasMembers,
    open: openForWidget("filtersdialog"),
  },
  {
    title: "Widget Dynamic Filter",
    group: "widget",
    fits: hasMembers,
    open: ({ windows, chosenId }) =>
      void windows.openDialog({ type: "dynamicfilterbuilderdialog", widgetId: chosenId }),
  },
  {
    title: "Widget Saved Dynamic Filters",
    group: "widget",
    fits: hasMembers,
    open: openForWidget("savedfilters"),
  },
  dateDisplay,
  ...exceptionTools,
  {
    title: "Edit Content",
    group: "widget",
    fits: ({ type }) => type === "content" || type === "html",
    open: openView("ContentEditorDialog", describeContent, {
      width: 760,
      height: 520,
      isResizable: true,
    }),
  },
  {
    title: "Widget Linking",
    group: "widget",
    fits: hasMembers,
    open: openView("WidgetLinkingView", ({ dashboard, chosenId }) => ({
      dashboardSid: dashboard?.sid,
      widgetId: chosenId,
      widgetLinkingData: dashboard && describeLinking(dashboard),
    })),
  },
  { title: "Dashboard Dates", group: "filters", open: openOwn("daterangecallout") },
  { title: "Dashboard Filters", group: "filters", open: openOwn("filtersdialog") },
  { title: "Dynamic Filter", group: "filters", open: openOwn("dynamicfilterbuilderdialog") },
  { title: "Saved Dynamic Filters", group: "filters", open: openOwn("savedfilters") },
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
    open: openView("DiagnosticsDialog", undefined, { width: 720, height: 420 }),
  },
  ...imageTools,
  { title: "Import from Dashboard", group: "dashboard", open: openOwn("importdashboard") },
  {
    title: "Quick Expressions",
    group: "dashboard",
    open: openView("QuickExpressions", describeExpressions, {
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
    fieldUpdater: (token: string) => messages.tell(token),
  };
}

function describeContent({ chosen, dashboard, server }: Viewer): object {
  const path = dashboard?.pathTo("widgets", String(chosen?.id), "content") ?? "";
  return {
    content: chosen?.record.getPath("properties.content") ?? "",
    onSave: async (content: string) =>
      dashboard?.apply(await server.send(path, { body: { content } })),
  };
}
