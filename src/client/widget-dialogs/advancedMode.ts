import type { Dashboard } from "../dashboard/Dashboard.ts";

/**
 * Whether the user may add and remove measures or group-bys in a dialog, and the server has the feature for
 * it.
 */
export function supportsAdvancedMode(dashboard: Dashboard, feature: string): boolean {
  const { description, features } = dashboard;
  return description.isAdvancedViewer === true && features.hasFeature(feature);
}

/** Like `supportsAdvancedMode`, but false if the designer of the dashboard allows only the basic mode. */
export function isAdvancedModeAllowed(dashboard: Dashboard, feature: string): boolean {
  const { description, preferences } = dashboard;
  const isOwn = description.currentMode === "explore" || description.isBuilder === true;
  const isLimited = !isOwn && preferences.enableAdvancedViewerLimits === true;
  return !isLimited && supportsAdvancedMode(dashboard, feature);
}
