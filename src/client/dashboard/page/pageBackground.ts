import { decodeUri } from "../../../shared/core/links.ts";
import { backgroundColorStyleOf } from "../../layouts/grid/backgroundStyles.ts";
import type { DashboardDescription } from "../DashboardResponse.ts";

/**
 * Returns the styles for the page's background colour and the text on it. Fixed layouts have their colour in
 * `layout`, and free grids in `preferences`.
 */
export function pageBackgroundStyleOf({ layout, preferences }: DashboardDescription) {
  const { dashboardBackgroundColor } = preferences ?? {};
  const ownColor = typeof dashboardBackgroundColor === "string" ? dashboardBackgroundColor : "";
  return backgroundColorStyleOf(decodeColor(layout?.background) || ownColor);
}

/** Layouts contain the colour as plain text or URL-encoded. Returns an empty text if it can't be decoded. */
export function decodeColor(color = ""): string {
  return decodeUri(color)?.trim() ?? "";
}
