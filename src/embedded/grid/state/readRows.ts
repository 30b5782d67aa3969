import { type JsonObject, toObjects, withoutNulls } from "../../../shared/core/json.ts";
import { readList, readNumber, readText } from "../../../shared/core/readers.ts";
import type { ServerRow } from "./serverGrid.ts";

/**
 * The results of `readRow`, by the server's objects. Most answers leave these objects unchanged, so they need
 * not be read again.
 */
const resultsByRow = new WeakMap<JsonObject, ServerRow>();

/** Reads rows, and also the rows below them (`children`). */
export function readRows(data: unknown): readonly ServerRow[] {
  return toObjects(data).map((row) => {
    const result = resultsByRow.get(row) ?? readRow(row);
    resultsByRow.set(row, result);
    return result;
  });
}

export const readDates = readList(readText);

function readRow(data: JsonObject): ServerRow {
  const row: ServerRow = withoutNulls(data);
  const { children, dates, expanded } = row;
  const groupBy = readNumber(row.groupBy);
  // Without its level, the grid can't tell when the rows below this one become outdated. So collapse it.
  const mustCollapse = expanded && !Number.isInteger(groupBy);
  if (!children && !dates && !mustCollapse && groupBy === row.groupBy) return row;
  return {
    ...row,
    ...(groupBy !== undefined && { groupBy }),
    ...(children && { children: readRows(children) }),
    ...(dates && { dates: readDates(dates) ?? [] }),
    ...(mustCollapse && { expanded: false }),
  };
}
