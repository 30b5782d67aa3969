import {
  type Day,
  daysOfMonth,
  listWeekBoundaries,
  splitDay,
  toDay,
  weekdayOf,
} from "../../../shared/core/days.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import {
  type DatePart,
  type DatePartName,
  type DatePartsPicker,
  listYears,
  valueIfInOptions,
} from "./DatePartsPicker.ts";

interface Settings {
  readonly label: string;
  readonly texts: Texts;
  readonly value: Day;
  /**
   * What the user picks: a day, the first or last day of a week, or a month. For a month, there is no field
   * for the day.
   */
  readonly unit: "day" | "week" | "month";
  readonly weekEnding: string;
  readonly isEnd: boolean;
  /** The order of the fields, such as "m/d/Y" for month, day and year. */
  readonly format: string;
  readonly onDone: (day: Day) => void;
}

/**
 * The user can pick years from 20 years ago to 2 years ahead. The list is longer if the selected year is
 * outside this range.
 */
const YEARS_BACK = 20;
const YEARS_AHEAD = 2;

const PART_NAMES: Readonly<Record<string, Exclude<DatePartName, "period">>> = {
  Y: "year",
  m: "month",
  d: "day",
};

const MONTHS = Array.from({ length: 12 }, (_, index) => {
  const month = String(index + 1);
  return { text: month.padStart(2, "0"), value: month };
});

/** The page on which the user picks a day, the start or end of a week, or a month. */
export class DayPicker implements DatePartsPicker {
  readonly #settings: Settings;
  readonly name = "datePicker";
  /**
   * On this page, the user doesn't see the changes on earlier pages of the panel. A tap beside the panel must
   * not apply them.
   */
  readonly changesOnDismiss = "wait";
  /**
   * Stays the same while the user picks a year. Otherwise, the year that was selected before could disappear
   * from the list.
   */
  readonly #yearOptions: readonly PickerOption[];
  year: number;
  month: number;
  /**
   * The last day of the month that the user has picked. If the selected month doesn't have this day, the user
   * must pick another one.
   */
  day: number;

  constructor(settings: Settings) {
    this.#settings = settings;
    const today = new Date();
    const [year, month, day] = settings.value
      ? splitDay(settings.value)
      : [today.getFullYear(), today.getMonth() + 1, today.getDate()];
    const thisYear = today.getFullYear();
    this.#yearOptions = listYears(
      Math.min(thisYear - YEARS_BACK, year),
      Math.max(thisYear + YEARS_AHEAD, year),
    );
    this.year = year;
    this.month = month;
    this.day = day;
    observeFields(this);
  }

  get label(): string {
    return this.#settings.label;
  }

  get parts(): readonly DatePart[] {
    const names = [...this.#settings.format].flatMap((letter) => PART_NAMES[letter] ?? []);
    return names.map((name) => {
      const options = this.#optionsOf(name);
      return { name, options, value: valueIfInOptions(options, String(this[name])) };
    });
  }

  get isComplete(): boolean {
    return this.parts.every(({ value }) => value !== "");
  }

  pickPart(name: DatePartName, value: string): void {
    if (name !== "period") this[name] = Number(value);
  }

  finishPicking(): void {
    if (!this.isComplete) return;
    const { onDone, unit } = this.#settings;
    onDone(toDay(this.year, this.month, unit === "month" ? 1 : this.day));
  }

  #optionsOf(name: DatePartName): readonly PickerOption[] {
    if (name === "month") return MONTHS;
    return name === "day" ? this.#dayOptions : this.#yearOptions;
  }

  get #dayOptions(): readonly PickerOption[] {
    const { isEnd, unit, weekEnding } = this.#settings;
    const isWeek = unit === "week";
    const days = isWeek
      ? listWeekBoundaries(this.year, this.month, weekEnding, isEnd)
      : daysOfMonth(this.year, this.month);
    return days.map((day) => {
      const value = String(splitDay(day)[2]);
      return { value, text: isWeek ? value : `${value} (${this.#shortWeekdayNameOf(day)})` };
    });
  }

  #shortWeekdayNameOf(day: Day): string {
    const { texts } = this.#settings;
    const names = [
      texts.SUNDAY_SHORT,
      texts.MONDAY_SHORT,
      texts.TUESDAY_SHORT,
      texts.WEDNESDAY_SHORT,
      texts.THURSDAY_SHORT,
      texts.FRIDAY_SHORT,
      texts.SATURDAY_SHORT,
    ];
    return names[weekdayOf(day)] ?? "";
  }
}
