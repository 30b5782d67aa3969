import { type Box, overlap } from "./shapes.ts";

export interface Ranked {
  readonly box: Box;
  /** Labels of a higher rank stay; of equal ones, the earlier. */
  readonly rank?: number | undefined;
}

/** The labels that can be shown together, in their order. One that is hidden hides no other. */
export function hideOverlappingLabels<Label extends Ranked>(labels: readonly Label[]): Label[] {
  const byRank = labels.toSorted((one, other) => (other.rank ?? 0) - (one.rank ?? 0));
  const shown: Label[] = [];
  for (const label of byRank) {
    if (!shown.some((other) => overlap(label.box, other.box))) shown.push(label);
  }
  const kept = new Set(shown);
  return labels.filter((label) => kept.has(label));
}
