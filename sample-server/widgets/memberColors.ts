import type { Dimension } from "../company/dimensions.ts";

/** Colours for members and series that appear in several charts. */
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

/** The colour of all remaining members together. */
const OTHERS_COLOR = "#8E9AA6";

/**
 * Gives a member the same colour in all charts. Empty if the dimension has more members than there are
 * colours.
 */
export function colorOfMember({ members }: Dimension, position: number): { color?: string } {
  if (position < 0) return { color: OTHERS_COLOR };
  const color = members.length <= COLORS.length ? COLORS[position] : undefined;
  return color ? { color } : {};
}
