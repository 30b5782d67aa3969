import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { readNumber, readTextOrNumber } from "../../shared/core/readers.ts";
import type { TrellisSettings } from "./readTrellisSettings.ts";

export interface TrellisCell {
  readonly gridRow: number;
  readonly gridCol: number;
  readonly title: string;
  /** The data of the chart, in the host page's format. The page gets a copy of it. */
  readonly chartConfig: JsonObject;
}

/** The name of the value axis, which is shown once for a whole row. */
export interface TrellisLabel {
  readonly gridRow: number;
  readonly gridCol: number;
  readonly side: "left" | "right";
  readonly text: string;
}

/** Returns the charts, and the labels beside them. The server's data is not modified. */
export function createTrellisCells(
  trellisChart: JsonObject,
  settings: TrellisSettings,
  chartType: string,
): { readonly cells: readonly TrellisCell[]; readonly labels: readonly TrellisLabel[] } {
  const axes = toObject(trellisChart.trellisAxisManagement);
  const firstColumn = settings.hasSharedLabels ? 2 : 1;
  const rows = listChartsByRow(trellisChart.trellisMatrix, settings);
  const titles = toObject(trellisChart.trellisMetadataMatrix);
  const cells = rows.flatMap((charts, row) =>
    charts.map(({ chart, column }, position) => {
      const { title } = toObject(toObject(titles[row])[column]);
      // The first and the last chart in a row show the axis labels, even if there are empty cells beside
      // them.
      const positionInRow = { isFirst: position === 0, isLast: position === charts.length - 1 };
      const gridRow = row + 1;
      const gridCol = column + firstColumn;
      const text = (readTextOrNumber(title) ?? "").trim();
      const chartConfig = {
        ...adjustChart(chart, axes, settings, positionInRow),
        chartType,
        gridRow,
        gridCol,
        drawLegend: settings.hasOwnLegends,
        ...(text && { title: text }),
      };
      return { gridRow, gridCol, title: text, chartConfig };
    }),
  );
  const labels = rows.flatMap((charts, row) =>
    charts.length > 0 && settings.hasSharedLabels ? createRowLabels(axes, row + 1, settings) : [],
  );
  return { cells, labels };
}

interface ChartInColumn {
  readonly chart: JsonObject;
  readonly column: number;
}

function listChartsByRow(matrix: unknown, { rows, columns }: TrellisSettings): ChartInColumn[][] {
  return toList(matrix)
    .slice(0, rows)
    .map((row) =>
      toList(row)
        .slice(0, columns)
        .flatMap((chart, column) =>
          isObject(chart) && Object.keys(chart).length > 0 ? [{ chart, column }] : [],
        ),
    );
}

function createRowLabels(
  { hasLeftAxis, leftYAxisLabel, rightYAxisLabel }: JsonObject,
  gridRow: number,
  { columns }: TrellisSettings,
): TrellisLabel[] {
  const left = readTextOrNumber(leftYAxisLabel) ?? "";
  const right = readTextOrNumber(rightYAxisLabel) || (hasLeftAxis ? "" : left);
  const labels = [
    { gridRow, gridCol: 1, side: "left" as const, text: hasLeftAxis ? left : "" },
    { gridRow, gridCol: columns + 2, side: "right" as const, text: right },
  ];
  return labels.filter(({ text }) => text !== "");
}

interface PositionInRow {
  readonly isFirst: boolean;
  readonly isLast: boolean;
}

function adjustChart(
  chart: JsonObject,
  axes: JsonObject,
  settings: TrellisSettings,
  positionInRow: PositionInRow,
): JsonObject {
  const { hasMatchingCategories, hasSharedTooltips } = settings;
  const [memberAxis, ...others] = toObjectList(chart.xAxis);
  const valueAxes = toObjectList(chart.yAxis).map((axis, index) =>
    adjustValueAxis(axis, index, axes, settings, positionInRow),
  );
  return {
    ...chart,
    // If the server doesn't list the value axes, they are not changed.
    ...(valueAxes.length > 0 && { yAxis: valueAxes }),
    ...(memberAxis &&
      !hasMatchingCategories && {
        xAxis: [{ ...memberAxis, scrollbar: { enabled: false } }, ...others],
      }),
    ...(hasSharedTooltips && {
      widgetInfo: { ...toObject(chart.widgetInfo), enableSharedTooltip: true },
    }),
    legend: { enabled: false },
    chart: { ...toObject(chart.chart), backgroundColor: "transparent", reflow: true },
  };
}

function toObjectList(value: unknown): readonly JsonObject[] {
  return toList(value).map(toObject);
}

/**
 * Shows the labels of the axis only at the edge of the row. The title is removed, because it is beside the
 * row.
 */
function adjustValueAxis(
  axis: JsonObject,
  index: number,
  { hasLeftAxis, hasRightAxis, leftYAxisIndex, rightYAxisIndex }: JsonObject,
  { isInverted, hasSharedLabels }: TrellisSettings,
  { isFirst, isLast }: PositionInRow,
): JsonObject {
  const isLeft = index === readNumber(leftYAxisIndex);
  const isRight = index === readNumber(rightYAxisIndex);
  const named =
    hasSharedLabels && (isLeft || isRight)
      ? { ...axis, title: { ...toObject(axis.title), text: "" } }
      : axis;
  if (isInverted) return named;
  if (hasRightAxis && isRight) return labelAxis(named, "right", hasSharedLabels && isLast);
  if (hasLeftAxis && isLeft) return labelAxis(named, "left", hasSharedLabels && isFirst);
  return named;
}

function labelAxis(axis: JsonObject, align: "left" | "right", isShown: boolean): JsonObject {
  const labels = toObject(axis.labels);
  if (!isShown) return { ...axis, labels: { ...labels, enabled: false } };
  const style = { ...toObject(labels.style), textOutline: "1px contrast" };
  return {
    ...axis,
    opposite: align === "right",
    labels: { ...labels, enabled: true, align, x: 0, style },
  };
}
