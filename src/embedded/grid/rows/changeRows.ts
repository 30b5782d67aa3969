import { type JsonObject, parseJson, toList, toObjects } from "../../../shared/core/json.ts";

const rowKeys = new WeakMap<JsonObject, string>();

/**
 * Returns a key that stays the same when the row moves. It contains the row's id, because several rows can
 * have the path of the same member. From the path, it contains only the host codes, because the other parts
 * may differ in the next answer.
 */
export function rowKeyOf(row: JsonObject): string {
  const { path, rowId = "" } = row;
  if (!path) return String(rowId);
  const knownKey = rowKeys.get(row);
  if (knownKey !== undefined) return knownKey;
  const codes = toObjects(parseJson(String(path))).map(({ hostCode }) => hostCode);
  const key = [rowId, ...codes].join("~");
  rowKeys.set(row, key);
  return key;
}

/**
 * Returns the rows with these fields changed in each row that has one of the keys, on all levels. Unchanged
 * rows stay the same objects.
 */
export function changeRows<Row extends JsonObject>(
  rows: readonly Row[],
  keys: ReadonlySet<string>,
  fields: JsonObject,
): readonly Row[] {
  const changed = rows.map((row) => {
    const hasKey = keys.has(rowKeyOf(row));
    const before = toList<JsonObject>(row.children);
    const children = changeRows(before, keys, fields);
    if (!hasKey && children === before) return row;
    // `fields` must come last, because it may also contain new children.
    return { ...row, ...(children !== before && { children }), ...(hasKey && fields) };
  });
  return changed.some((row, index) => row !== rows[index]) ? changed : rows;
}
