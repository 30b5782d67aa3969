import { format } from "../../../shared/text/texts.ts";
import type { MenuItem } from "../../controls/ContextMenu.tsx";
import { getSid, hasPermission, hasServerFeature, isViewMode } from "../../host/page.ts";
import { findWidgetComponent, getWidgetPosition, spawnWidget } from "../../host/widgets.ts";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { getResourceText } from "../../text/pageTexts.ts";
import { changeGrid } from "../changeGrid.ts";
import { readCellValue } from "../columns/rowHeaders.ts";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import type { ServerMenuItem } from "../state/serverGrid.ts";
import {
  openDateFiltersDialog,
  openDateRangeDialog,
  openHeaderCustomizationDialog,
  openHighlightingDialog,
  openPrecisionDialog,
} from "./gridDialogs.ts";
import type { MenuTarget } from "./MenuTarget.ts";
import { makeSortAction } from "./makeSortAction.ts";

/** The grid and the column or cell for which the user has opened a menu. */
export interface MenuContext {
  readonly grid: GridWidget;
  readonly target: MenuTarget;
  /** The button that has opened the menu. */
  readonly button: Element;
}

interface ItemKind {
  readonly label: keyof EmbeddedTexts;
  /** Performs the action of the item. If this is missing, the item is disabled. */
  readonly act?: (call: MenuContext) => void;
}

/** All items that servers can offer. The keys are the names that servers use. */
const ITEM_KINDS: Readonly<Record<string, ItemKind>> = {
  remove: {
    label: "IDS_BTN_REMOVE_R",
    act: ({ grid, target }) => void changeGrid(grid, { removedColumnDataIndex: target.dataIndex }),
  },
  showGraph: { label: "SHOW_ON_GRAPH", act: makeColumnAction("togglegraphmarker") },
  highlight: { label: "HIGHLIGHTING", act: openHighlightingDialog },
  precision: { label: "DECIMAL_PLACES", act: openPrecisionDialog },
  mostRecentComplete: { label: "IDS_ST_MOST_RECENT_COMPLETE" },
  fullLastPeriod: { label: "FULL_LAST_PERIOD" },
  expand: { label: "IDS_GRID_EXPAND", act: toggleMeasureParts },
  collapse: { label: "COLLAPSE_MEASURE", act: toggleMeasureParts },
  changeOrder: { label: "REORDER_MEASURES", act: openMeasureOrder },
  this: { label: "SHOW_THIS", act: addColumn("measureThis") },
  last: { label: "SHOW_LAST", act: addColumn("measureLast") },
  mix: { label: "IDS_ADM_FEATURE_MIX", act: addColumn("mix", { addedColumnSubType: "" }) },
  delta: { label: "DELTA", act: addColumn("delta", { dataIndex2: null }) },
  average: { label: "IDS_ST_AVERAGE", act: addColumn("average", { addedColumnSubType: "" }) },
  showComp: { label: "SPAWN_COMPARATIVE", act: spawnComparative },
  sortAscending: { label: "SORT_ASCENDING", act: makeSortAction("asc", false) },
  sortDescending: { label: "SORT_DESCENDING", act: makeSortAction("desc", false) },
  sortHostCodeAscending: { label: "SORT_HOST_CODE_ASCENDING", act: makeSortAction("asc", true) },
  sortHostCodeDescending: { label: "SORT_HOST_CODE_DESCENDING", act: makeSortAction("desc", true) },
  collapseAll: {
    label: "IDS_BTN_COLLAPSE_ALL_A",
    act: ({ grid }) => grid.rowExpansion.collapseAll(),
  },
  customSort: {
    label: "CUSTOM_SORT",
    act: ({ grid: { host, state } }) =>
      host.invokeApi("onMultiSortRequested", host.widgetId, getSid(), state.gridData),
  },
  filterDateRange: { label: "FILTER_DATE_RANGE", act: openDateFiltersDialog },
  customizeHeader: { label: "CUSTOMIZE_HEADER", act: openHeaderCustomizationDialog },
  editDateRange: { label: "EDIT_DATE_RANGE", act: openDateRangeDialog },
  temporalOverride: {
    label: "OVERRIDE_TIME_FRAMES",
    act: ({ grid: { host }, target: { dataIndex } }) =>
      host.invokeApi("spawnTemporalOverrideDialog", host.widgetRecord, dataIndex, getSid()),
  },
  timeSeriesSpark: { label: "TREND_SPARKLINE", act: openSparkline },
  groupBySpark: { label: "SECOND_BY_SPARKLINE", act: addColumn("groupBySpark") },
  showBarcode: { label: "SHOW_BARCODE", act: makeColumnAction("togglebarcode") },
};

