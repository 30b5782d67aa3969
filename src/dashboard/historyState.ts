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
  /** The server keeps these steps with the dashboard itself: only its handle knows it without them. */
  readonly isStored?: boolean;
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

/** Nothing for a text that was not written so. */
export function decodeParameters(encoded: unknown): readonly WidgetParameter[] {
  const list = decodeJson(String(encoded));
  return Array.isArray(list) ? list.filter((entry) => typeof entry?.id === "number") : [];
}
