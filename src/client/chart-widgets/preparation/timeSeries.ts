import { defaultColors, toSolidColor } from "../../../shared/charts/colors.ts";
import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";
import { addEmptyPointsForDates } from "./addEmptyPoints.ts";
import type { ChartSettings } from "./ChartKind.ts";
import { changeColorOpacity } from "./colors.ts";
import { mapSeries } from "./mapSeries.ts";

const FILL_OPACITY = 0.3;

/** If the designer has chosen a colour, uses it for the line, and a translucent one for the area below. */
function applyDesignerColor(series: WidgetSeries, seriesColors: readonly string[]): WidgetSeries {
  const { color, useHighlightColors } = series;
  if (typeof color !== "string" || useHighlightColors) return series;
  if (seriesColors.some((own) => own.toLowerCase() === color.toLowerCase())) return series;
  return { ...series, lineColor: color, fillColor: changeColorOpacity(color, FILL_OPACITY) };
}

export function withTranslucentAreas(
  chart: WidgetChart,
  { seriesColors = defaultColors }: ChartSettings,
): WidgetChart {
  return mapSeries(addEmptyPointsForDates(chart), (series) =>
    applyDesignerColor(series, seriesColors),
  );
}

export function createShareTrendOptions(
  serverChart: WidgetChart,
  settings: ChartSettings,
): WidgetChart {
  const colored = withTranslucentAreas(serverChart, settings);
  // Shares are compared with the whole, so their axis must include zero.
  const chart = settings.properties.showPercent
    ? { ...colored, canUseDynamicScaling: false }
    : colored;
  if (chart.series?.[0]?.stacking !== "percent") return chart;
  const [first, ...others] = chart.yAxis ?? [];
  return first ? { ...chart, yAxis: [{ ...first, ceiling: 100 }, ...others] } : chart;
}

/** Draws the last measure behind the others, with a translucent area. */
export function createMultiMeasureTrendOptions(
  chart: WidgetChart,
  { colors }: ChartSettings,
): WidgetChart {
  const last = (chart.series?.length ?? 0) - 1;
  return mapSeries(chart, (series, index) => {
    if (index !== last || (series.type ?? "area") !== "area") return series;
    const color = series.color ?? colors[index % colors.length];
    return {
      ...series,
      zIndex: 0,
      ...(color && { fillColor: changeColorOpacity(toSolidColor(color), FILL_OPACITY) }),
    };
  });
}
