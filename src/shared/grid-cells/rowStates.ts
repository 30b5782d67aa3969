import type { RowLook } from "./CellTable.ts";

export type RowStates = Pick<RowLook, "isSelected" | "isExpanded" | "isChecked">;

export const NO_STATES: RowStates = { isSelected: false };

/**
 * Tells screen readers what else is only seen. A box belongs to no cell for them: where rows have one,
 * the checked rows are the selected ones, and the one that the rest of the page is about is current.
 */
export function tellStates(element: Element, states: RowStates, known: RowStates): void {
  const { isSelected, isExpanded, isChecked } = states;
  if (isExpanded !== known.isExpanded) element.ariaExpanded = write(isExpanded);
  if (isSelected === known.isSelected && isChecked === known.isChecked) return;
  const hasBox = isChecked !== undefined;
  element.ariaSelected = write(hasBox ? isChecked : isSelected || undefined);
  element.ariaCurrent = write((hasBox && isSelected) || undefined);
}

function write(state: boolean | undefined): string | null {
  return state === undefined ? null : String(state);
}
