import type { Company } from "../company/company.ts";
import { isEmptyRow } from "../company/query.ts";
import { makeChart } from "./charts/chart.ts";
import { describeColoredRanges } from "./charts/gauge.ts";
import { makeTrellis } from "./charts/trellis.ts";
import type {
  ButtonWidget,
  ContentWidget,
  DataWidget,
  TabWidget,
  WidgetDefinition,
} from "./definition.ts";
import { describeView } from "./describeView.ts";
import { makeMemberFilters } from "./drills/selections.ts";
import { makeGeoData } from "./geo/geoData.ts";
import { hasDateRows, makeDateGrid } from "./grids/dateGrid.ts";
import { listColumnOrder, makeExpandedRows, makeGrid } from "./grids/grid.ts";
import { makeMarkedDatesGrid } from "./grids/markedDatesGrid.ts";
import { addSeriesIds } from "./grids/olderGrid.ts";
import { makeSwappedGrid } from "./grids/swappedGrid.ts";
import { type Fields, toFields } from "./json.ts";
import { readPageSize } from "./sorting.ts";
import { makeWidgetView, queryTotal, type WidgetContext, type WidgetView } from "./WidgetView.ts";

/** A widget as a client receives it. */
export interface WidgetAnswer {
  readonly id: number;
  readonly type: WidgetDefinition["type"];
  readonly isLoaded: boolean;
  readonly [field: string]: unknown;
}

export function isDataWidget(widget: WidgetDefinition): widget is DataWidget {
  return "measures" in widget;
}

/** Describes the widget without its data, which clients request when it becomes visible. */
export function describeUnloadedWidget(widget: WidgetDefinition, parameter: Fields): WidgetAnswer {
  const { id, type, title } = widget;
  const linkedSourceWidgets = isDataWidget(widget) && widget.linkedTo;
  const properties = describeProperties(widget, parameter);
  return {
    id,
    type,
    title,
    isLoaded: false,
    properties,
    ...(linkedSourceWidgets && { linkedSourceWidgets }),
  };
}

/**
 * Describes the widget as a chart or as a grid. This also marks the other mode as outdated, unless the user
 * has only switched between them (`isModeSwitch`).
 */
export function describeDataWidget(
  widget: DataWidget,
  parameter: Fields,
  context: WidgetContext,
  isModeSwitch = false,
): WidgetAnswer {
  const view = makeWidgetView(widget, parameter, context);
  const description = describeView(view);
  const isGrid = readMode(widget, parameter) === "grid";
  const [shownMode, otherMode] = isGrid ? ["gridDirty", "chartDirty"] : ["chartDirty", "gridDirty"];
  return {
    ...describeUnloadedWidget(widget, parameter),
    isLoaded: true,
    canToggleWidget: true,
    [shownMode]: false,
    ...(!isModeSwitch && { [otherMode]: true }),
    coloredRanges: describeColoredRanges(view),
    ...description,
    ...(isGrid ? describeGrid(view, description.context) : describeChart(view)),
    rangeGrid: makeMarkedDatesGrid(view),
    ...widget.replacedFields,
  };
}

function describeChart(view: WidgetView) {
  const { customPage, type } = view.widget;
  if (customPage) {
    const { row } = queryTotal(view, [view.range]);
    return isEmptyRow(row)
      ? { customVisualizationMessage: NO_FIGURES.message }
      : { customVisualizationHTML: customPage.write(view) };
  }
  if (type === "geoWidget") {
    const { row } = queryTotal(view, [view.range]);
    return isEmptyRow(row) ? NO_FIGURES : { geoData: makeGeoData(view) };
  }
  const chart = makeChart(view, type);
  const trellisChart = makeTrellis(view, type);
  return {
    chart,
    ...(trellisChart && { trellisChart }),
    ...(chart.series.every(({ data }) => data.length === 0) && NO_FIGURES),
  };
}

