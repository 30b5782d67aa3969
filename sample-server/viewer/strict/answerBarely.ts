import type { Call } from "../../routing.ts";
import { type Fields, parse, toFields, toList } from "../../widgets/json.ts";
import bareFields from "./bareFields.json" with { type: "json" };
import { writeIds } from "./textIds.ts";

/** What a record need not have, by the field in which it stands. */
const optional: Readonly<Record<string, readonly string[]>> = bareFields;

/** Answers a page as a server that tells no more than was asked for, and writes null for the rest. */
export function answerBarely({ fields, request }: Call, answer: unknown): unknown {
  if (answer instanceof Response) return answer;
  const given = writeIds(parse(JSON.stringify(answer)));
  const { swapGrid } = toFields(given);
  // The data handler has only kept something, of which there is nothing to tell.
  if (answer === true && fields.action) return null;
  if (request.path.endsWith("/groupColumns")) return writeStates(toFields(given));
  const place = Array.isArray(given) ? "entries" : "answer";
  const written = write(given, swapGrid === undefined ? place : "widgets", 0);
  return swapGrid === undefined ? written : leaveOutKnown(toFields(written), fields, request.path);
}

/** By the id of a column, whether it is shown. */
function writeStates(columns: Fields): Fields {
  return Object.fromEntries(Object.entries(columns).map(([id, isShown]) => [id, isShown || null]));
}

/** What a record lacks is null or, in every other one of a list, not there at all. */
function write(value: unknown, place: string, position: number): unknown {
  if (Array.isArray(value)) {
    // Widgets are taken over field by field, so each tells what it has lost.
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

/** What the page knows of a widget stays as it was, unless the request is about it. */
function leaveOutKnown(widget: Fields, fields: Call["fields"], path: string): Fields {
  const { swapGrid, ...others } = widget;
  if (path.endsWith("/select-member")) return others;
  const told = tellOfGrid(toFields(swapGrid), fields);
  if (!told) return widget;
  const { id, sid, context, otherWidgets } = widget;
  const properties = tellOfProperties(toFields(widget.properties), fields);
  return { id, sid, context, otherWidgets, swapGrid: told, ...(properties && { properties }) };
}

/** Those that the request has set. */
function tellOfProperties(all: Fields, fields: Call["fields"]): Fields | undefined {
  const names = Object.keys(toFields(parse(fields.properties)));
  return names.length > 0 ? Object.fromEntries(names.map((name) => [name, all[name]])) : undefined;
}

/** What a form has that adds, removes or moves columns. An order without a page may be one of theirs. */
const COLUMN_FIELDS = [
  "sort",
  "addedColumnType",
  "removedColumnDataIndex",
  "expandedColumnDataIndex",
  "newIndex",
];

/** What a form changes in a grid. Nothing if that may be all of it. */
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

/** By column, whether its figures are on the graph. */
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
