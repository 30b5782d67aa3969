import type { SwitchedOff } from "../../shared/charts/scene.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** The series that a server sends without showing them. */
export function switchedOffAtFirst({ series = [] }: WidgetChart): SwitchedOff {
  return new Map(
    series.flatMap(({ visible }, index) => (visible === false ? [[index, "all"] as const] : [])),
  );
}

/** The places of the points of a series that are switched off. */
export function pointsOff(
  { series = [] }: WidgetChart,
  hidden: SwitchedOff,
  index: number,
): Set<number> {
  const off = hidden.get(index);
  return new Set(off === "all" ? series[index]?.data?.keys() : off);
}