function describeGrid(view: WidgetView, context: object) {
  const isSwapped = view.widget.grid?.isSwapped === true;
  const make = isSwapped ? makeSwappedGrid : hasDateRows(view.widget) ? makeDateGrid : makeGrid;
  const swapGrid = make(view);
  const expanded = "expandedHostCodes" in swapGrid ? swapGrid.expandedHostCodes : [];
  return {
    ...(view.hasOlderGrids ? { grid: addSeriesIds(swapGrid) } : { swapGrid }),
    [view.features.usesMemberList ? "expandedMembers" : "expandedHostCodes"]: expanded,
    context: { ...context, ...(!isSwapped && describeColumnOrder(view)) },
    ...(swapGrid.records.length === 0 && NO_FIGURES),
  };
}

/** Older servers don't send the order of the columns in expanded rows. */
function describeColumnOrder(view: WidgetView) {
  return view.hasOlderGrids ? {} : { columnGroupOrder: listColumnOrder(view) };
}

const NO_FIGURES = { message: "There are no figures for this selection." };

/** Returns only the rows below the one that the user has expanded. */
export function describeExpandedRows(
  widget: DataWidget,
  parameter: Fields,
  context: WidgetContext,
): WidgetAnswer {
  const view = makeWidgetView(widget, parameter, context);
  const { id, type } = widget;
  const expandedGrid = makeExpandedRows(view);
  return { id, type, isLoaded: true, expandedGrid, context: describeColumnOrder(view) };
}

export function describeContentWidget(widget: ContentWidget): WidgetAnswer {
  return { ...describeUnloadedWidget(widget, {}), isLoaded: true };
}

/** `isApplied` means that the dates and filters of the button are active. */
export function describeButton(
  widget: ButtonWidget,
  company: Company,
  isApplied: boolean,
): WidgetAnswer {
  const filters = isApplied ? makeMemberFilters(company, widget.members) : [];
  return {
    ...describeUnloadedWidget(widget, {}),
    isLoaded: true,
    navigationUrl: widget.navigationUrl ?? "",
    properties: {
      ...widget.properties,
      ...(widget.dashboardPath && { dashboardPath: widget.dashboardPath }),
      filtersAreApplied: isApplied,
      appliedFilters: filters.map(({ dimension: { keyId, dimId = -1 } }) => ({ keyId, dimId })),
    },
  };
}

export function describeTabs(widget: TabWidget, titles: ReadonlyMap<number, string>): WidgetAnswer {
  const tabs = widget.tabs.map(({ tabName, widgets, properties = {} }) => ({
    tabName,
    widgets: widgets.map((widgetId) => ({ widgetId, title: titles.get(widgetId) ?? "" })),
    properties,
  }));
  return { ...describeUnloadedWidget(widget, {}), isLoaded: true, tabs, activeTab: 0 };
}

function describeProperties(widget: WidgetDefinition, parameter: Fields) {
  if (!isDataWidget(widget)) {
    return { ...widget.properties, ...("content" in widget && { content: widget.content }) };
  }
  const { grid = {}, customPage } = widget;
  return {
    selectedChartPalette: "Default",
    allowViewerWidgetModeToggling: true,
    showDateIcon: true,
    showFiltersIcon: true,
    columnsGroupedBy: grid.isSwapped ? "firstBy" : "measure",
    rowsGroupedBy: grid.isSwapped ? "measure" : hasDateRows(widget) ? "dateTime" : "firstBy",
    gridPaging: { pageSize: readPageSize(widget, parameter) },
    displayAnyGridSummaryRow: grid.hasAllSummaries ?? false,
    ...(customPage && {
      customVisualizationModeEnabled: true,
      customVisualizationTPL: customPage.name,
      customVisualizationOptions: { showGrid: isGridShownInsteadOfPage(parameter) },
    }),
    ...widget.properties,
    mode: readMode(widget, parameter),
  };
}

/** For widgets with a page of the designer: whether their grid is shown instead of the page. */
function isGridShownInsteadOfPage({ customVisualizationOptions }: Fields): boolean {
  return toFields(customVisualizationOptions).showGrid === true;
}

function readMode(widget: DataWidget, parameter: Fields): string {
  const { mode } = parameter;
  if (widget.customPage) return isGridShownInsteadOfPage(parameter) ? "grid" : "other";
  return mode === "grid" || mode === "chart" ? mode : (widget.mode ?? "chart");
}
