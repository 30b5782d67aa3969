import { type JsonObject, toList } from "../../../shared/core/json.ts";

/** By which a row is known, wherever it stands: its path, or its id where it has none. */
export function keyOf(row: JsonObject): string {
  return String(row.path ?? row.rowId ?? "");
}

/** Gives some rows other fields, also below others. Rows that stay as they are stay the same objects. */
export function changeRows<Row extends JsonObject>(
  rows: readonly Row[],
  keys: ReadonlySet<string>,
  fields: JsonObject,
): readonly Row[] {
  const changed = rows.map((row) => {
    const own = keys.has(keyOf(row)) ? { ...row, ...fields } : row;
    const before = toList<JsonObject>(own.children);
    const children = changeRows(before, keys, fields);
    return children === before ? own : { ...own, children };
  });
  return changed.some((row, index) => row !== rows[index]) ? changed : rows;
}
