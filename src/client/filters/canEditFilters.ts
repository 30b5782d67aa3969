import type { Dashboard } from "../dashboard/Dashboard.ts";

/** Whether the user may change what single widgets, or their dates, are filtered by. */
export function canEditFilters({ description, isReadOnly, preferences }: Dashboard): boolean {
  const isAdvanced = description.isAdvancedViewer && !preferences.enableAdvancedViewerLimits;
  return !isReadOnly && Boolean(description.isBuilder || isAdvanced);
}
