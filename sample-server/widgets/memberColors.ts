import type { Dimension } from "../company/dimensions.ts";

/** For what is drawn in several places, and has to be known again. */
export const COLORS = [
  "#5179D6",
  "#66CC66",
  "#FFC700",
  "#61BDF2",
  "#FF7900",
  "#7588DD",
  "#2F5E8C",
  "#07BACE",
  "#BA1871",
  "#2FA675",
];

/** For all others together, who are nobody in particular. */
const OTHERS = "#8E9AA6";

/** A member of few has the same colour in all charts, whatever its place there. */
export function colorOfMember({ members }: Dimension, position: number): { color?: string } {
  if (position < 0) return { color: OTHERS };
  const color = members.length <= COLORS.length ? COLORS[position] : undefined;
  return color ? { color } : {};
}
