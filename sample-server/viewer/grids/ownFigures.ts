import { formatValue } from "../../company/measures.ts";
import { type Fields, parseJson, toFields, toList } from "../../widgets/json.ts";
import { move } from "../columns/moveColumns.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { type ViewerCall, type ViewerRoutes, withOpenDashboard } from "../routing.ts";

const FIELD = "own_figure";
const BETWEEN_CODES = "/";

/** Each figure has the path of its member as its key: the host codes from the first level down. */
export type OwnFigures = Readonly<Record<string, number>>;

/** Saves figures that users enter. All widgets with a column of the same name show them. */
export const ownFigures: ViewerRoutes = {
  "POST api/userdefineddata/updatedata": (call) =>
    withOpenDashboard(call, String(call.body.dashboardSid), (dashboard) => save(dashboard, call)),
};

/** Refusals have the status 200, and a `message`. */
function save(dashboard: OpenDashboard, { state, body }: ViewerCall) {
  const { focusPath, value, measureName } = body;
  const codes = toList(focusPath).map((step) => toFields(step).hostCode);
  const isOwn = ({ properties = {} }: { readonly properties?: Fields }) =>
    measureName !== undefined && properties.ownFigure === measureName;
  const concerned = dashboard.content.widgets.filter(isOwn);
  if (concerned.length === 0 || codes.length === 0)
    return { message: "Nothing can be entered here." };
  if (typeof value !== "number" || value < 0) return { message: "A figure can't be below zero." };
  const before = state.ownFigures.get(measureName);
  state.ownFigures.set(measureName, { ...before, [codes.join(BETWEEN_CODES)]: value });
  return { sid: dashboard.sid, widgets: concerned.map(({ id }) => dashboard.change(id, {})) };
}

/** If the widget has a column for entered figures, adds this column and its sums. */
export function addOwnFigures(
  grid: Fields,
  name: unknown,
  own: OwnFigures,
  changes: WidgetChanges,
): Fields {
  if (typeof name !== "string") return grid;
  const { checked = [] } = changes;
  const { headerTrees, headerMap, ...columns } = toFields(grid.columns);
  const header = {
    dataIndex: FIELD,
    text: name,
    width: 80,
    align: "right",
    sortable: true,
    headerSubType: "customField",
    userDefinedVariableName: name,
  };
  const records = toList(grid.records).map(toFields);
  const members = records.filter(({ groupBy }) => groupBy === 1);
  const sum = (some: readonly Fields[]) =>
    some.reduce((total, { hostcode }) => total + (findFigure(own, String(hostcode)) ?? 0), 0);
  const total = sum(members);
  const sums: Readonly<Record<string, number>> = {
    total,
    average: total / members.length,
    selected: sum(members.filter(({ hostcode }) => checked.includes(String(hostcode)))),
  };
  const isEmpty = Object.keys(own).length === 0;
  const rowTotals = toList(grid.rowTotals)
    .map(toFields)
    .map((row) => (isEmpty ? row : { ...row, [FIELD]: write(sums[String(row.rowId)]) }));
  return {
    ...grid,
    columns: {
      ...columns,
      headerTrees: place(toList(headerTrees).map(toFields), changes),
      headerMap: { ...toFields(headerMap), [FIELD]: header },
    },
    ...sortByOwn(grid, writeOwnFigures(records, own), changes),
    rowTotals,
  };
}

/** If the grid is sorted by this column, each new figure can move its member. */
function sortByOwn(
  { sortInfo }: Fields,
  records: readonly Fields[],
  { sort }: WidgetChanges,
): Fields {
  const { item1, item2 } = toFields(Array.isArray(sort) ? sort[0] : sort);
  if (item2 !== FIELD) return { records };
  const sign = item1 === "ASCENDING" ? 1 : -1;
  const read = (record: Fields) => Number(String(record[FIELD] ?? "").replaceAll(",", ""));
  return {
    records: records.toSorted((one, other) => sign * (read(one) - read(other))),
    sortInfo: { ...toFields(sortInfo), field: FIELD, direction: sign > 0 ? "ASC" : "DESC" },
  };
}

/** The column is at the end, until the user moves it. */
function place(others: readonly Fields[], { columns = {} }: WidgetChanges): readonly Fields[] {
  const { moves = [] } = columns;
  const placeOf = (trees: readonly Fields[], searchedId: string) =>
    trees.findIndex(({ id, children }) =>
      [id, ...toList(children).map((child) => toFields(child).id)].includes(searchedId),
    );
  return moves
    .filter(({ id }) => id === FIELD)
    .reduce<readonly Fields[]>(
      (trees, { id, neighbour }) => move(trees, placeOf(trees, id), placeOf(trees, neighbour)),
      [...others, { id: FIELD }],
    );
}

export function writeOwnFigures(records: readonly Fields[], own: OwnFigures): readonly Fields[] {
  if (Object.keys(own).length === 0) return records;
  return records.map((record) => ({
    ...record,
    [FIELD]: write(findFigure(own, readPath(record))),
  }));
}

/**
 * Returns the figure that was entered for the member. If there is none, returns the sum of those for the
 * members below it.
 */
function findFigure(own: OwnFigures, path: string): number | undefined {
  if (own[path] !== undefined) return own[path];
  const start = path + BETWEEN_CODES;
  const below = Object.keys(own).filter((other) => other.startsWith(start));
  if (below.length === 0) return undefined;
  const children = new Set(
    below.map((other) => start + other.slice(start.length).split(BETWEEN_CODES)[0]),
  );
  return [...children].reduce((sum, child) => sum + (findFigure(own, child) ?? 0), 0);
}

function readPath({ path }: Fields): string {
  const steps = toList(typeof path === "string" ? parseJson(path) : []).map(toFields);
  return steps.map(({ hostCode }) => hostCode).join(BETWEEN_CODES);
}

function write(value: number | undefined): string {
  return value === undefined ? "" : formatValue(value, "number");
}
