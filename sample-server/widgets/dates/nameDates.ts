import { formatRange, yearOf } from "../../company/calendar.ts";
import type { Period } from "../../company/query.ts";
import { nameMembers } from "../drills/selections.ts";
import type { WidgetView } from "../view.ts";

/** A year lies between the two, but for the days by which weeks and leap years move it. */
const SHORTEST_YEAR = 52 * 7;
const LONGEST_YEAR = 366;

/** What people call a widget's dates, and those that it compares them with. */
export function nameDates({ company, range, rangeBefore }: WidgetView) {
  const distance = range.first - rangeBefore.first;
  const isYearApart = distance >= SHORTEST_YEAR && distance <= LONGEST_YEAR;
  return isYearApart && yearOf(range.last) === yearOf(company.days.last)
    ? { now: "This year", before: "Last year" }
    : { now: formatRange(range), before: formatRange(rangeBefore) };
}

/** The same within a text. */
export function nameBefore(view: WidgetView): string {
  return nameDates(view).before.replace("Last", "last");
}

/** Figures that only some members make up say so beside their dates, or whatever names them. */
export function nameFiltered(name: string, { filters = [] }: Period): string {
  return [name, ...filters.map((filter) => nameMembers(filter))].join(", ");
}
