import { readList, readNumber, readObject, readText } from "../../core/readers.ts";

/** Where a widget stands at each breakpoint, in columns and rows. */
export const readPlaces = readList(
  readObject({
    breakpointName: readText,
    position: readObject({ x: readNumber, y: readNumber }),
    size: readObject({ width: readNumber, height: readNumber }),
  }),
);
