/** With a comma between groups of three digits; empty for what is no number. */
export function formatCount(value: number): string {
  if (!Number.isFinite(value)) return "";
  return String(Math.trunc(value)).replace(/\B(?=(\d{3})+$)/g, ",");
}
