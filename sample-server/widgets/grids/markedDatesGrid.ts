import { type DateRange, formatPeriod, formatRange } from "../../company/calendar.ts";
import { formatValue, type Measure } from "../../company/measures.ts";
import { calculateMeasure, type FigureRow } from "../../company/query.ts";
import { getTimeUnit, listShownPeriods } from "../dates/timeUnits.ts";
import { toFields, toList } from "../json.ts";
import { listMembersWithFigures, queryTotal, type WidgetView } from "../WidgetView.ts";

interface MarkedRange extends DateRange {
  readonly id: string;
}

/**
 * Returns a grid with the figures of the dates that the user has marked in the chart. Each mark has a column.
 */
export function makeMarkedDatesGrid(view: WidgetView): object | undefined {
  const marks = toList(view.parameter.selectedDateRanges);
  if (marks.length === 0) return undefined;
  const marked = marks
    .flatMap((mark) => readMark(view, mark))
    .sort((one, other) => one.first - other.first);
  if (marked.length === 0) return { message: "The chart no longer shows these dates." };
  const lines = listLines(view, marked);
  if (lines.length === 0) return { message: "There are no figures for these dates." };
  return {
    columns: {
      headerTrees: marked.map(({ id }) => ({ id, children: [{ id: getColumnId(id) }] })),
      headerMap: Object.fromEntries(marked.flatMap(describeMark)),
      leafHeaders: marked.map(({ id }) => getColumnId(id)),
    },
    rows: {
      renderHeaders: true,
      headerTrees: lines.map(({ id }) => ({ id })),
      headerMap: Object.fromEntries(lines.map(({ id, name }) => [id, { text: name }])),
    },
    records: lines.map((line) => ({
      rowId: line.id,
      ...Object.assign({}, ...marked.map(({ id }, index) => describeMarkCell(id, line, index))),
    })),
  };
}

/** Clients send the texts of the first and the last point, such as "Oct 2026". */
function readMark(view: WidgetView, mark: unknown): MarkedRange[] {
  const { id, startDate, endDate } = toFields(mark);
  const unit = getTimeUnit(view);
  const parts = listShownPeriods(view, unit);
  const find = (date: unknown) => parts.find((part) => formatPeriod(part, unit) === date);
  const [start, end] = [find(startDate), find(endDate)];
  return start && end ? [{ id: String(id), first: start.first, last: end.last }] : [];
}

/** Adds a colour if the figure is better or worse than at the previous mark. */
function describeMarkCell(id: string, { measure, values }: Line, index: number): object {
  const name = getColumnId(id);
  const [previous, current] = [values[index - 1], values[index]];
  if (!previous || !current || previous.value === current.value) return { [name]: current?.text };
  const isWorse = current.value > previous.value === (measure.isLowerBetter ?? false);
  return { [name]: current.text, [`${name}_color`]: isWorse ? "red" : "green" };
}

function getColumnId(id: string): string {
  return `${id}_value`;
}

function describeMark({ id, first, last }: MarkedRange): [string, object][] {
  const days = last - first + 1;
  const dataIndex = getColumnId(id);
  return [
    [id, { text: formatRange({ first, last }), headerType: "dateTime" }],
    [dataIndex, { dataIndex, text: days === 1 ? "1 day" : `${days} days`, align: "right" }],
  ];
}

interface Line {
  readonly id: string;
  readonly name: string;
  readonly measure: Measure;
  readonly values: readonly { readonly value: number; readonly text: string }[];
}

/** Returns a row for each member whose line the chart shows, or for each measure. */
function listLines(view: WidgetView, periods: readonly DateRange[]): Line[] {
  const { by, measures, parameter } = view;
  const write = (row: FigureRow, measure = measures[0]) =>
    periods.map((_, period) => {
      const value = calculateMeasure(row, measure, period);
      return { value, text: formatValue(value, measure.unit) };
    });
  const chosen = toList(parameter.selectedMembersForDateRange).map(
    (member) => toFields(member).hostCode,
  );
  if (by && chosen.length > 0) {
    const rows = listMembersWithFigures(view, by, periods);
    return chosen
      .flatMap((hostCode) => rows.find(({ member }) => member.hostCode === hostCode) ?? [])
      .map(({ member, row }) => ({
        id: member.hostCode,
        name: member.name,
        measure: measures[0],
        values: write(row),
      }));
  }
  const { row } = queryTotal(view, periods);
  return measures.map((measure) => ({
    id: String(measure.id),
    name: measure.name,
    measure,
    values: write(row, measure),
  }));
}
