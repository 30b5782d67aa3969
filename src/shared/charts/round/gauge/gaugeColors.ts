import type { Color } from "../../colors.ts";

interface Status {
  readonly fill: string;
  /**
   * The breadth of a range of the scale, as a share of the full breadth. It differs for each colour, to help
   * users who are colour-blind.
   */
  readonly breadth: number;
}

/** The colours that mean bad, medium and good. */
const statuses = new Map<unknown, Status>([
  ["red", { fill: "#d0392f", breadth: 0.6 }],
  ["yellow", { fill: "#d08c00", breadth: 0.8 }],
  ["green", { fill: "#2f9149", breadth: 1 }],
]);

export function toGaugeColor(color: Color): Color {
  return statuses.get(color)?.fill ?? color;
}

export function getBandBreadth(color: Color | undefined): number {
  return statuses.get(color)?.breadth ?? 1;
}
