import type { Dashboard } from "../dashboard/Dashboard.ts";

/** Whether the user may change the filters of single widgets and their date setups. */
export function canEditWidgetFilters({ description, isReadOnly, preferences }: Dashboard): boolean {
  const isAdvanced = description.isAdvancedViewer && !preferences.enableAdvancedViewerLimits;
  return !isReadOnly && Boolean(description.isBuilder || isAdvanced);
}
