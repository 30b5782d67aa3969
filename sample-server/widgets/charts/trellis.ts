import { type Fields, toFields, toList } from "../json.ts";
import { COLORS } from "../memberColors.ts";
import type { WidgetView } from "../WidgetView.ts";
import { type ChartWidgetType, makeChart } from "./chart.ts";
import { listLargestFirst } from "./chartParts.ts";

/** Repeats the widget's chart for each member of a dimension. All charts have the same scale. */
export function makeTrellis(view: WidgetView, type: ChartWidgetType) {
  const { trellis } = view.widget;
  if (!trellis) return undefined;
  const { rows, columns, hasBorder = false } = trellis;
  const dimension = view.company.dimensions[trellis.by];
  const members = listLargestFirst(view, dimension, [view.range]).slice(0, rows * columns);
  const charts = members.map(({ member: { hostCode } }) => {
    const filters = [...view.filters, { dimension, hostCodes: [hostCode] }];
    return setSeriesColors(makeChart({ ...view, filters }, type));
  });
  const max = roundUp(Math.max(0, ...charts.flatMap(listValues)));
  const [measure] = view.measures;
  const toMatrix = <Item>(items: readonly Item[]) =>
    Array.from({ length: rows }, (_, row) =>
      // If there are fewer members than cells, the remaining cells are null.
      Array.from({ length: columns }, (_, column) => items[row * columns + column] ?? null),
    );
  return {
    trellisChartConfig: {
      enableSharedLegend: true,
      allYAxisLabelsSame: true,
      trellisSetup: { rows, columns },
      trellisStyling: { trellisStyle: "", headerCSS: "", spacing: 0, showBorder: hasBorder },
    },
    trellisAxisManagement: {
      hasLeftAxis: true,
      hasRightAxis: false,
      hasTooManyYAxis: false,
      leftYAxisLabel: measure.name,
      rightYAxisLabel: "",
      leftYAxisIndex: 0,
    },
    trellisMatrix: toMatrix(charts.map((chart) => ({ ...chart, yAxis: [{ min: 0, max }] }))),
    trellisMetadataMatrix: toMatrix(members.map(({ member }) => ({ title: member.name }))),
    sharedLegend: toList(charts[0]?.series)
      .map(toFields)
      .map(({ name, color }) => ({ name, color })),
  };
}

/** Sets the colours of all series, because the shared legend shows them, too. */
function setSeriesColors(chart: Fields): Fields {
  const series = toList(chart.series)
    .map(toFields)
    .map((one, index) => ({ color: COLORS[index % COLORS.length], ...one }));
  return { ...chart, series };
}

function listValues({ series }: Fields): number[] {
  const points = toList(series).flatMap((one) => toList(toFields(one).data).map(toFields));
  return points.map(({ y }) => Number(y)).filter(Number.isFinite);
}

/** Rounds up to a number that is easy to read, such as 2,500. */
function roundUp(value: number): number {
  const unit = 10 ** Math.floor(Math.log10(Math.max(value, 1)));
  return Math.ceil((2 * value) / unit) * (unit / 2);
}
