import type { RowLook } from "./CellTable.ts";

export type RowStates = Pick<RowLook, "isSelected" | "isExpanded" | "isChecked">;

export const NO_STATES: RowStates = { isSelected: false };

/**
 * Tells screen readers the states of a row. Because screen readers can't tell that a checkbox belongs to a
 * row, `aria-selected` says whether the row is checked, and `aria-current` whether it is selected.
 */
export function setAriaStates(element: Element, states: RowStates, previous: RowStates): void {
  const { isSelected, isExpanded, isChecked } = states;
  if (isExpanded !== previous.isExpanded) element.ariaExpanded = toAriaValue(isExpanded);
  if (isSelected === previous.isSelected && isChecked === previous.isChecked) return;
  const hasBox = isChecked !== undefined;
  element.ariaSelected = toAriaValue(hasBox ? isChecked : isSelected || undefined);
  element.ariaCurrent = toAriaValue((hasBox && isSelected) || undefined);
}

function toAriaValue(state: boolean | undefined): string | null {
  return state === undefined ? null : String(state);
}
