import type { RowLook } from "../../../shared/grid-cells/CellTable.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { GridRow } from "../gridData.ts";

interface RowContext {
  readonly canExpand: boolean;
  readonly looksSelected: (row: GridRow) => boolean;
  readonly isSummary: (row: GridRow) => boolean;
}

export function describeRow(
  row: GridRow,
  previous: GridRow | undefined,
  { canExpand, looksSelected, isSummary }: RowContext,
): RowLook {
  const { groupBy = 1, leaf, isExpanded = false, rowType } = row;
  const isSelected = looksSelected(row);
  const isSum = isSummary(row);
  return {
    className: classNames(
      "grid-row",
      rowType && `gridrow-${rowType}`,
      isSum && "grid-summary",
      isSum && previous && !isSummary(previous) && "is-first",
      isSelected && "orvane-selected",
    ),
    isSelected,
    level: canExpand ? groupBy : undefined,
    isExpanded: canExpand && leaf === false ? isExpanded : undefined,
  };
}
