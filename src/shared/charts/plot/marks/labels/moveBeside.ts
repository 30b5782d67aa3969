import { type Box, bottom, right } from "../../../shapes.ts";

export type Side = "left" | "right" | "top" | "bottom";

/** In pixels, between a label and its point or column. */
const DISTANCE = 2;

export const OPPOSITE_SIDE = {
  left: "right",
  right: "left",
  top: "bottom",
  bottom: "top",
} as const;

/** Moves `box` to this side of `other`. */
export function moveBeside(box: Box, other: Box, side: Side, distance = DISTANCE): Box {
  switch (side) {
    case "left":
      return { ...box, left: other.left - distance - box.width };
    case "right":
      return { ...box, left: right(other) + distance };
    case "top":
      return { ...box, top: other.top - distance - box.height };
    case "bottom":
      return { ...box, top: bottom(other) + distance };
  }
}
