import { readAmount, readList, readObject, readText } from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** Reads the position and size of a widget at each breakpoint, in columns and rows. */
const readCells = readList(
  readObject({
    breakpointName: readText,
    position: readObject({ x: readAmount, y: readAmount }),
    size: readObject({ width: readAmount, height: readAmount }),
  }),
);

export interface Place {
  readonly cells: ReturnType<typeof readCells>;
  readonly zIndex: number;
}

export function placeOf({ properties }: Widget): Place {
  return { cells: readCells(properties?.layoutConfig), zIndex: Number(properties?.zIndex) || 0 };
}
