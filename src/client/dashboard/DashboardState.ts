import { decodeJson } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ReadPlace } from "../data-grid/ReadPlaces.ts";
import { lengthenSelections } from "../filters/WrittenSelections.ts";
import type { KeptNotes } from "../knowledge/Knowledge.ts";
import {
  type DownLevel,
  readParameters,
  type WidgetParameter,
} from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardDescription, WidgetState } from "./DashboardResponse.ts";
import type { Trail } from "./trail.ts";

/** What the history remembers of a dashboard, so that going back finds it as it was left. */
export interface DashboardState {
  /**
   * What the user did to the widgets, as requests carry it; from builds until 27 December 2026 also to
   * the filters.
   */
  readonly dbParams?: RequestFields;
  /** What is selected in the filters, in short. */
  readonly selections?: string;
  readonly widgetState?: readonly WidgetState[];
  /**
   * The server's handle. It also stands for what only the server knows, such as the columns of a
   * grid, and for the dashboard as it was before it was saved.
   */
  readonly sid?: string | undefined;
  /** What leads to another handle of the same. */
  readonly trail?: Trail;
  /** It was saved since the server gave the handle. */
  readonly saved?: SavedState;
  /** A layout that its user has not finished. */
  readonly draft?: string;
  /** Comments and the like that their user has not sent. */
  readonly notes?: KeptNotes;
  /** The name under which its user was about to save it. */
  readonly newName?: string;
  /** How far its page was scrolled. */
  readonly scrollTop?: number;
  readonly gridPlaces?: GridPlaces;
}

/** Where the lists of grids were left. */
type GridPlaces = readonly (readonly [list: string, place: ReadPlace])[];

/** What the user did to the widgets and filters. */
export type Steps = Required<Pick<DashboardState, "dbParams" | "selections">>;

/** What the server says of a dashboard anew when it is saved as another one. */
export type SavedName = "id" | "name" | "path" | "type" | "categoryId";

/** What became of a dashboard that was saved after it was opened. */
export interface SavedState {
  /** What the user had done to the widgets by then: it is part of the saved dashboard. */
  readonly widgets: string;
  /** It was saved as another dashboard than the one that the handle stands for. */
  readonly copy?: {
    readonly names: Pick<DashboardDescription, SavedName>;
    /** What was opened exists under the handle alone, and never was what its id names. */
    readonly isExplored?: boolean;
  };
}

/** Its names lead to something else, and a server may tell that of a forgotten handle: only this is told then. */
export function isUnderHandleAlone({
  saved,
  trail = [],
}: Partial<Pick<Dashboard, "saved" | "trail">>): boolean {
  return saved !== undefined || trail.length > 0;
}

/** What becomes of a dashboard that is just saved under this id. */
export function saveUnder(
  id: string,
  { isExplored, openedId, parameters, saved }: Dashboard,
): SavedState {
  const widgets = encodeParameters(parameters.toList());
  if (id === openedId) return { widgets };
  const { names = {} } = saved?.copy ?? {};
  return { widgets, copy: { names, isExplored } };
}

/** What requests tell that name the dashboard by its id, as it was saved last, and not by its handle. */
export function withoutSaved(
  saved: SavedState | undefined,
  steps: readonly WidgetParameter[],
): readonly WidgetParameter[] {
  return stepsSince(decodeParameters(saved?.widgets), steps);
}

/** The same in what a request or the history carries. */
export function leaveOutSaved(saved: SavedState | undefined, fields: RequestFields): RequestFields {
  if (!saved) return fields;
  const widgets = encodeParameters(withoutSaved(saved, decodeParameters(fields.widgets)));
  return { ...fields, widgets };
}

/** Widget parameters as requests carry them: encoded once more than the form that holds them. */
export function encodeParameters(parameters: readonly WidgetParameter[]): string {
  return encodeURIComponent(JSON.stringify(parameters));
}

/** The same with all that the user did as requests carry it. */
export function unfoldSteps(
  { selections, ...state }: DashboardState,
  features: Features,
): DashboardState {
  if (selections === undefined) return state;
  const dbParams = { ...state.dbParams, ...lengthenSelections(selections, features) };
  return { ...state, dbParams };
}

/** What opens the dashboard anew when its handle can't be used, as it was or else as it was saved. */
export function withoutHandle({ sid: _, saved, ...state }: DashboardState): DashboardState {
  if (!saved) return state;
  const { dbParams = {}, trail } = state;
  const since = (steps: readonly WidgetParameter[]) => withoutSaved(saved, steps);
  return { ...state, dbParams: leaveOutSaved(saved, dbParams), trail: changesIn(trail, since) };
}

/** What the server keeps for as long as the handle lasts, unless it was saved. */
export function changesIn(
  trail: Trail = [],
  since = (steps: readonly WidgetParameter[]) => steps,
): Trail {
  const changes = trail.filter(({ fields, isSaved }) => fields.action === "update" && !isSaved);
  return changes.map((deed) => ({ ...deed, steps: since(deed.steps) }));
}

/** What leads from widgets as they were saved to how they are now. */
export function stepsSince(
  saved: readonly WidgetParameter[],
  present: readonly WidgetParameter[],
): readonly WidgetParameter[] {
  return present.map((entry) => {
    const kept = (saved.find(({ id }) => id === entry.id)?.downLevels ?? []).map(writeStep);
    const { clearSavedDownlevels, downLevels = [] } = entry;
    if (kept.length === 0 || clearSavedDownlevels) return entry;
    const written = downLevels.map(writeStep);
    // A saved step was changed or taken back, which only the whole list can tell. What the dashboard
    // had been saved with before goes with it, as the client never knew that.
    if (!kept.every((step) => written.includes(step))) {
      return { ...entry, clearSavedDownlevels: true };
    }
    return { ...entry, downLevels: downLevels.filter((step) => !kept.includes(writeStep(step))) };
  });
}

/** Each step carries the time when it was made, so no two are written alike. */
const writeStep = (step: DownLevel) => JSON.stringify(step);

/** Nothing for a text that was not written so. */
export function decodeParameters(encoded: unknown): readonly WidgetParameter[] {
  return readParameters(decodeJson(String(encoded)));
}
