import type { Fields } from "../../widgets/json.ts";

/** What a user has set for the columns of one grid. */
export interface ColumnSettings {
  /** How many decimal places they show, by their data index. */
  readonly precisions?: Readonly<Record<string, number>>;
  /** What the headers of dates are made of, by the index of the dates. */
  readonly headers?: Readonly<Record<number, Fields>>;
  /** Which dates they compare in place of those of the widget, by their data index. */
  readonly timeFrames?: Readonly<Record<string, TimeFrames>>;
  /** How they are drawn as a trend in a column of its own, by their data index. */
  readonly sparklines?: Readonly<Record<string, Fields>>;
  /** In what order they come, or that they follow the order of the rows. For grids of periods. */
  readonly order?: readonly ColumnSort[] | "asRows";
}

/** By the date, or by a measure. */
export interface ColumnSort {
  readonly field: string;
  readonly isAscending: boolean;
}

/** Both by their place among all dates of the widget. */
export interface TimeFrames {
  readonly this: number;
  readonly last: number;
}
