import { composeChart } from "../../shared/charts/composeChart.ts";
import type { App } from "../app/App.ts";
import { ChartContent } from "../chart-widgets/ChartContent.ts";
import { chartKinds } from "../chart-widgets/preparation/chartKinds.ts";
import { GridContent } from "../grid-widgets/GridContent.ts";
import { listBreadcrumbItems } from "../interaction/path/breadcrumb.ts";
import { readTooltipData } from "../interaction/widget/tooltipData.ts";
import { viewOf } from "../widgets/viewOf.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Dashboard } from "./Dashboard.ts";
import { waitForAnswers } from "./dashboardFixture.ts";

const measure = (text: string) => 6 * text.length;

/** Loads all widgets of the open dashboard, and returns what the user sees in them. */
export async function readShownWidgets({ dashboards }: App) {
  const dashboard = dashboards.current;
  if (!dashboard) throw new Error("There is no open dashboard.");
  for (const widget of dashboard.widgets)
    if (!widget.isLoaded) await dashboard.reloadFailedWidget(widget);
  await waitForAnswers();
  const { filterSummary, isOffline, title, widgets } = dashboard;
  const shown = widgets.map((widget) => readShownWidget(dashboard, widget));
  return { title, isOffline, filterSummary, widgets: shown };
}

/**
 * Like `readShownWidgets`, but without everything that may differ although the figures are the same, such as
 * the name of a copy.
 */
export async function readShownFigures(app: App) {
  const { filterSummary, widgets } = await readShownWidgets(app);
  const { contentOf, widgets: present = [] } = app.dashboards.current ?? {};
  return {
    filterSummary,
    widgets: widgets.map((shown, index) => {
      // If a widget has no figures, servers need not send more than its title.
      if (typeof shown.view === "string") return shown.title;
      const widget = present[index];
      if (!("shapes" in shown && widget)) return shown;
      const { figuresByPosition, kind } = contentOf?.(widget, ChartContent) ?? {};
      // A pie chart draws the tapped slice in another way.
      const shapes = kind === chartKinds.mix ? undefined : shown.shapes;
      return { ...shown, shapes, figures: figuresByPosition };
    }),
  };
}

function readShownWidget(dashboard: Dashboard, widget: Widget) {
  const { message, title, tooltipData } = widget;
  // After a failure, a message replaces the old figures.
  const hasFailed = typeof dashboard.loadStateOf(widget) === "object";
  const view = hasFailed ? "failure" : viewOf(widget);
  const path = listBreadcrumbItems(widget, dashboard).map(({ text }) => text);
  const dates = readTooltipData(tooltipData)?.dateRanges;
  const frame = { title, message, path, dates, view };
  if (typeof view === "string") return frame;
  if (view.view === "grid") return { ...frame, ...readShownGrid(dashboard, widget) };
  return widget.chart ? { ...frame, ...readShownChart(dashboard, widget) } : frame;
}

function readShownChart(dashboard: Dashboard, widget: Widget) {
  const chart = dashboard.contentOf(widget, ChartContent);
  chart.resize(600, 400);
  const { drawingInput, legend } = chart;
  return { legend, shapes: drawingInput && composeChart({ ...drawingInput, measure }).shapes };
}

function readShownGrid(dashboard: Dashboard, widget: Widget) {
  const grid = dashboard.contentOf(widget, GridContent);
  grid.measureText = measure;
  grid.resize({ width: 2000, height: 4000 });
  const { layout } = grid;
  const columns = [...(layout.locked?.columns ?? []), ...layout.main.columns];
  const fields = columns.map(({ dataIndex = "" }) => dataIndex);
  const cells = [...layout.rows.pinned, ...layout.rows.main].map((row) =>
    fields.map((field) => row[field]),
  );
  return { fields, cells };
}
