import { MEASURES } from "../../company/measures.ts";
import type { WidgetDefinition } from "../../widgets/definition.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import { isDataWidget } from "../../widgets/WidgetAnswer.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";
import { type ViewerCall, type ViewerRoutes, withDashboardInPath } from "../routing.ts";
import type { ColumnSort } from "./ColumnSettings.ts";
import { findColumn, GONE } from "./findColumn.ts";

/** The field that sorts columns by their dates. All other fields are ids of measures. */
export const DATE = "date";
const ASCENDING = "ASCENDING";
const COLUMN_AXIS = 1;

export const sorts: ViewerRoutes = {
  "POST api/dashboards/:sid/widgets/:widgetId/sorts": withDashboardInPath(
    (dashboard, { path, body }) => {
      const id = Number(path.widgetId);
      const change = readSorts(body);
      const isKnown = ({ item2 }: Fields) => item2 === "member" || findColumn(dashboard, id, item2);
      if (!change.sort.every(isKnown)) return { errorMessage: GONE };
      return dashboard.change(id, { ...change, page: 1 });
    },
  ),
};

function readSorts({ sorts, isRowSyncActive }: ViewerCall["body"]) {
  const requestedSorts = toList(sorts).map(toFields);
  const isOfColumns = ({ axisIndex }: Fields) => axisIndex === COLUMN_AXIS;
  const order = requestedSorts.filter(isOfColumns).map(
    ({ dataIndex, direction }): ColumnSort => ({
      field: String(dataIndex),
      isAscending: direction === "ascending",
    }),
  );
  return {
    sort: requestedSorts
      .filter((sort) => !isOfColumns(sort))
      .map(({ dataIndex, direction }) => ({
        item1: direction === "ascending" ? ASCENDING : "DESCENDING",
        item2: dataIndex,
      })),
    columns: { order: isRowSyncActive === true ? ("asRows" as const) : order },
  };
}

/** Describes how the grid is sorted, and by which other fields it could be sorted. */
export function describeSorts(grid: Fields, definition: WidgetDefinition, changes: WidgetChanges) {
  const hasPeriods = isDataWidget(definition) && definition.unit !== undefined;
  const measures = isDataWidget(definition) ? definition.measures.map((id) => MEASURES[id]) : [];
  const columnFields = [
    { id: DATE, text: "Date", axisIndex: COLUMN_AXIS },
    ...measures.map(({ id, name }) => ({ id: String(id), text: name, axisIndex: COLUMN_AXIS })),
  ];
  return {
    sorts: [...describeRowSorts(grid, changes), ...(hasPeriods ? describeOrder(changes) : [])],
    availableSorts: [...listRowFields(grid), ...(hasPeriods ? columnFields : [])],
    hasMultipleAxes: hasPeriods,
    allowSyncRowSort: hasPeriods,
  };
}

/** Leaves out columns that are no longer in the grid. */
function describeRowSorts(grid: Fields, { sort }: WidgetChanges) {
  const { field, direction } = toFields(grid.sortInfo);
  const ids = new Set(listRowFields(grid).map(({ id }) => id));
  const requestedSorts = toList(sort)
    .map(toFields)
    .filter(({ item2 }) => ids.has(item2));
  const isUserSet = toFields(sort).isUserSet === true;
  if (requestedSorts.length === 0)
    return [describeSort(String(field), direction === "ASC", 0, isUserSet)];
  return requestedSorts.map(({ item1, item2 }) =>
    describeSort(String(item2), item1 === ASCENDING, 0, true),
  );
}

/** By default, the columns are sorted by date. */
function describeOrder({ columns }: WidgetChanges) {
  const { order = [] } = columns ?? {};
  if (order === "asRows") return [];
  if (order.length === 0) return [describeSort(DATE, true, COLUMN_AXIS, false)];
  return order.map(({ field, isAscending }) => describeSort(field, isAscending, COLUMN_AXIS, true));
}

function describeSort(id: string, isAscending: boolean, axisIndex: number, isUserSet: boolean) {
  const direction = isAscending ? "ascending" : "descending";
  return { id, dataIndex: id, direction, isUserSet, axisIndex };
}

/** Lists the fields by which rows can be sorted. Columns in a group also get the name of the group. */
function listRowFields({ columns, rows }: Fields) {
  const { headerTrees, headerMap } = toFields(toFields(rows).renderHeaders ? rows : columns);
  const headers = toFields(headerMap);
  const describe = (id: unknown, groupName?: unknown) => {
    const { text, sortable } = toFields(headers[String(id)]);
    return sortable
      ? [{ id, text, ...(groupName !== undefined && { groupName }), axisIndex: 0 }]
      : [];
  };
  return toList(headerTrees)
    .map(toFields)
    .flatMap(({ id, children }) => {
      const { text } = toFields(headers[String(id)]);
      const inner = toList(children).map(toFields);
      return inner.length > 0 ? inner.flatMap((child) => describe(child.id, text)) : describe(id);
    });
}
