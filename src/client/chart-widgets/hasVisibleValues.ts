import { isPointRecord } from "../../shared/charts/options.ts";
import type { WidgetChart, WidgetPoint } from "./WidgetChart.ts";

/** These types show parts of a whole, where values of zero or less are not visible. */
const TYPES_FOR_SHARES: readonly unknown[] = ["pie", "funnel", "treemap"];

function getValue(point: WidgetPoint): unknown {
  if (isPointRecord(point)) return point.y ?? point.value ?? point.ymin;
  return typeof point === "object" && point !== null ? point[1] : point;
}

export function hasNumericValue(point: WidgetPoint): boolean {
  return typeof getValue(point) === "number";
}

export function hasVisibleValues({ series = [] }: WidgetChart): boolean {
  return series.some(({ type, data = [] }) => {
    const isShare = TYPES_FOR_SHARES.includes(type);
    return data.some((point) => {
      const value = getValue(point);
      return typeof value === "number" && (!isShare || value > 0);
    });
  });
}
