import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import {
  type DatePart,
  type DatePartName,
  type DatePartsPicker,
  listYears,
  valueIfInOptions,
} from "./DatePartsPicker.ts";
import type { PeriodDate } from "./DateSetup.ts";

interface Settings {
  readonly label: string;
  readonly dates: readonly PeriodDate[];
  /** The index of the selected period in `dates`. */
  readonly periodIndex: number | undefined;
  readonly onDone: (date: string) => void;
}

/** The page on which the user picks one of the periods that the company has defined. */
export class PeriodPicker implements DatePartsPicker {
  readonly #settings: Settings;
  readonly name = "datePicker";
  readonly changesOnDismiss = "wait";
  /**
   * The index of the picked period in `dates`. If this period isn't in the picked year, the user must pick
   * another one.
   */
  period: number | undefined;
  year: number | undefined;

  constructor(settings: Settings) {
    this.#settings = settings;
    const { dates, periodIndex } = settings;
    this.period = periodIndex;
    this.year = (dates[periodIndex ?? -1] ?? dates.at(-1))?.periodYear;
    observeFields(this);
  }

  get label(): string {
    return this.#settings.label;
  }

  get parts(): readonly DatePart[] {
    const periods = this.#periodOptions;
    const years = this.#settings.dates.map(({ periodYear }) => periodYear);
    return [
      { name: "period", options: periods, value: valueIfInOptions(periods, String(this.period)) },
      {
        name: "year",
        options: years.length > 0 ? listYears(Math.min(...years), Math.max(...years)) : [],
        value: String(this.year ?? ""),
      },
    ];
  }

  get isComplete(): boolean {
    return this.parts.every(({ value }) => value !== "");
  }

  pickPart(name: DatePartName, value: string): void {
    if (name === "period" || name === "year") this[name] = Number(value);
  }

  finishPicking(): void {
    const { dates, onDone } = this.#settings;
    const picked = dates[this.period ?? -1];
    if (this.isComplete && picked) onDone(picked.date);
  }

  get #periodOptions(): readonly PickerOption[] {
    return this.#settings.dates.flatMap(({ dateString, periodYear }, index) =>
      periodYear === this.year ? [{ text: dateString, value: String(index) }] : [],
    );
  }
}
