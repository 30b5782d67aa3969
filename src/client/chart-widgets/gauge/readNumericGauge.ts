import { readTextOrNumber } from "../../../shared/core/readers.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { formatGaugeValue, getGaugePoint } from "./createGaugeOptions.ts";

/** A figure, and the style classes that the server has given it. */
export interface GaugeFigure {
  readonly id: string;
  readonly text: string;
  readonly highlightClasses: string;
  /** The text after the figure, such as "vs. last year". */
  readonly comparedWith?: string;
}

interface NumericGaugeContent {
  readonly value: GaugeFigure;
  readonly changes: readonly GaugeFigure[];
  readonly previousValue?: GaugeFigure | undefined;
}

type Fields = { readonly [name: string]: unknown };

/** Servers also send this class for the cells of grids. Gauges ignore it. */
const CELL_HIGHLIGHT_CLASS = "tabstyle-cell";

function joinHighlightClasses(...names: readonly unknown[]): string {
  return names
    .filter((name) => typeof name === "string" && name !== CELL_HIGHLIGHT_CLASS)
    .join(" ");
}

/** Returns an empty list if the value is missing. */
function createFigures(id: string, value: unknown, highlightClasses: string): GaugeFigure[] {
  const text = readTextOrNumber(value);
  return text ? [{ id, text, highlightClasses }] : [];
}

function readChanges(point: Fields): readonly GaugeFigure[] {
  return ["first", "second", "third"].flatMap((name) =>
    createFigures(
      name,
      point[`${name}Value`],
      joinHighlightClasses(point[`${name}HighlightClass`], point[`${name}HighlightColor`]),
    ),
  );
}

/**
 * With the feature `numericGaugeUpdate`, servers send up to three figures for comparison. Without it, they
 * send the previous value and the change.
 */
export function readNumericGauge(
  chart: WidgetChart,
  hasComparisons: boolean,
  locale = "en",
): NumericGaugeContent | undefined {
  const gaugePoint = getGaugePoint(chart);
  if (!gaugePoint) return undefined;
  const point = gaugePoint as Fields;
  const series = (chart.series?.[0] ?? {}) as Fields;
  const text = formatGaugeValue(gaugePoint, locale);
  const value = {
    id: "value",
    text,
    highlightClasses: joinHighlightClasses(series.highlightClass, point.color),
  };
  if (hasComparisons) return { value, changes: readChanges(point) };
  const comparedWith = readTextOrNumber(point.changeValue);
  const changeMarks = joinHighlightClasses(point.secondHighlightClass, series.color);
  const changes = createFigures("change", point.thisValue, changeMarks);
  const beforeMarks = joinHighlightClasses(point.lastHighlightColor, point.lastHighlightClass);
  return {
    value,
    changes: changes.map((one) => (comparedWith ? { ...one, comparedWith } : one)),
    previousValue: createFigures("before", point.lastValue, beforeMarks)[0],
  };
}
