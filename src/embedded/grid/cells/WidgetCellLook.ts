import type { CellLook } from "../../../shared/grid-cells/CellTable.ts";
import type { SparklineStyle } from "../state/serverGrid.ts";
import type { Point } from "./sparklines.ts";

/** The controls beside the name of a row, such as the arrow that expands the row. */
export interface MemberControls {
  /** Undefined if the row can't be expanded. */
  readonly isExpanded: boolean | undefined;
  /** Undefined if there is no checkbox. */
  readonly isChecked: boolean | undefined;
  readonly hasMenu: boolean;
  /**
   * Whether there is a button that shows the total of the checked members again after the user has hidden it.
   */
  readonly hasCheckedTotalsButton: boolean;
}

export interface Sparkline {
  readonly points: readonly Point[];
  readonly options: SparklineStyle;
  readonly width: number;
}

export interface WidgetCellLook extends CellLook {
  readonly memberControls?: MemberControls | undefined;
  readonly sparkline?: Sparkline | undefined;
  /** Whether the text is a number that can be shown as a barcode. */
  readonly isBarcode?: boolean;
}
