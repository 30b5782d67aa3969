import type { Fields } from "../../widgets/json.ts";

/** A user's settings for the columns of one grid. Columns are identified by their data index. */
export interface ColumnSettings {
  /** The number of decimal places. */
  readonly precisions?: Readonly<Record<string, number>>;
  /** The parts of the headers above dates, by the index of the date setup. */
  readonly headers?: Readonly<Record<number, Fields>>;
  /** Dates that a column compares instead of those of the widget. */
  readonly timeFrames?: Readonly<Record<string, TimeFrames>>;
  /** The options of trend columns, by the column whose figures they show. */
  readonly sparklines?: Readonly<Record<string, Fields>>;
  /**
   * The order of the columns in a grid whose columns are periods. `asRows` means the sort order of the rows.
   */
  readonly order?: readonly ColumnSort[] | "asRows";
  /** Columns that are calculated from others. The oldest is first. */
  readonly added?: readonly AddedColumn[];
  readonly removed?: readonly string[];
  /** Applied one after the other. */
  readonly moves?: readonly ColumnMove[];
  /** In pixels. */
  readonly widths?: Readonly<Record<string, number>>;
  /** Columns that the chart leaves out. */
  readonly unmarked?: readonly string[];
  /** Columns with article numbers that are shown without a barcode. */
  readonly withoutBars?: readonly string[];
}

export interface AddedColumn {
  readonly kind: string;
  /** The column from which this one is calculated. */
  readonly dataIndex: string;
  /** The column with which that one is compared. */
  readonly other?: string | undefined;
  /** What percentages refer to, such as `mixRows` for the sum of the row. */
  readonly mix?: string | undefined;
}

/** `id` and `neighbour` are either two columns or two groups of columns. */
interface ColumnMove {
  readonly id: string;
  /** The column or group whose position the moved one takes. */
  readonly neighbour: string;
}

/** Sorts by the date or by a measure. */
export interface ColumnSort {
  readonly field: string;
  readonly isAscending: boolean;
}

/** Two indexes in the list of all dates of the widget. */
export interface TimeFrames {
  readonly this: number;
  readonly last: number;
}
