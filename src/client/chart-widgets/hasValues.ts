import { isPointRecord } from "../../shared/charts/options.ts";
import type { SwitchedOff } from "../../shared/charts/scene.ts";
import type { WidgetChart, WidgetPoint } from "./WidgetChart.ts";

/** What is zero or less is no part of a whole. */
const partsTypes: readonly unknown[] = ["pie", "funnel", "treemap"];

function readValue(point: WidgetPoint): unknown {
  if (isPointRecord(point)) return point.y ?? point.value ?? point.ymin;
  return typeof point === "object" && point !== null ? point[1] : point;
}

/** Whether a chart has anything to show that is not switched off. */
export function hasValues({ series = [] }: WidgetChart, hidden: SwitchedOff): boolean {
  return series.some(({ type, data = [] }, index) => {
    const off = hidden.get(index);
    if (off === "all") return false;
    const isPart = partsTypes.includes(type);
    return data.some((point, place) => {
      const value = off?.has(place) ? undefined : readValue(point);
      return typeof value === "number" && (!isPart || value > 0);
    });
  });
}
