import type { DashboardDescription } from "../DashboardResponse.ts";

/** Above this share of white, dark letters are easier to read than white ones. */
const LIGHT = 0.45;

/** The colour that was chosen for the page, and letters that can be read on it. */
export function backgroundOf({ layout, preferences }: DashboardDescription) {
  const chosen = decodeColor(layout?.background);
  const { dashboardBackgroundColor } = preferences ?? {};
  const backgroundColor =
    chosen || (typeof dashboardBackgroundColor === "string" ? dashboardBackgroundColor : "");
  const [, red, green, blue] = /^#(..)(..)(..)$/.exec(backgroundColor) ?? [];
  if (!red || !green || !blue) return { backgroundColor };
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((part) => Number.parseInt(part, 16) / 255);
  const lightness = 0.3 * r + 0.59 * g + 0.11 * b;
  return { backgroundColor, color: lightness > LIGHT ? "var(--color-text)" : "#fff" };
}

/** Layouts hold the colour as it is or encoded. What is neither counts as no colour. */
export function decodeColor(color = ""): string {
  try {
    return decodeURIComponent(color).trim();
  } catch {
    return "";
  }
}
