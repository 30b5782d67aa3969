import type { CellLook } from "../../../shared/grid-cells/CellTable.ts";
import type { SparklineLook } from "../state/swapGrid.ts";
import type { Point } from "./sparklines.ts";

/** The controls beside the name of a row. */
export interface MemberParts {
  /** Undefined if the row can't be expanded. */
  readonly isOpen: boolean | undefined;
  /** Undefined if there is no checkbox. */
  readonly isChecked: boolean | undefined;
  readonly hasMenu: boolean;
  /** Whether there is a button to show the total of the checked members, which the user has hidden. */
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
  /** Whether the text is a number that can be shown as a barcode. */
  readonly isBarcode?: boolean;
}
