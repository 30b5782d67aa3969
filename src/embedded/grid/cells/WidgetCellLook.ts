import type { CellLook } from "../../../shared/grid-cells/CellTable.ts";
import type { SparklineLook } from "../state/swapGrid.ts";
import type { Point } from "./sparklines.ts";

/** What stands around the name of a row. */
export interface MemberParts {
  /** Undefined for a row without others below it. */
  readonly isOpen: boolean | undefined;
  /** Undefined where there is no box to check. */
  readonly isChecked: boolean | undefined;
  readonly hasMenu: boolean;
  /** Offers to show the sum of the checked members again. */
  readonly hasSubtotalControl: boolean;
}

export interface Sparkline {
  readonly points: readonly Point[];
  readonly options: SparklineLook;
  readonly width: number;
}

export interface WidgetCellLook extends CellLook {
  readonly member?: MemberParts | undefined;
  readonly sparkline?: Sparkline | undefined;
  /** The text is a number that can be shown as bars. */
  readonly isBarcode?: boolean;
}
