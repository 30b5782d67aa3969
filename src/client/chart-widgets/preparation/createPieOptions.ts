import { isPointRecord } from "../../../shared/charts/options.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetProperties } from "../../widgets/WidgetProperties.ts";
import { toPointRecord } from "../chartMembers.ts";
import type { WidgetChart, WidgetPoint, WidgetPointRecord, WidgetSeries } from "../WidgetChart.ts";
import type { ChartSettings } from "./ChartKind.ts";

const HOLE_PERCENT = 30;
const NECK_WIDTH = "20%";

/**
 * The series decides whether its slices have labels. The widget's properties decide what the labels contain.
 */
function chooseLabels(series: WidgetSeries, properties: WidgetProperties): WidgetSeries {
  const { enableChartDataLabels, enableChartNameLabels } = properties;
  const [labels] = [series.dataLabels].flat();
  const isOn = labels?.enabled || labels?.nameLabelsEnabled;
  if (!isOn || !(enableChartDataLabels || enableChartNameLabels)) return series;
  const enabled = enableChartDataLabels === true;
  const nameLabelsEnabled = enableChartNameLabels === true;
  return { ...series, dataLabels: { ...labels, enabled, nameLabelsEnabled } };
}

function shapeSeries(series: WidgetSeries, { doughnutHoleSize }: WidgetProperties): WidgetSeries {
  if (series.type === "funnel") return { ...series, neckWidth: NECK_WIDTH };
  if (series.stacking !== "normal") return series;
  return { ...series, innerSize: `${readNumber(doughnutHoleSize) ?? HOLE_PERCENT}%` };
}

/**
 * If no value is positive, such as in a chart of losses, the slices are as large as if all values were
 * positive.
 */
function withPositiveValues(data: readonly WidgetPoint[]): readonly WidgetPointRecord[] {
  const records = data.map(toPointRecord);
  if (records.some(({ y }) => typeof y === "number" && y > 0)) return records;
  return records.map((record) =>
    typeof record.y === "number" && record.y < 0
      ? { ...record, y: -record.y, uncappedY: record.y }
      : record,
  );
}

/**
 * Gives each slice a colour, which the legend uses, too. A slice that has an `x` is focused, so it is pulled
 * out.
 */
export function createPieOptions(
  chart: WidgetChart,
  { properties, colors }: ChartSettings,
): WidgetChart {
  // Don't use the widget's property of the same name. It is for the grid, and most answers set it.
  const isFocusShown = Reflect.get(chart, "widgetInfo")?.disableFocusHighlighting !== true;
  const prepare = (record: WidgetPointRecord, index: number): WidgetPoint => {
    const color = colors[index % colors.length];
    const sliced = isFocusShown && record.x !== undefined;
    return { ...(color && { color }), ...record, sliced };
  };
  return {
    ...chart,
    series: (chart.series ?? []).map((series) => ({
      ...shapeSeries(chooseLabels(series, properties), properties),
      data: withPositiveValues(series.data ?? []).map(prepare),
    })),
  };
}

export function findExplodedSlice({ series }: WidgetChart): number | undefined {
  const slice = series?.[0]?.data?.findIndex((point) => isPointRecord(point) && point.sliced);
  return slice === -1 ? undefined : slice;
}

/** Pulls only this slice out of the pie or, with null, none. */
export function explodeSlice(chart: WidgetChart, sliceIndex: number | null): WidgetChart {
  const [first, ...others] = chart.series ?? [];
  if (!first) return chart;
  const data = (first.data ?? []).map((point, index) =>
    isPointRecord(point) ? { ...point, sliced: index === sliceIndex } : point,
  );
  return { ...chart, series: [{ ...first, data }, ...others] };
}

/**
 * Returns the host code of the member that the user has searched for, if it is on the current page of
 * members.
 */
export function getFocusedHostCode(widget: Widget): unknown {
  const { paging, focusHostCode } = widget.copyChartSettings() ?? {};
  if (typeof paging !== "object" || paging === null) return undefined;
  const index = readNumber(Reflect.get(paging, "selectedIndex"));
  return index !== undefined && index >= 0 ? focusHostCode : undefined;
}
