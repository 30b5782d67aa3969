import type { RequestFields } from "../connection/Connection.ts";
import { decodeJson } from "../core/json.ts";
import type { HistoryState } from "../shell/Routes.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { WidgetState } from "./DashboardResponse.ts";

/** What the history remembers of a dashboard, so that going back finds it as it was left. */
export interface DashboardHistoryState {
  /** What the user did to the widgets and filters, as requests carry it. */
  readonly dbParams?: RequestFields;
  readonly widgetState?: readonly WidgetState[];
  readonly sid?: string;
}

export function readHistoryState(state: unknown): DashboardHistoryState {
  return typeof state === "object" && state !== null ? state : {};
}

/** The position of the entry that has this state; one that the client did not make has none yet. */
export function pageOf(state: unknown): number {
  return (state as Partial<HistoryState> | null | undefined)?.page ?? 0;
}

/** Widget parameters as requests carry them: encoded once more than the form that holds them. */
export function encodeParameters(parameters: readonly WidgetParameter[]): string {
  return encodeURIComponent(JSON.stringify(parameters));
}

/** What leads from widgets as they were saved to how they are now. */
export function stepsSince(
  saved: readonly WidgetParameter[],
  present: readonly WidgetParameter[],
): readonly WidgetParameter[] {
  return present.map((entry) => {
    const kept = saved.find(({ id }) => id === entry.id)?.downLevels ?? [];
    const { clearSavedDownlevels, downLevels = [] } = entry;
    if (kept.length === 0 || clearSavedDownlevels) return entry;
    // A saved step was changed or taken back, which only the whole list can tell.
    if (!kept.every((step) => downLevels.includes(step))) {
      return { ...entry, clearSavedDownlevels: true };
    }
    return { ...entry, downLevels: downLevels.filter((step) => !kept.includes(step)) };
  });
}

/** Nothing for a text that was not written so. */
export function decodeParameters(encoded: unknown): readonly WidgetParameter[] {
  const list = decodeJson(String(encoded));
  return Array.isArray(list) ? list.filter((entry) => typeof entry?.id === "number") : [];
}
