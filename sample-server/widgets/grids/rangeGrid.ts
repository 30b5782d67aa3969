import { type DateRange, formatPeriod, formatRange } from "../../company/calendar.ts";
import { formatValue, type Measure } from "../../company/measures.ts";
import { type Row, valueIn } from "../../company/query.ts";
import { listParts, readUnit } from "../dates/units.ts";
import { toFields, toList } from "../json.ts";
import { askForAll, listMembers, type WidgetView } from "../view.ts";

interface Marked extends DateRange {
  readonly id: string;
}

/**
 * Returns a grid with the figures of the dates that the user has marked in the chart. Each mark has a column.
 */
export function compareDates(view: WidgetView): object | undefined {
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
      headerTrees: marked.map(({ id }) => ({ id, children: [{ id: nameColumn(id) }] })),
      headerMap: Object.fromEntries(marked.flatMap(describeMark)),
      leafHeaders: marked.map(({ id }) => nameColumn(id)),
    },
    rows: {
      renderHeaders: true,
      headerTrees: lines.map(({ id }) => ({ id })),
      headerMap: Object.fromEntries(lines.map(({ id, name }) => [id, { text: name }])),
    },
    records: lines.map((line) => ({
      rowId: line.id,
      ...Object.assign({}, ...marked.map(({ id }, index) => writeValue(id, line, index))),
    })),
  };
}

/** Clients send the texts of the first and the last point, such as "Oct 2026". */
function readMark(view: WidgetView, mark: unknown): Marked[] {
  const { id, startDate, endDate } = toFields(mark);
  const unit = readUnit(view);
  const parts = listParts(view, unit);
  const find = (date: unknown) => parts.find((part) => formatPeriod(part, unit) === date);
  const [start, end] = [find(startDate), find(endDate)];
  return start && end ? [{ id: String(id), first: start.first, last: end.last }] : [];
}

/** Adds a colour if the figure is better or worse than at the previous mark. */
function writeValue(id: string, { measure, values }: Line, index: number): object {
  const name = nameColumn(id);
  const [before, present] = [values[index - 1], values[index]];
  if (!before || !present || before.value === present.value) return { [name]: present?.text };
  const isWorse = present.value > before.value === (measure.isBurden ?? false);
  return { [name]: present.text, [`${name}_color`]: isWorse ? "red" : "green" };
}

function nameColumn(id: string): string {
  return `${id}_value`;
}

function describeMark({ id, first, last }: Marked): [string, object][] {
  const days = last - first + 1;
  const dataIndex = nameColumn(id);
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
  const write = (row: Row, measure = measures[0]) =>
    periods.map((_, period) => {
      const value = valueIn(row, measure, period);
      return { value, text: formatValue(value, measure.unit) };
    });
  const chosen = toList(parameter.selectedMembersForDateRange).map(
    (member) => toFields(member).hostCode,
  );
  if (by && chosen.length > 0) {
    const rows = listMembers(view, by, periods);
    return chosen
      .flatMap((hostCode) => rows.find(({ member }) => member.hostCode === hostCode) ?? [])
      .map(({ member, row }) => ({
        id: member.hostCode,
        name: member.name,
        measure: measures[0],
        values: write(row),
      }));
  }
  const { row } = askForAll(view, periods);
  return measures.map((measure) => ({
    id: String(measure.id),
    name: measure.name,
    measure,
    values: write(row, measure),
  }));
}
