import { type DateRange, formatRange, weekdayOf } from "../../company/calendar.ts";
import type { DateSetup } from "../../widgets/dates/DateSetup.ts";
import { COMPARISON_PRESETS, listRangePresets, OWN_DATES } from "../../widgets/dates/presets.ts";
import type { ColumnGroup } from "../../widgets/grids/columns.ts";
import type { Fields } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";

const WEEKDAYS = "Mon Tue Wed Thu Fri Sat Sun".split(" ");

/** Returns the dates above a group of columns, in the format that is set for the widget. */
export function nameDates(
  group: ColumnGroup,
  view: WidgetView,
  display: Fields,
): string | undefined {
  if (group.text === undefined) return undefined;
  const { setups, range, rangeBefore } = view;
  const index = indexOfDates(group);
  const setup = setups[index ?? 0];
  if (!setup) return group.text;
  if (group.id === "last") {
    const preset = COMPARISON_PRESETS.find(({ key }) => key === setup.compared?.preset);
    return writeDates(rangeBefore, preset, display);
  }
  if (index === undefined || setup.name) return group.text;
  const dates = index === 0 ? range : setup.range;
  return writeDates(dates, findPreset(setup), display);
}

/** Returns the index of the date setup to which the columns belong. */
export function indexOfDates({ id, setup }: ColumnGroup): number | undefined {
  return id === "this" ? 0 : setup;
}

interface Preset {
  readonly key: number;
  readonly value: string;
}

function findPreset(setup: DateSetup): Preset | undefined {
  return listRangePresets(setup).find(({ key }) => key === setup.preset);
}

/** Dates without a description are always written in full. */
function writeDates(range: DateRange, preset: Preset | undefined, display: Fields): string {
  const { dateDescription, dateDetailed = true, dateIncludeDayOfWeek } = display;
  const description = dateDescription && preset?.key !== OWN_DATES ? preset?.value : undefined;
  if (!dateDetailed && description) return description;
  const days = dateDetailed && dateIncludeDayOfWeek ? withWeekdays(range) : formatRange(range);
  return description ? `${description}, ${days}` : days;
}

function withWeekdays({ first, last }: DateRange): string {
  const days = first === last ? [first] : [first, last];
  return days
    .map((day) => `${WEEKDAYS[weekdayOf(day)]} ${formatRange({ first: day, last: day })}`)
    .join(" - ");
}
