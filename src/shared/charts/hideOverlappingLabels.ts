import { type Box, overlaps } from "./shapes.ts";

export interface RankedLabel {
  readonly box: Box;
  /**
   * If two labels overlap, the one with the higher rank is shown. If their ranks are equal, the earlier one
   * is shown.
   */
  readonly rank?: number | undefined;
}

/**
 * Returns the labels that can be shown together, in their original order. A hidden label doesn't hide others.
 */
export function hideOverlappingLabels<Label extends RankedLabel>(
  labels: readonly Label[],
): Label[] {
  const byRank = labels.toSorted((one, other) => (other.rank ?? 0) - (one.rank ?? 0));
  const shown: Label[] = [];
  for (const label of byRank) {
    if (!shown.some((other) => overlaps(label.box, other.box))) shown.push(label);
  }
  const visible = new Set(shown);
  return labels.filter((label) => visible.has(label));
}
