import { readTextOrNumber } from "../../../shared/core/readers.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { formatGaugeValue, gaugePointOf } from "./prepareGauge.ts";

/** A figure, and the style classes that the server has given it. */
export interface NumericBlock {
  readonly id: string;
  readonly text: string;
  readonly marks: string;
  /** The text after the figure, such as "vs. last year". */
  readonly versus?: string;
}

interface NumericGauge {
  readonly value: NumericBlock;
  readonly changes: readonly NumericBlock[];
  readonly before?: NumericBlock | undefined;
}

type Fields = { readonly [name: string]: unknown };

/** This class colours whole cells in grids, and has no meaning here. */
const CELL_MARK = "tabstyle-cell";

function joinHighlightClasses(...names: readonly unknown[]): string {
  return names.filter((name) => typeof name === "string" && name !== CELL_MARK).join(" ");
}

/** Returns an empty list if the value is missing. */
function blockOf(id: string, value: unknown, marks: string): NumericBlock[] {
  const text = readTextOrNumber(value);
  return text ? [{ id, text, marks }] : [];
}

function readChanges(point: Fields): readonly NumericBlock[] {
  return ["first", "second", "third"].flatMap((name) =>
    blockOf(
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
  isNew: boolean,
  locale = "en",
): NumericGauge | undefined {
  const given = gaugePointOf(chart);
  if (!given) return undefined;
  const point = given as Fields;
  const series = (chart.series?.[0] ?? {}) as Fields;
  const text = formatGaugeValue(given, locale);
  const value = {
    id: "value",
    text,
    marks: joinHighlightClasses(series.highlightClass, point.color),
  };
  if (isNew) return { value, changes: readChanges(point) };
  const versus = readTextOrNumber(point.changeValue);
  const changeMarks = joinHighlightClasses(point.secondHighlightClass, series.color);
  const changes = blockOf("change", point.thisValue, changeMarks);
  const beforeMarks = joinHighlightClasses(point.lastHighlightColor, point.lastHighlightClass);
  return {
    value,
    changes: changes.map((one) => (versus ? { ...one, versus } : one)),
    before: blockOf("before", point.lastValue, beforeMarks)[0],
  };
}
