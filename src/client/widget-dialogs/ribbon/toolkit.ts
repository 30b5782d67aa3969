import { toObject } from "../../../shared/core/json.ts";
import type { WidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";

/**
 * Whether the user can change the type of the grid. Some servers send `gridSettings` as a section of its own
 * (strict: `liftGridSettings`), others inside `exploreAdvanced`.
 */
export function offersGridTypes({ toolkitSectionConfigs }: WidgetTypeConfig = {}): boolean {
  const { exploreAdvanced, gridSettings } = toolkitSectionConfigs ?? {};
  return Boolean(gridSettings || toObject(exploreAdvanced).gridSettings);
}

export function offersMeasures({ toolkitSubsectionConfigs }: WidgetTypeConfig): boolean {
  const { measures, scattergram } = toolkitSubsectionConfigs ?? {};
  return Boolean(measures && !scattergram);
}

export function offersSettings(config: WidgetTypeConfig): boolean {
  const { availableGroupViews = [], toolkitSubsectionConfigs } = config;
  const hasEquivs = Boolean(toolkitSubsectionConfigs?.equiv);
  return availableGroupViews.length > 0 || hasEquivs || offersGridTypes(config);
}
