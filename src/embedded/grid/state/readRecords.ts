import { type JsonObject, toObjects, withoutNulls } from "../../../shared/core/json.ts";
import { readList, readNumber, readText } from "../../../shared/core/readers.ts";
import type { GridRecord } from "./swapGrid.ts";

/**
 * Rows that were read before, by the server's objects. After most answers, the page's record still contains
 * the same objects.
 */
const known = new WeakMap<JsonObject, GridRecord>();

/** Also reads the `children` of the rows. */
export function readRecords(given: unknown): readonly GridRecord[] {
  return toObjects(given).map((row) => {
    const read = known.get(row) ?? readRecord(row);
    known.set(row, read);
    return read;
  });
}

export const readDates = readList(readText);

function readRecord(given: JsonObject): GridRecord {
  const row: GridRecord = withoutNulls(given);
  const { children, dates, expanded } = row;
  const groupBy = readNumber(row.groupBy);
  // Without a level, the grid can't tell when the rows below become outdated. So collapse this row.
  const isClosed = expanded && !Number.isInteger(groupBy);
  if (!children && !dates && !isClosed && groupBy === row.groupBy) return row;
  return {
    ...row,
    ...(groupBy !== undefined && { groupBy }),
    ...(children && { children: readRecords(children) }),
    ...(dates && { dates: readDates(dates) ?? [] }),
    ...(isClosed && { expanded: false }),
  };
}
