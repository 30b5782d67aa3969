import {
  anyOf,
  anything,
  boolean,
  integer,
  type KnownRequests,
  listOf,
  mapOf,
  nonEmptyListOf,
  number,
  oneOf,
  optional,
  orNull,
  record,
  text,
} from "../shapes.ts";
import { change, namedDashboard, opening, widgetState } from "./forms.ts";
import { anyRecord, id, keyDimension, level, scalar, setSelections, textSearch } from "./values.ts";
import { groupBy, measure } from "./widgets.ts";

const changeOfWidget = { ...change, widgetId: id };

const openingOfDates = record({ isInitial: oneOf(true), dateSetupIndex: integer });

const changeOfDates = record({
  updateAction: oneOf(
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
  isSave: oneOf(true),
  appliedDateSetups: listOf(anyRecord),
  useDateSelector: optional(orNull(boolean)),
  dateSetupIndex: optional(integer),
});

const removalOfDates = record({
  isRemove: oneOf(true),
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
  isScatterSelectAction: oneOf(true),
  shouldWidgetOpenInGridMode: oneOf(true),
  x: oneOf(0),
  y: oneOf(0),
});

const addedColumn = record({
  dataIndex: text,
  addedColumnType: optional(
    oneOf("measureThis", "measureLast", "mix", "average", "diff", "delta", "change"),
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
  subAction: oneOf("switchGridType"),
  columnsGroupedBy: scalar,
  rowsGroupedBy: scalar,
});

const viewProperties = record({ subAction: oneOf("updateProperties"), properties: optional(text) });

const widgetChange = anyOf(gridType, viewProperties);

const outline = record({
  type: oneOf("Feature"),
  properties: record({}),
  geometry: record({ type: oneOf("Polygon"), coordinates: nonEmptyListOf(anything) }),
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
    type: oneOf("FeatureCollection"),
    features: nonEmptyListOf(outline),
    crs: record({ type: oneOf("name"), properties: record({ name: oneOf("EPSG:4326") }) }),
  }),
  byTables: listOf(areaTable),
};

export const updates: KnownRequests = {
  "POST dashboard/update": {
    "open with widget states": {
      ...opening,
      widgetStates: listOf(widgetState),
      widgetId: optional(oneOf(null, "")),
    },
    "back to a dashboard": { ...namedDashboard, sid: id, widgetStates: listOf(widgetState) },
    "widgets on screen, or the whole dashboard": {
      ...change,
      isSingleLayout: optional(oneOf(false)),
    },
    widget: changeOfWidget,
    "drill, focus, group": { ...change, changeBy: oneOf(true), widgetId: optional(id) },
    "open rows": { ...changeOfWidget, isExpansion: oneOf(true), fullWidgetRefresh: oneOf(false) },
    sort: { ...changeOfWidget, includeFilters: oneOf(false) },
    "more rows, or from chart to grid": {
      ...changeOfWidget,
      includeFilters: oneOf(false),
      fullWidgetRefresh: oneOf(true),
    },
    "go to a member": { ...changeOfWidget, fullWidgetRefresh: oneOf(false) },
    "compare dates": { ...change, widgetIds: nonEmptyListOf(id), fullWidgetRefresh: oneOf(false) },
    "figures behind a cell": {
      ...changeOfWidget,
      spawnParams: anyOf(cell, box),
      pageSize: optional(integer),
    },
    "search of members": {
      ...changeOfWidget,
      filterItem: optional(anyOf(anyRecord, oneOf(""))),
      includeFilters: oneOf(false),
      maxResults: oneOf(1000),
      mode: oneOf("Grid", "Chart", "Other"),
      ...textSearch,
      hideMask: oneOf(true),
    },
    "found members": {
      ...change,
      filterItem: optional(oneOf("")),
      widgetId: optional(id),
      includeFilters: boolean,
      maxResults: oneOf(1000),
      mode: oneOf("Grid", "Chart", "Other"),
    },
    filters: {
      ...change,
      subAction: oneOf("applyFilters"),
      globalFilterSetDimensions: optional(setSelections),
      globalFilterSetEquiv: optional(text),
      globalFilterSetDate: optional(text),
      globalFilterExcludeMap: optional(mapOf(boolean)),
    },
    "columns of a grid": {
      ...changeOfWidget,
      subAction: oneOf("applyGridSetup"),
      gridSetup: record({
        addedOrRemovedMeasures: listOf(columnChange),
        measureExpansion: orNull(expandedMeasure),
      }),
    },
    "kind of chart or grid": {
      ...changeOfWidget,
      subAction: oneOf("batchUpdate"),
      batchDashboardActionParams: nonEmptyListOf(widgetChange),
      columnsGroupedBy: optional(text),
      rowsGroupedBy: optional(text),
    },
    "designer's view or its grid": {
      ...changeOfWidget,
      subAction: oneOf("batchUpdate"),
      batchDashboardActionParams: nonEmptyListOf(viewProperties),
      includeFilters: oneOf(false),
      fullWidgetRefresh: oneOf(true),
    },
    "type of a widget": {
      ...changeOfWidget,
      subAction: oneOf("switchAnalysisType"),
      newWidgetType: text,
    },
    "measures to choose from": { ...changeOfWidget, subAction: oneOf("getMeasures") },
    "preview of measures": {
      ...changeOfWidget,
      subAction: oneOf("setMeasures"),
      measures: listOf(measure),
      newVisibleMeasure: anyOf(orNull(measure), oneOf("")),
    },
    "group-bys": {
      ...changeOfWidget,
      subAction: oneOf("groupBys"),
      groupBys: anyOf(listOf(groupBy), oneOf(null, "")),
      cubeId: optional(anyOf(orNull(id), oneOf(""))),
      includeAvailableBys: optional(oneOf(true)),
    },
    "dates of a widget": {
      ...changeOfWidget,
      dateSetup: anyOf(openingOfDates, changeOfDates, savingOfDates, removalOfDates),
    },
    "what an area of a map holds": { ...area, subAction: oneOf("getselectioninfo") },
    "filter or drill by an area of a map": {
      ...area,
      subAction: oneOf("filterselection", "drillselection", "showdataselection"),
      filterKeyDimension: level,
    },
    "copy for offline use": {
      ...change,
      subAction: oneOf("offlineSync"),
      fullWidgetRefresh: oneOf(false),
      widgetIds: listOf(id),
    },
    "refresh of such a copy": {
      ...namedDashboard,
      id,
      widgetStates: optional(listOf(widgetState)),
      subAction: oneOf("offlineSync"),
      widgetIds: listOf(id),
    },
  },
};
