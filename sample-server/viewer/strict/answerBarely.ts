import type { Call } from "../../routing.ts";
import { type Fields, parseJson, toFields, toList } from "../../widgets/json.ts";
import bareFields from "./bareFields.json" with { type: "json" };
import { writeIds } from "./textIds.ts";

/** Fields that an object may lack, by the name of the field that contains the object. */
const optional: Readonly<Record<string, readonly string[]>> = bareFields;

/** Imitates a server that sends only what the page has requested, and null for everything else. */
export function answerBarely({ fields, request }: Call, answer: unknown): unknown {
  if (answer instanceof Response) return answer;
  const data = writeIds(parseJson(JSON.stringify(answer)));
  const { swapGrid } = toFields(data);
  // If the data handler has only stored something, the answer is empty.
  if (answer === true && fields.action) return null;
  if (request.path.endsWith("/groupColumns")) return writeStates(toFields(data));
  const place = Array.isArray(data) ? "entries" : "answer";
  const written = write(data, swapGrid === undefined ? place : "widgets", 0);
  return swapGrid === undefined ? written : leaveOutKnown(toFields(written), fields, request.path);
}

/** Returns for each column, by its id, whether it is shown. Null means that it is hidden. */
function writeStates(columns: Fields): Fields {
  return Object.fromEntries(Object.entries(columns).map(([id, isShown]) => [id, isShown || null]));
}

/** Empty fields are null. In every second object of a list, they are missing. */
function write(value: unknown, place: string, position: number): unknown {
  if (Array.isArray(value)) {
    // Pages merge widgets field by field, so a widget must contain null for each empty field.
    return value.map((each, index) => write(each, place, place === "widgets" ? 0 : index));
  }
  if (typeof value !== "object" || value === null) return value;
  const record = toFields(value);
  const missing = (optional[place] ?? []).filter((name) => isEmpty(record[name]));
  const written = Object.entries(record).map(([name, inner], index): [string, unknown] => [
    name,
    write(inner, placeIn(place, name), place === "headerMap" ? index : 0),
  ]);
  return Object.fromEntries([
    ...written.filter(([name]) => !missing.includes(name)),
    ...(position % 2 === 0 ? missing.map((name): [string, null] => [name, null]) : []),
  ]);
}

function placeIn(around: string, name: string): string {
  if (around === "headerMap") return "header";
  if (around === "swapGrid" && name === "rowTotals") return "records";
  return name === "otherWidgets" ? "widgets" : name;
}

function isEmpty(value: unknown): boolean {
  if (Array.isArray(value)) return toList(value).length === 0;
  return value === undefined || value === null || value === "";
}

/** Leaves out the fields of a widget that the request can't have changed. */
function leaveOutKnown(widget: Fields, fields: Call["fields"], path: string): Fields {
  const { swapGrid, ...others } = widget;
  if (path.endsWith("/select-member")) return others;
  const reducedGrid = tellOfGrid(toFields(swapGrid), fields);
  if (!reducedGrid) return widget;
  const { id, sid, context, otherWidgets } = widget;
  const properties = tellOfProperties(toFields(widget.properties), fields);
  return {
    id,
    sid,
    context,
    otherWidgets,
    swapGrid: reducedGrid,
    ...(properties && { properties }),
  };
}

/** Returns the properties that the request has set. */
function tellOfProperties(all: Fields, fields: Call["fields"]): Fields | undefined {
  const names = Object.keys(toFields(parseJson(fields.properties)));
  return names.length > 0 ? Object.fromEntries(names.map((name) => [name, all[name]])) : undefined;
}

/**
 * Requests with these fields may add, remove or move columns. This includes a new sort order, unless the
 * request also contains a page.
 */
const COLUMN_FIELDS = [
  "sort",
  "addedColumnType",
  "removedColumnDataIndex",
  "expandedColumnDataIndex",
  "newIndex",
];

/**
 * Returns the parts of the grid that the request can have changed. Undefined if it can have changed all of
 * them.
 */
function tellOfGrid(grid: Fields, fields: Call["fields"]): Fields | undefined {
  const { columns, records, paging, sortInfo, rowTotals } = grid;
  if (fields.newlyCheckedMembers ?? fields.newlyUncheckedMembers) return { rowTotals };
  if (fields.newGridPage ?? fields.NewGridPage) return { records, paging, sortInfo };
  if (fields.action === "togglegraphmarker") return { graphIndicators: readMarked(grid) };
  if (COLUMN_FIELDS.some((name) => fields[name])) {
    return { columns, records, paging, sortInfo, rowTotals };
  }
  return fields.properties?.startsWith('{"hide') ? {} : undefined;
}

/** Returns for each column whether the chart shows its figures. */
function readMarked({ columns }: Fields): Fields {
  const headers = Object.values(toFields(toFields(columns).headerMap)).map(toFields);
  return Object.fromEntries(
    headers.flatMap(({ dataIndex, menuItems }) => {
      const item = toList(menuItems)
        .map(toFields)
        .find(({ name }) => name === "showGraph");
      return item ? [[dataIndex, item.checked === true]] : [];
    }),
  );
}