const ITEM_KINDS_BY_NAME = new Map(
  Object.entries(ITEM_KINDS).map(([name, kind]) => [name.toLowerCase(), kind]),
);

/** The kinds of shares that "Mix" can show in a cross tab: of the column, of the row, or of the total. */
const MIXES = {
  IDS_ST_COLUMN: "mixColumns",
  IDS_ST_ROW: "mixRows",
  IDS_ST_TOTAL: "mixTotals",
} as const;

/**
 * Returns what is known about an item. Undefined if it is unknown, or if the user has no permission to use
 * it.
 */
function findItemKind({ name }: ServerMenuItem): ItemKind | undefined {
  const key = name.toLowerCase();
  return key === "showcomp" && !hasPermission("engineComparative")
    ? undefined
    : ITEM_KINDS_BY_NAME.get(key);
}

/**
 * Returns the CSS class of the button for a menu with these items, or undefined if the user can't use any of
 * them.
 */
export function menuButtonClassFor(items: readonly ServerMenuItem[] = []): string | undefined {
  const offered = items.filter(findItemKind);
  if (offered.some(({ viewer }) => viewer)) return "group-menu-icon";
  return offered.some(({ editor }) => editor) ? "group-menu-icon is-for-editors" : undefined;
}

/**
 * Returns a menu item. Undefined if it is not offered to this user, or not while they are viewing (or
 * editing) the dashboard.
 */
export function makeMenuItem(item: ServerMenuItem, context: MenuContext): MenuItem | undefined {
  const name = item.name.toLowerCase();
  const kind = findItemKind(item);
  if (!kind || !(isViewMode() ? item.viewer : item.editor)) return undefined;
  const { label, act } = kind;
  return {
    text: getResourceText(label),
    act: act && (() => act(context)),
    // If this is undefined, the item has no checkmark.
    isTicked: item.checked,
    ...(name === "delta" && listDeltas(context)),
    ...(name === "mix" && hasMixTypes(context.grid) && listMixes(context)),
  };
}

function listDeltas(call: MenuContext): Pick<MenuItem, "items"> {
  const items = (call.target.header.deltaIds ?? []).map(({ item1, item2 }) => ({
    text: format(getResourceText("DELTA_AGAINST"), item1),
    act: () => addColumn("delta", { dataIndex2: item2 })(call),
  }));
  return items.length > 0 ? { items } : {};
}

function hasMixTypes({ host }: GridWidget): boolean {
  return widgetTypeOf(host.widgetRecord) === "crosstab" && hasServerFeature("mixTypesEnabled");
}

function listMixes(call: MenuContext): Pick<MenuItem, "items" | "act"> {
  const items = Object.entries(MIXES).map(([key, addedColumnSubType]) => ({
    text: getResourceText(key),
    act: () => addColumn("mix", { addedColumnSubType })(call),
  }));
  return { act: undefined, items };
}

function addColumn(addedColumnType: string, more: object = {}) {
  return ({ grid, target }: MenuContext) =>
    void changeGrid(grid, { addedColumnType, dataIndex: target.dataIndex, ...more });
}

function makeColumnAction(action: string) {
  return ({ grid, target }: MenuContext) =>
    void changeGrid(grid, { dataIndex: target.dataIndex }, { action });
}

/** Shows or hides the columns from which a measure is calculated. */
function toggleMeasureParts({ grid, target }: MenuContext): void {
  void changeGrid(grid, { expandedColumnDataIndex: target.dataIndex });
}

function openMeasureOrder({ grid }: MenuContext): void {
  const component = findWidgetComponent(grid.host.widgetId);
  component?.fireEvent?.("reordermeasuresclick", component);
}

function openSparkline({ grid: { host }, target: { dataIndex, header } }: MenuContext): void {
  const options = header.sparkLineOptions ? [header.sparkLineOptions] : [];
  const { widgetRecord } = host;
  host.invokeApi("spawnSparklineSetupDialog", widgetRecord, dataIndex, getSid(), ...options);
}

/** Adds a widget that compares the members at the date of this column or row. */
function spawnComparative({ grid: { host }, target: { def, cell } }: MenuContext): void {
  const startDate = cell ? readCellValue(cell.line.row, def) : def.headerName;
  const { widgetId, widgetRecord } = host;
  spawnWidget(widgetId, getWidgetPosition(widgetId), widgetRecord.get("tabWidgetId"), {
    startDate,
  });
}
