import type { Dashboard } from "../dashboard/Dashboard.ts";

/**
 * Whether the user may add and remove entries in a dialog. `feature` is the server's feature that this needs.
 */
export function supportsAdvancedMode(dashboard: Dashboard, feature: string): boolean {
  const { description, features } = dashboard;
  return description.isAdvancedViewer === true && features.hasFeature(feature);
}

/** Whether this dashboard also allows the user to add and remove entries. */
export function isAdvancedModeAllowed(dashboard: Dashboard, feature: string): boolean {
  const { description, preferences } = dashboard;
  const isOwn = description.currentMode === "explore" || description.isBuilder === true;
  const isLimited = !isOwn && preferences.enableAdvancedViewerLimits === true;
  return !isLimited && supportsAdvancedMode(dashboard, feature);
}
