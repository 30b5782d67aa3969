import { type JsonObject, toObjects, withoutNulls } from "../../../shared/core/json.ts";
import { readList, readNumber, readText } from "../../../shared/core/readers.ts";
import type { ServerRow } from "./serverGrid.ts";

/**
 * Rows that were read before, by the server's objects. After most answers, the page's record still contains
 * the same objects.
 */
const resultsByRow = new WeakMap<JsonObject, ServerRow>();

/** Also reads the `children` of the rows. */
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
  // Without a level, the grid can't tell when the rows below become outdated. So collapse this row.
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
