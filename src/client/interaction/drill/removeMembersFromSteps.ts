import type { JsonObject } from "../../../shared/core/json.ts";
import { keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

interface RemainingSteps {
  readonly downLevels: readonly DownLevel[];
  /** The keys and dimensions whose members were removed, as ids: "1 3" is dimension 3 of key 1. */
  readonly clearedKeys: ReadonlySet<string>;
}

/** Removes the members of the keys and dimensions in `keysToClear` from the steps of a widget. */
export function removeMembersFromSteps(
  steps: readonly DownLevel[],
  keysToClear: ReadonlySet<string>,
): RemainingSteps {
  const clearedKeys = new Set<string>();
  const removeIfCleared = (step: JsonObject): JsonObject[] => {
    const key = keyDimensionIdOf(step);
    if (!keysToClear.has(key)) return [step];
    clearedKeys.add(key);
    return [];
  };
  const clearStep = (step: DownLevel): readonly DownLevel[] => {
    if (step.isUplevel) return [step];
    if (step.hostCode !== undefined || step.hostCodes !== undefined) return removeIfCleared(step);
    if (Array.isArray(step.drillActions)) {
      for (const action of step.drillActions) clearedKeys.add(keyDimensionIdOf(action));
      return [];
    }
    if (!Array.isArray(step.path)) return [step];
    const path = step.path.flatMap(removeIfCleared);
    return path.length > 0 ? [{ ...step, path }] : [];
  };
  return { downLevels: steps.flatMap(clearStep), clearedKeys };
}
