import { parseUriEncodedJson } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { SavedScrollPosition } from "../data-grid/SavedScrollPositions.ts";
import { decompressSelections } from "../filters/SelectionSerializer.ts";
import type { StoredDrafts } from "../knowledge/Knowledge.ts";
import {
  type DownLevel,
  readWidgetParameters,
  type WidgetParameter,
} from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardDescription, WidgetState } from "./DashboardResponse.ts";
import type { Trail } from "./trail.ts";

/**
 * The state of a dashboard in the browser's history. It is restored when the user goes back or reloads the
 * page.
 */
export interface DashboardState {
  /**
   * The user's changes to the widgets, in the format of requests. Older versions of the client also stored
   * the selected filters here.
   */
  readonly dbParams?: RequestFields;
  /** The selected filters, as a compressed text (see `SelectionSerializer`). */
  readonly selections?: string;
  readonly widgetState?: readonly WidgetState[];
  /**
   * The server's handle. Some changes exist only under it, such as added columns. If the dashboard was saved,
   * the handle still stands for the version that was opened.
   */
  readonly sid?: string | undefined;
  /** The requests that create the same dashboard under a new handle. */
  readonly trail?: Trail;
  /** How the user has saved the dashboard since the server created the handle. Undefined if they haven't. */
  readonly saved?: SavedState;
  /** A layout that the user has not saved yet. */
  readonly draft?: string;
  /** Comments that the user has not sent yet. */
  readonly notes?: StoredDrafts;
  /** The name typed in the "Save As" panel, until the dashboard is saved. */
  readonly newName?: string;
  /** The scroll position of the page, in pixels. */
  readonly scrollTop?: number;
  readonly gridPlaces?: GridScrollPositions;
}

/** The scroll position of each list of rows in the grids, by the id of the list. */
type GridScrollPositions = readonly (readonly [list: string, place: SavedScrollPosition])[];

export type SerializedChanges = Required<Pick<DashboardState, "dbParams" | "selections">>;

/** The fields in which a saved copy differs from the original. */
export type IdentityField = "id" | "name" | "path" | "type" | "categoryId";

/** What the client remembers after the user has saved the open dashboard. */
export interface SavedState {
  /** The user's steps that the saved dashboard contains, in the format of requests. */
  readonly widgets: string;
  /** Set if the dashboard was saved as a copy. The handle still stands for the original. */
  readonly copy?: {
    readonly names: Pick<DashboardDescription, IdentityField>;
    /** Whether the original is an explored dashboard, which exists only under its handle. */
    readonly isExplored?: boolean;
  };
}

/**
 * Whether requests must identify the dashboard by its handle alone, because its id leads to another version.
 * If they also contained the id, a server that has forgotten the handle could return that version.
 */
export function isIdentifiedByHandleOnly({
  saved,
  trail = [],
}: Partial<Pick<Dashboard, "saved" | "trail">>): boolean {
  return saved !== undefined || trail.length > 0;
}

/** Returns how the dashboard was saved. Call when the server has just saved it under this id. */
export function createSavedState(
  id: string,
  { isExplored, openedId, parameters, saved }: Dashboard,
): SavedState {
  const widgets = encodeWidgetParameters(parameters.toList());
  if (id === openedId) return { widgets };
  const { names = {} } = saved?.copy ?? {};
  return { widgets, copy: { names, isExplored } };
}

/**
 * Removes the steps that the saved dashboard already contains. Call it for requests that contain the id of
 * the saved dashboard instead of the handle.
 */
export function withoutSavedSteps(
  saved: SavedState | undefined,
  steps: readonly WidgetParameter[],
): readonly WidgetParameter[] {
  return stepsSinceSaved(decodeWidgetParameters(saved?.widgets), steps);
}

/** Removes the steps that the saved dashboard already contains from the fields of a request. */
export function fieldsWithoutSavedSteps(
  saved: SavedState | undefined,
  fields: RequestFields,
): RequestFields {
  if (!saved) return fields;
  const widgets = encodeWidgetParameters(
    withoutSavedSteps(saved, decodeWidgetParameters(fields.widgets)),
  );
  return { ...fields, widgets };
}

/**
 * Returns widget parameters in the format of requests. They are URL-encoded twice: here, and together with
 * all other fields.
 */
export function encodeWidgetParameters(parameters: readonly WidgetParameter[]): string {
  return encodeURIComponent(JSON.stringify(parameters));
}

/** Replaces the compressed filters of a state by filters in the format of requests. */
export function expandSelections(
  { selections, ...state }: DashboardState,
  features: Features,
): DashboardState {
  if (selections === undefined) return state;
  const dbParams = { ...state.dbParams, ...decompressSelections(selections, features) };
  return { ...state, dbParams };
}

/**
 * Returns a state that opens the dashboard again without its handle. If it was saved, this opens the saved
 * dashboard and repeats only later changes.
 */
export function withoutHandle({ sid: _, saved, ...state }: DashboardState): DashboardState {
  if (!saved) return state;
  const { dbParams = {}, trail } = state;
  const removeSavedSteps = (steps: readonly WidgetParameter[]) => withoutSavedSteps(saved, steps);
  return {
    ...state,
    dbParams: fieldsWithoutSavedSteps(saved, dbParams),
    trail: unsavedChangesIn(trail, removeSavedSteps),
  };
}

/**
 * Returns the changes that are lost with the handle, because they were not saved. `removeSavedSteps` is
 * applied to the steps of each change.
 */
export function unsavedChangesIn(
  trail: Trail = [],
  removeSavedSteps = (steps: readonly WidgetParameter[]) => steps,
): Trail {
  const changes = trail.filter(({ fields, isSaved }) => fields.action === "update" && !isSaved);
  return changes.map((change) => ({ ...change, steps: removeSavedSteps(change.steps) }));
}

/** Returns the current parameters of the widgets without the steps that the saved dashboard contains. */
export function stepsSinceSaved(
  saved: readonly WidgetParameter[],
  current: readonly WidgetParameter[],
): readonly WidgetParameter[] {
  return current.map((entry) => {
    const savedSteps = (saved.find(({ id }) => id === entry.id)?.downLevels ?? []).map(
      serializeStep,
    );
    const { clearSavedDownlevels, downLevels = [] } = entry;
    if (savedSteps.length === 0 || clearSavedDownlevels) return entry;
    const currentSteps = downLevels.map(serializeStep);
    // The user has changed or removed a saved step. So clear all saved steps, and send the whole list. The
    // server then also removes steps from before the dashboard was opened, which the client doesn't know.
    if (!savedSteps.every((step) => currentSteps.includes(step))) {
      return { ...entry, clearSavedDownlevels: true };
    }
    return {
      ...entry,
      downLevels: downLevels.filter((step) => !savedSteps.includes(serializeStep(step))),
    };
  });
}

/** Each step contains its time, so no two steps have the same text. */
const serializeStep = (step: DownLevel) => JSON.stringify(step);

/** Returns an empty list if the text can't be read. */
export function decodeWidgetParameters(encoded: unknown): readonly WidgetParameter[] {
  return readWidgetParameters(parseUriEncodedJson(String(encoded)));
}
