import { isPointRecord } from "../../shared/charts/options.ts";
import type { WidgetChart, WidgetPoint } from "./WidgetChart.ts";

/** These types show parts of a whole, where values of zero or less are not visible. */
const partsTypes: readonly unknown[] = ["pie", "funnel", "treemap"];

function readValue(point: WidgetPoint): unknown {
  if (isPointRecord(point)) return point.y ?? point.value ?? point.ymin;
  return typeof point === "object" && point !== null ? point[1] : point;
}

export function hasValue(point: WidgetPoint): boolean {
  return typeof readValue(point) === "number";
}

/** Whether a chart has any visible value. */
export function hasValues({ series = [] }: WidgetChart): boolean {
  return series.some(({ type, data = [] }) => {
    const isPart = partsTypes.includes(type);
    return data.some((point) => {
      const value = readValue(point);
      return typeof value === "number" && (!isPart || value > 0);
    });
  });
}
