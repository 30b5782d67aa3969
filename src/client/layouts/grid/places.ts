import { readAmount, readList, readObject, readText } from "../../../shared/core/readers.ts";

/** Where a widget stands at each breakpoint, in columns and rows. */
export const readPlaces = readList(
  readObject({
    breakpointName: readText,
    position: readObject({ x: readAmount, y: readAmount }),
    size: readObject({ width: readAmount, height: readAmount }),
  }),
);
