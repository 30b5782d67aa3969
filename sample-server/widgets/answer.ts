import type { Company } from "../company/company.ts";
import { isEmpty } from "../company/query.ts";
import { makeChart } from "./charts/chart.ts";
import { describeRanges } from "./charts/gauge.ts";
import { makeTrellis } from "./charts/trellis.ts";
import type {
  ButtonWidget,
  ContentWidget,
  DataWidget,
  TabWidget,
  WidgetDefinition,
} from "./definition.ts";
import { describe } from "./describe.ts";
import { toFilters } from "./drills/selections.ts";
import { makeGeoData } from "./geo/geoData.ts";
import { hasDateRows, makeDateGrid } from "./grids/dateGrid.ts";
import { expandRows, makeGrid, orderColumns } from "./grids/grid.ts";
import { nameSeries } from "./grids/olderGrid.ts";
import { compareDates } from "./grids/rangeGrid.ts";
import { makeSwappedGrid } from "./grids/swappedGrid.ts";
import { type Fields, toFields } from "./json.ts";
import { readPageSize } from "./listing.ts";
import { askForAll, lookAt, type Surroundings, type WidgetView } from "./view.ts";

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
export function announceWidget(widget: WidgetDefinition, parameter: Fields): WidgetAnswer {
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
export function loadWidget(
  widget: DataWidget,
  parameter: Fields,
  surroundings: Surroundings,
  isSwitch = false,
): WidgetAnswer {
  const view = lookAt(widget, parameter, surroundings);
  const description = describe(view);
  const isGrid = readMode(widget, parameter) === "grid";
  const [own, other] = isGrid ? ["gridDirty", "chartDirty"] : ["chartDirty", "gridDirty"];
  return {
    ...announceWidget(widget, parameter),
    isLoaded: true,
    canToggleWidget: true,
    [own]: false,
    ...(!isSwitch && { [other]: true }),
    coloredRanges: describeRanges(view),
    ...description,
    ...(isGrid ? loadGrid(view, description.context) : loadChart(view)),
    rangeGrid: compareDates(view),
    ...widget.answer,
  };
}

function loadChart(view: WidgetView) {
  const { page, type } = view.widget;
  if (page) {
    const { row } = askForAll(view, [view.range]);
    return isEmpty(row)
      ? { customVisualizationMessage: NO_FIGURES.message }
      : { customVisualizationHTML: page.write(view) };
  }
  if (type === "geoWidget") {
    const { row } = askForAll(view, [view.range]);
    return isEmpty(row) ? NO_FIGURES : { geoData: makeGeoData(view) };
  }
  const chart = makeChart(view, type);
  const trellisChart = makeTrellis(view, type);
  return {
    chart,
    ...(trellisChart && { trellisChart }),
    ...(chart.series.every(({ data }) => data.length === 0) && NO_FIGURES),
  };
}

function loadGrid(view: WidgetView, context: object) {
  const isSwapped = view.widget.grid?.isSwapped === true;
  const make = isSwapped ? makeSwappedGrid : hasDateRows(view.widget) ? makeDateGrid : makeGrid;
  const swapGrid = make(view);
  const expanded = "expandedHostCodes" in swapGrid ? swapGrid.expandedHostCodes : [];
  return {
    ...(view.hasOlderGrids ? { grid: nameSeries(swapGrid) } : { swapGrid }),
    [view.features.usesMemberList ? "expandedMembers" : "expandedHostCodes"]: expanded,
    context: { ...context, ...(!isSwapped && describeOrder(view)) },
    ...(swapGrid.records.length === 0 && NO_FIGURES),
  };
}

/** Older servers don't send the order of the columns in expanded rows. */
function describeOrder(view: WidgetView) {
  return view.hasOlderGrids ? {} : { columnGroupOrder: orderColumns(view) };
}

const NO_FIGURES = { message: "There are no figures for this selection." };

/** Returns only the rows below the one that the user has expanded. */
export function expandWidget(
  widget: DataWidget,
  parameter: Fields,
  surroundings: Surroundings,
): WidgetAnswer {
  const view = lookAt(widget, parameter, surroundings);
  const { id, type } = widget;
  const expandedGrid = expandRows(view);
  return { id, type, isLoaded: true, expandedGrid, context: describeOrder(view) };
}

export function loadContent(widget: ContentWidget): WidgetAnswer {
  return { ...announceWidget(widget, {}), isLoaded: true };
}

/** `isApplied` means that the dates and filters of the button are active. */
export function loadButton(
  widget: ButtonWidget,
  company: Company,
  isApplied: boolean,
): WidgetAnswer {
  const filters = isApplied ? toFilters(company, widget.members) : [];
  return {
    ...announceWidget(widget, {}),
    isLoaded: true,
    navigationUrl: widget.navigationUrl ?? "",
    properties: {
      ...widget.properties,
      ...(widget.opens && { dashboardPath: widget.opens }),
      filtersAreApplied: isApplied,
      appliedFilters: filters.map(({ dimension: { keyId, dimId = -1 } }) => ({ keyId, dimId })),
    },
  };
}

export function loadTabs(widget: TabWidget, titles: ReadonlyMap<number, string>): WidgetAnswer {
  const tabs = widget.tabs.map(({ tabName, widgets, properties = {} }) => ({
    tabName,
    widgets: widgets.map((widgetId) => ({ widgetId, title: titles.get(widgetId) ?? "" })),
    properties,
  }));
  return { ...announceWidget(widget, {}), isLoaded: true, tabs, activeTab: 0 };
}

function describeProperties(widget: WidgetDefinition, parameter: Fields) {
  if (!isDataWidget(widget)) {
    return { ...widget.properties, ...("content" in widget && { content: widget.content }) };
  }
  const { grid = {}, page } = widget;
  return {
    selectedChartPalette: "Default",
    allowViewerWidgetModeToggling: true,
    showDateIcon: true,
    showFiltersIcon: true,
    columnsGroupedBy: grid.isSwapped ? "firstBy" : "measure",
    rowsGroupedBy: grid.isSwapped ? "measure" : hasDateRows(widget) ? "dateTime" : "firstBy",
    gridPaging: { pageSize: readPageSize(widget, parameter) },
    displayAnyGridSummaryRow: grid.hasAllSummaries ?? false,
    ...(page && {
      customVisualizationModeEnabled: true,
      customVisualizationTPL: page.name,
      customVisualizationOptions: { showGrid: showsGrid(parameter) },
    }),
    ...widget.properties,
    mode: readMode(widget, parameter),
  };
}

/** For widgets with a page of the designer: whether their grid is shown instead of the page. */
function showsGrid({ customVisualizationOptions }: Fields): boolean {
  return toFields(customVisualizationOptions).showGrid === true;
}

function readMode(widget: DataWidget, parameter: Fields): string {
  const { mode } = parameter;
  if (widget.page) return showsGrid(parameter) ? "grid" : "other";
  return mode === "grid" || mode === "chart" ? mode : (widget.mode ?? "chart");
}
