import type { ChartWidgetType } from "../widgets/charts/chart.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";

/**
 * Fields that servers may leave out in one type of chart, because clients know them or find them elsewhere.
 */
interface ChartOmissions {
  /** The type of all series that don't contain their type. */
  readonly seriesType?: string;
  /** The axis has `names` in place of `categories`. */
  readonly hasNames?: boolean;
  /** Fields of the axis that are left out. */
  readonly xAxis?: readonly string[];
  readonly series?: readonly string[];
  /** Fields of points that are left out if each point belongs to a single member. */
  readonly data?: readonly string[];
}

const omissionsByType: Readonly<Record<string, ChartOmissions>> = {
  comparative: {
    seriesType: "column",
    hasNames: true,
    xAxis: ["categoryEncodedHostCodes", "categoryOffSets"],
    series: ["column", "seriesId"],
    data: ["hostCode"],
  },
  multicomparative: {
    seriesType: "column",
    xAxis: ["categoryOffSets"],
    series: ["column", "seriesId"],
  },
  dimensionexception: {
    seriesType: "column",
    xAxis: ["categoryEncodedHostCodes", "categoryOffSets"],
  },
  crosstab: {
    hasNames: true,
    xAxis: ["categoryMemberPaths"],
    series: ["column", "seriesId"],
    data: ["hostCode"],
  },
  trend: { seriesType: "area", xAxis: ["type"], series: ["column", "seriesId"] },
  mmtrend: { seriesType: "area", xAxis: ["type"], series: ["column", "seriesId"] },
  sharetrend: { seriesType: "area", xAxis: ["type"], series: ["column", "seriesId"] },
  comparativetimeseries: { seriesType: "line", xAxis: ["type"], series: ["column", "seriesId"] },
  exceptiontimeseries: { seriesType: "line", xAxis: ["type"] },
  mix: { seriesType: "pie", series: ["column", "seriesId"] },
  waterfall: { seriesType: "waterfall", series: ["column", "seriesId"] },
  scattergram: { seriesType: "scatter", series: ["column", "seriesId"] },
  gauge: { series: ["seriesId"] },
} satisfies Readonly<Record<ChartWidgetType, ChartOmissions>>;

/** Sends each property of a chart only once, and not always in the usual place. */
export function toMinimalChart(widget: Fields): Fields {
  const habits = omissionsByType[String(widget.type)];
  if (!habits || !widget.chart) return widget;
  const {
    chart: chartOptions,
    widgetInfo,
    xAxis,
    yAxis,
    series,
    ...options
  } = toFields(widget.chart);
  const axes = toList(xAxis).map(toFields);
  const seriesList = toList(series).map(toFields);
  const isCrossTab = widget.type === "crosstab";
  const { chartSeriesType, ...properties } = toFields(widget.properties);
  const { inverted, ...others } = toFields(chartOptions);
  return {
    ...widget,
    ...(isCrossTab && { properties }),
    chart: {
      ...options,
      ...fieldUnlessEmpty("chart", {
        ...others,
        ...(inverted === true && { inverted }),
        ...(isCrossTab && { type: seriesList[0]?.type }),
      }),
      ...fieldUnlessEmpty("widgetInfo", {
        ...findFocus(widgetInfo),
        ...(isCrossTab && { chartSeriesType }),
      }),
      ...(axes.length > 0 && { xAxis: axes.map((axis) => writeAxis(axis, habits)) }),
      ...(yAxis !== undefined && { yAxis: toList(yAxis).map(toFields).map(writeValueAxis) }),
      series: seriesList.map((each) =>
        writeSeries(each, habits, findMemberPaths(axes), isCrossTab),
      ),
    },
  };
}

/** Leaves out the field if the object is empty. */
function fieldUnlessEmpty(name: string, fields: Fields): Fields {
  return Object.keys(fields).length > 0 ? { [name]: fields } : {};
}

function findFocus(widgetInfo: unknown): Fields {
  const { paging, focusHostCode } = toFields(widgetInfo);
  return Number(toFields(paging).selectedIndex ?? -1) < 0 ? {} : { paging, focusHostCode };
}

/** Returns the paths of the members, if the chart shows members. */
function findMemberPaths([axis]: readonly Fields[]): readonly unknown[] | undefined {
  return axis?.categories ? toList(axis.categoryMemberPaths) : undefined;
}

function writeAxis(
  { categories, selectedMember, ...axis }: Fields,
  habits: ChartOmissions,
): Fields {
  return {
    ...(categories !== undefined && { [habits.hasNames ? "names" : "categories"]: categories }),
    ...omit(axis, habits.xAxis),
    ...(Number(toFields(selectedMember).index ?? -1) >= 0 && { selectedMember }),
  };
}

function writeValueAxis({ title, ...axis }: Fields): Fields {
  return toFields(title).text ? { title, ...axis } : axis;
}

function writeSeries(
  { data, dataLabels, type, ...series }: Fields,
  habits: ChartOmissions,
  members: readonly unknown[] | undefined,
  isCrossTab: boolean,
): Fields {
  const points = toList(data).map(toFields);
  const { enabled, nameLabelsEnabled, ...labels } = toFields(dataLabels);
  const hasKnownType = isCrossTab || type === habits.seriesType;
  const isOfOneLevel = members?.every((path) => toList(path).length === 1);
  return {
    ...omit(series, habits.series),
    ...(hasKnownType ? {} : { type: replaceLineBySpline(type) }),
    ...(enabled || nameLabelsEnabled ? { dataLabels: { enabled: true, ...labels } } : {}),
    data: (members ? leaveOutEmptyPoints(points) : points.map(leaveOutSameColorValue)).map(
      (point) => (isOfOneLevel ? omit(point, habits.data) : point),
    ),
  };
}

/** Servers may send "spline" in place of "line". */
function replaceLineBySpline(type: unknown): unknown {
  return type === "line" ? "spline" : type;
}

/** Leaves out the `colorValue` of a cell if it is the same as the cell's size. */
function leaveOutSameColorValue({ colorValue, ...cell }: Fields): Fields {
  const isSize = Math.abs(Number(colorValue)) === cell.value;
  return colorValue === undefined || isSize ? cell : { ...cell, colorValue };
}

/** Leaves out points without a figure. The others then contain their position on the axis. */
function leaveOutEmptyPoints(points: readonly Fields[]): readonly Fields[] {
  const filled = points.flatMap((point, x) => (point.y === 0 ? [] : [{ x, ...point }]));
  return filled.length < points.length ? filled : points;
}

function omit(record: Fields, names: readonly string[] = []): Fields {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));
}
