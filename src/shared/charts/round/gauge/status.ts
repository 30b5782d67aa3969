import type { Color } from "../../colors.ts";

interface Status {
  readonly fill: string;
  /**
   * The breadth of the range on the scale, as a share of the full one. Each colour has a different one, for
   * users who are colour-blind.
   */
  readonly breadth: number;
}

/** How a scale shows what is bad, in between and good. */
const statuses = new Map<unknown, Status>([
  ["red", { fill: "#d0392f", breadth: 0.6 }],
  ["yellow", { fill: "#d08c00", breadth: 0.8 }],
  ["green", { fill: "#2f9149", breadth: 1 }],
]);

export function fillForStatus(color: Color): Color {
  return statuses.get(color)?.fill ?? color;
}

export function breadthForStatus(color: Color | undefined): number {
  return statuses.get(color)?.breadth ?? 1;
}
