import { toObject } from "../../../shared/core/json.ts";
import type { WidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";

/**
 * Whether the user can change the type of a widget's grid. Some servers send `gridSettings` as a section of
 * its own (strict: `moveGridSettings`), others inside `exploreAdvanced`.
 */
export function hasGridTypeSetting({ toolkitSectionConfigs }: WidgetTypeConfig = {}): boolean {
  const { exploreAdvanced, gridSettings } = toolkitSectionConfigs ?? {};
  return Boolean(gridSettings || toObject(exploreAdvanced).gridSettings);
}

export function hasMeasuresDialog({ toolkitSubsectionConfigs }: WidgetTypeConfig): boolean {
  const { measures, scattergram } = toolkitSubsectionConfigs ?? {};
  return Boolean(measures && !scattergram);
}

export function hasSettingsDialog(config: WidgetTypeConfig): boolean {
  const { availableGroupViews = [], toolkitSubsectionConfigs } = config;
  const hasEquivs = Boolean(toolkitSubsectionConfigs?.equiv);
  return availableGroupViews.length > 0 || hasEquivs || hasGridTypeSetting(config);
}
