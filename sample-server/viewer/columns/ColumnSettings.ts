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
  /** Worked out from others, the oldest first. */
  readonly added?: readonly AddedColumn[];
  /** By their data index. */
  readonly removed?: readonly string[];
  /** One after the other. */
  readonly moves?: readonly ColumnMove[];
  /** In pixels, as dragged. */
  readonly widths?: Readonly<Record<string, number>>;
  /** Those whose figures the chart leaves out, by their data index. */
  readonly unmarked?: readonly string[];
  /** Numbers for scanners that are shown as mere numbers. */
  readonly withoutBars?: readonly string[];
}

export interface AddedColumn {
  readonly kind: string;
  /** From which one it is worked out. */
  readonly dataIndex: string;
  /** With which one that is compared. */
  readonly other?: string | undefined;
  /** Of what it shows the parts, in a cross tab. */
  readonly mix?: string | undefined;
}

/** Both are columns, or groups of them. */
interface ColumnMove {
  readonly id: string;
  /** What stood where the moved one stands now. */
  readonly neighbour: string;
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
