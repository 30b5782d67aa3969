import { decodeUri } from "../../../shared/core/links.ts";
import { groundOf } from "../../layouts/grid/background.ts";
import type { DashboardDescription } from "../DashboardResponse.ts";

/** The colour that was chosen for the page. A free grid on it has a ground of its own. */
export function backgroundOf({ layout, preferences }: DashboardDescription) {
  const { dashboardBackgroundColor } = preferences ?? {};
  const ownColor = typeof dashboardBackgroundColor === "string" ? dashboardBackgroundColor : "";
  return groundOf(decodeColor(layout?.background) || ownColor);
}

/** Layouts hold the colour as it is or encoded. What is neither counts as no colour. */
export function decodeColor(color = ""): string {
  return decodeUri(color)?.trim() ?? "";
}
