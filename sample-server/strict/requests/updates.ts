import {
  anyOf,
  anything,
  boolean,
  integer,
  just,
  listOf,
  mapOf,
  number,
  optional,
  orNull,
  type Questions,
  record,
  someOf,
  text,
} from "../shapes.ts";
import { change, namedDashboard, opening, widgetState } from "./forms.ts";
import { anyRecord, id, keyDimension, level, scalar, setSelections, textSearch } from "./values.ts";
import { groupBy, measure } from "./widgets.ts";

const changeOfWidget = { ...change, widgetId: id };

const openingOfDates = record({ isInitial: just(true), dateSetupIndex: integer });

const changeOfDates = record({
  updateAction: just(
    "resolution",
    "weekEnding",
    "thisRange",
    "lastRange",
    "thisPill",
    "lastPill",
    "mostRecentComplete",
    "lastTimeComparison",
    "customName",
    "deleteRange",
    "addRange",
  ),
  dateSetup: record({
    resolution: optional(scalar),
    weekEnding: optional(orNull(text)),
    "*": anything,
  }),
  appliedDateSetups: listOf(anyRecord),
  dateSetupIndex: integer,
});

const savingOfDates = record({
  isSave: just(true),
  appliedDateSetups: listOf(anyRecord),
  useDateSelector: optional(orNull(boolean)),
  dateSetupIndex: optional(integer),
});

const removalOfDates = record({
  isRemove: just(true),
  appliedDateSetups: optional(listOf(anyRecord)),
  dateSetupIndex: integer,
});

const cell = record({
  keyDim: optional(keyDimension),
  hostCode: optional(text),
  column: text,
  row: optional(text),
  memberDescription: optional(text),
});

const box = record({
  xMin: number,
  xMax: number,
  yMin: number,
  yMax: number,
  isScatterSelectAction: just(true),
  shouldWidgetOpenInGridMode: just(true),
  x: just(0),
  y: just(0),
});

const addedColumn = record({
  dataIndex: text,
  addedColumnType: optional(
    just("measureThis", "measureLast", "mix", "average", "diff", "delta", "change"),
  ),
  compositeDataFieldDataSubType: optional(text),
  dataIndex2: optional(text),
  addDiff: optional(boolean),
  addPercentChange: optional(boolean),
});

const removedColumn = record({ removedColumnDataIndex: text });

const columnChange = anyOf(addedColumn, removedColumn);

const expandedMeasure = record({ dataIndex: text, expanded: boolean });

const gridType = record({
  subAction: just("switchGridType"),
  columnsGroupedBy: scalar,
  rowsGroupedBy: scalar,
});

const viewProperties = record({ subAction: just("updateProperties"), properties: optional(text) });

const widgetChange = anyOf(gridType, viewProperties);

const outline = record({
  type: just("Feature"),
  properties: record({}),
  geometry: record({ type: just("Polygon"), coordinates: someOf(anything) }),
});

const areaTable = record({
  keyDim: text,
  layerType: optional(orNull(text)),
  tableName: optional(orNull(text)),
  geoTable: optional(orNull(text)),
  geoColumn: optional(orNull(text)),
});

const area = {
  ...changeOfWidget,
  featureCollection: record({
    type: just("FeatureCollection"),
    features: someOf(outline),
    crs: record({ type: just("name"), properties: record({ name: just("EPSG:4326") }) }),
  }),
  byTables: listOf(areaTable),
};

export const updates: Questions = {
  "POST dashboard/update": {
    "open with widget states": {
      ...opening,
      widgetStates: listOf(widgetState),
      widgetId: optional(just(null, "")),
    },
    "back to a dashboard": { ...namedDashboard, sid: id, widgetStates: listOf(widgetState) },
    "widgets on screen, or the whole dashboard": {
      ...change,
      isSingleLayout: optional(just(false)),
    },
    widget: changeOfWidget,
    "drill, focus, group": { ...change, changeBy: just(true), widgetId: optional(id) },
    "open rows": { ...changeOfWidget, isExpansion: just(true), fullWidgetRefresh: just(false) },
    sort: { ...changeOfWidget, includeFilters: just(false) },
    "more rows, or from chart to grid": {
      ...changeOfWidget,
      includeFilters: just(false),
      fullWidgetRefresh: just(true),
    },
    "go to a member": { ...changeOfWidget, fullWidgetRefresh: just(false) },
    "compare dates": { ...change, widgetIds: someOf(id), fullWidgetRefresh: just(false) },
    "figures behind a cell": {
      ...changeOfWidget,
      spawnParams: anyOf(cell, box),
      pageSize: optional(integer),
    },
    "search of members": {
      ...changeOfWidget,
      filterItem: optional(anyOf(anyRecord, just(""))),
      includeFilters: just(false),
      maxResults: just(1000),
      mode: just("Grid", "Chart", "Other"),
      ...textSearch,
      hideMask: just(true),
    },
    "found members": {
      ...change,
      filterItem: optional(just("")),
      widgetId: optional(id),
      includeFilters: boolean,
      maxResults: just(1000),
      mode: just("Grid", "Chart", "Other"),
    },
    filters: {
      ...change,
      subAction: just("applyFilters"),
      globalFilterSetDimensions: optional(setSelections),
      globalFilterSetEquiv: optional(text),
      globalFilterSetDate: optional(text),
      globalFilterExcludeMap: optional(mapOf(boolean)),
    },
    "columns of a grid": {
      ...changeOfWidget,
      subAction: just("applyGridSetup"),
      gridSetup: record({
        addedOrRemovedMeasures: listOf(columnChange),
        measureExpansion: orNull(expandedMeasure),
      }),
    },
    "kind of chart or grid": {
      ...changeOfWidget,
      subAction: just("batchUpdate"),
      batchDashboardActionParams: someOf(widgetChange),
      columnsGroupedBy: optional(text),
      rowsGroupedBy: optional(text),
    },
    "designer's view or its grid": {
      ...changeOfWidget,
      subAction: just("batchUpdate"),
      batchDashboardActionParams: someOf(viewProperties),
      includeFilters: just(false),
      fullWidgetRefresh: just(true),
    },
    "type of a widget": {
      ...changeOfWidget,
      subAction: just("switchAnalysisType"),
      newWidgetType: text,
    },
    "measures to choose from": { ...changeOfWidget, subAction: just("getMeasures") },
    "preview of measures": {
      ...changeOfWidget,
      subAction: just("setMeasures"),
      measures: listOf(measure),
      newVisibleMeasure: anyOf(orNull(measure), just("")),
    },
    "group-bys": {
      ...changeOfWidget,
      subAction: just("groupBys"),
      groupBys: anyOf(listOf(groupBy), just(null, "")),
      cubeId: optional(anyOf(orNull(id), just(""))),
      includeAvailableBys: optional(just(true)),
    },
    "dates of a widget": {
      ...changeOfWidget,
      dateSetup: anyOf(openingOfDates, changeOfDates, savingOfDates, removalOfDates),
    },
    "what an area of a map holds": { ...area, subAction: just("getselectioninfo") },
    "filter or drill by an area of a map": {
      ...area,
      subAction: just("filterselection", "drillselection", "showdataselection"),
      filterKeyDimension: level,
    },
    "copy for offline use": {
      ...change,
      subAction: just("offlineSync"),
      fullWidgetRefresh: just(false),
      widgetIds: listOf(id),
    },
    "refresh of such a copy": {
      ...namedDashboard,
      id,
      widgetStates: optional(listOf(widgetState)),
      subAction: just("offlineSync"),
      widgetIds: listOf(id),
    },
  },
};
