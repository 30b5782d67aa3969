import { readList, readNumber, readObject } from "../../../shared/core/readers.ts";
import type { MeasureEntry } from "./measureEntries.ts";

/**
 * A measure in the format for servers without `mobileSupportsSettingMeasures`. These can only show or hide
 * measures.
 */
export interface MeasureVisibility {
  readonly id: number;
  readonly isVisible: boolean;
}

const readMeasures = readList(
  readObject<MeasureVisibility>(
    { id: readNumber, isVisible: (data) => data === true },
    "id",
    "isVisible",
  ),
);

/**
 * Returns the measures for a request, or undefined if the widget already shows exactly these. If the user has
 * just made a measure visible, servers expect it at the end of the list.
 */
export function buildMeasureVisibilities(
  rows: readonly MeasureEntry[],
  previousMeasures: readonly MeasureVisibility[] = [],
  appliedMeasures: unknown,
): readonly MeasureVisibility[] | undefined {
  const list = rows.map((row) => ({ id: Number(row.measureId), isVisible: row.isHidden !== true }));
  const visible = list.filter(({ isVisible }) => isVisible);
  const shown = (readMeasures(appliedMeasures) ?? []).filter(({ isVisible }) => isVisible);
  const isSame =
    visible.length === shown.length &&
    shown.every(({ id }) => visible.some((each) => each.id === id));
  const wasHidden = ({ id }: MeasureVisibility) =>
    previousMeasures.find((each) => each.id === id)?.isVisible === false;
  const last = visible.find(wasHidden) ?? visible[0];
  if (isSame || !last) return undefined;
  const index = list.findIndex(({ id }) => id === last.id);
  return [...list.slice(0, index), ...list.slice(index + 1), ...list.slice(index, index + 1)];
}
