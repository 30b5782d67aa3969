import { formatRange, yearOf } from "../../company/calendar.ts";
import type { Period } from "../../company/query.ts";
import { formatMemberNames } from "../drills/selections.ts";
import type { WidgetView } from "../WidgetView.ts";

/**
 * The number of days between two dates that are a year apart. It depends on leap years, and on whether whole
 * weeks are compared.
 */
const SHORTEST_YEAR = 52 * 7;
const LONGEST_YEAR = 366;

/** Returns texts for the widget's dates, and for those with which they are compared. */
export function getDateLabels({ company, range, rangeBefore }: WidgetView) {
  const distance = range.first - rangeBefore.first;
  const isYearApart = distance >= SHORTEST_YEAR && distance <= LONGEST_YEAR;
  return isYearApart && yearOf(range.last) === yearOf(company.days.last)
    ? { now: "This year", before: "Last year" }
    : { now: formatRange(range), before: formatRange(rangeBefore) };
}

/** Returns the text for the earlier dates, for use after other words, such as "last year". */
export function getEarlierDateLabel(view: WidgetView): string {
  return getDateLabels(view).before.replace("Last", "last");
}

/** If only some members count in the period, adds their names to the text. */
export function addFilterNames(name: string, { filters = [] }: Period): string {
  return [name, ...filters.map((filter) => formatMemberNames(filter))].join(", ");
}
