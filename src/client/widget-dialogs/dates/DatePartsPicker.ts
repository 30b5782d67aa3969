import type { PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";

export type DatePartName = "day" | "month" | "year" | "period";

/** One part of a date, chosen by itself. */
export interface DatePart {
  readonly name: DatePartName;
  readonly options: readonly PickerOption[];
  /** Empty while none of the options is chosen. */
  readonly value: string;
}

/** A page on which a date is put together from its parts. */
export interface DatePartsPicker extends PanelPage {
  readonly label: string;
  readonly parts: readonly DatePart[];
  /** No part is missing. */
  readonly isComplete: boolean;
  pick(name: DatePartName, value: string): void;
  done(): void;
}

/** The value of an option, or nothing if it is not offered (any more). */
export function findValue(options: readonly PickerOption[], value: string): string {
  return options.some((option) => option.value === value) ? value : "";
}

export function listYears(from: number, to: number): readonly PickerOption[] {
  return Array.from({ length: to - from + 1 }, (_, index) => {
    const year = String(from + index);
    return { text: year, value: year };
  });
}
