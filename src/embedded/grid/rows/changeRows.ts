import { type JsonObject, parseJson, toList, toObjects } from "../../../shared/core/json.ts";

const madeKeys = new WeakMap<JsonObject, string>();

/**
 * By which a row is known, wherever it stands. Several rows of one member may have its path, in which the
 * codes alone stay: with the next answer, all else may be written otherwise.
 */
export function keyOf(row: JsonObject): string {
  const { path, rowId = "" } = row;
  if (!path) return String(rowId);
  const known = madeKeys.get(row);
  if (known !== undefined) return known;
  const codes = toObjects(parseJson(String(path))).map(({ hostCode }) => hostCode);
  const key = [rowId, ...codes].join("~");
  madeKeys.set(row, key);
  return key;
}

/** Gives some rows other fields, also below others. Rows that stay as they are stay the same objects. */
export function changeRows<Row extends JsonObject>(
  rows: readonly Row[],
  keys: ReadonlySet<string>,
  fields: JsonObject,
): readonly Row[] {
  const changed = rows.map((row) => {
    const isMeant = keys.has(keyOf(row));
    const before = toList<JsonObject>(row.children);
    const children = changeRows(before, keys, fields);
    if (!isMeant && children === before) return row;
    // Rows that come with the fields are new, and stay as they are.
    return { ...row, ...(children !== before && { children }), ...(isMeant && fields) };
  });
  return changed.some((row, index) => row !== rows[index]) ? changed : rows;
}
