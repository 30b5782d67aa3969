import { readList, readNumber, readObject, readText } from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** Reads the position and size of a widget at each breakpoint, in columns and rows. */
const readPositions = readList(
  readObject({
    breakpointName: readText,
    position: readObject({ x: readNumber, y: readNumber }),
    size: readObject({ width: readNumber, height: readNumber }),
  }),
);

export interface WidgetPlacement {
  readonly positions: ReturnType<typeof readPositions>;
  readonly zIndex: number;
}

export function readPlacement({ properties }: Widget): WidgetPlacement {
  return {
    positions: readPositions(properties?.layoutConfig),
    zIndex: Number(properties?.zIndex) || 0,
  };
}
