import type { JsonObject } from "../../../shared/core/json.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { describeKeyDimension, keyTextOf } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import { type ClearKind, clearSteps } from "../drill/clearSteps.ts";
import { ofAllWidgets } from "./PathStep.ts";

const OWN_SELECTIONS = ["filterWidget", "tempCollection"];
const CLEARED_TYPES = ["dimensionFilter", ...OWN_SELECTIONS];

/** Lets all members pass again that the widget was drilled into, or that it is filtered by. */
export function clearWidget(widget: Widget, host: WidgetHost, kind: ClearKind): WidgetUpdate {
  const { features, filters, parameters } = host;
  const touched = new Set((widget.filters ?? []).filter(isTouched).map(keyTextOf));
  const steps = parameters.getWidgetParameter(widget.id, "downLevels");
  const { downLevels, keys } = clearSteps(steps ?? [], kind, touched);
  const isCleared = (filter: Filter) => {
    const key = keyOfFilter(filter);
    return (
      CLEARED_TYPES.includes(filter.type) &&
      touched.has(key) &&
      (kind === "filters" || keys.has(key))
    );
  };
  const viewBy = { isViewBy: true, ...describeKeyDimension(widget.firstBy ?? {}, features) };
  return {
    parameters:
      kind === "path"
        ? { clearSavedDownlevels: true, downLevels: [...downLevels, viewBy] }
        : { clearSavedFilterSelections: true, downLevels: steps && downLevels },
    filters: filters
      .filter((filter) => filter.type !== "tempCollection" || !isCleared(filter))
      .map((filter) => (isCleared(filter) ? filter.cleared() : filter)),
    fields: ofAllWidgets,
  };
}

function isTouched({ group, isDownlevelItem, type }: JsonObject): boolean {
  if (isDownlevelItem === true || group === "breadcrumb") return true;
  return group === "workspace" && OWN_SELECTIONS.includes(String(type));
}

function keyOfFilter({ type, keyId, dimId, properties }: Filter): string {
  return keyTextOf(type === "dimensionFilter" ? (properties ?? {}) : { keyId, dimId });
}
