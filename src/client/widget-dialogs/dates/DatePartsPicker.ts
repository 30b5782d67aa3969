import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";

export type DatePartName = "day" | "month" | "year" | "period";

export interface DatePart {
  readonly name: DatePartName;
  readonly options: readonly PickerOption[];
  /** The value of the selected option. Empty if none is selected. */
  readonly value: string;
}

/** A page on which the user picks the parts of a date, such as day, month and year. */
export interface DatePartsPicker extends PanelPage {
  readonly label: string;
  readonly parts: readonly DatePart[];
  readonly isComplete: boolean;
  pickPart(name: DatePartName, value: string): void;
  finishPicking(): void;
}

/** Returns the value if it is one of the options, and otherwise an empty text. */
export function valueIfInOptions(options: readonly PickerOption[], value: string): string {
  return options.some((option) => option.value === value) ? value : "";
}

export function listYears(from: number, to: number): readonly PickerOption[] {
  return Array.from({ length: to - from + 1 }, (_, index) => {
    const year = String(from + index);
    return { text: year, value: year };
  });
}
