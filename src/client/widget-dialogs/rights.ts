import type { Dashboard } from "../dashboard/Dashboard.ts";

/** Whether the user can add and remove things. The server says with a feature that it can. */
export function supportsAdvancedMode(dashboard: Dashboard, feature: string): boolean {
  const { description, features } = dashboard;
  return description.isAdvancedViewer === true && features.hasFeature(feature);
}

/** Whether that is offered in this dashboard, too. */
export function allowAdvancedModeControls(dashboard: Dashboard, feature: string): boolean {
  const { description, preferences } = dashboard;
  const isOwn = description.currentMode === "explore" || description.isBuilder === true;
  const isLimited = !isOwn && preferences.enableAdvancedViewerLimits === true;
  return !isLimited && supportsAdvancedMode(dashboard, feature);
}
