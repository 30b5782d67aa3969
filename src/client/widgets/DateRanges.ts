import type { Range } from "../../shared/charts/range.ts";
import { observeFields } from "../../shared/core/observeFields.ts";

/** Dates that the user has marked by a drag across a chart. */
export interface DateSelection extends Range {
  readonly xMinDate: string;
  readonly xMaxDate: string;
  /** The members whose figures the chart shows. */
  readonly hostCodes: readonly { readonly hostCode: string }[];
}

export interface DateRange extends DateSelection {
  readonly id: string;
  readonly widgetId: number;
}

/** The ranges of dates that the user has marked in the charts of a dashboard, to compare them. */
export class DateRanges {
  all: readonly DateRange[] = [];
  #count = 0;

  constructor() {
    observeFields(this);
  }

  forWidget(widgetId: number): readonly DateRange[] {
    return this.all.filter((range) => range.widgetId === widgetId);
  }

  add(widgetId: number, selection: DateSelection): void {
    const id = `date-range-plotband${this.#count++}`;
    this.all = [...this.all, { ...selection, id, widgetId }];
  }

  remove(id: string): void {
    this.all = this.all.filter((range) => range.id !== id);
  }

  clear(): void {
    this.all = [];
  }
}
