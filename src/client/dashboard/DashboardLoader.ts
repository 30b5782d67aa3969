import { isObject } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isDeferred, isRefusal } from "../connection/Failure.ts";
import type { Features } from "../connection/Features.ts";
import { askToApplyLockedFilters } from "../filters/global/askToApplyLockedFilters.ts";
import { encodeSelections, selectionFields } from "../filters/selections.ts";
import { Dashboard } from "./Dashboard.ts";
import {
  type DashboardResponse,
  isExplored,
  readDashboardAnswer,
  refusalMessageIn,
} from "./DashboardResponse.ts";
import { type DashboardState, unsavedChangesIn, withoutHandle } from "./DashboardState.ts";
import {
  type ExploreTarget,
  findExploreSource,
  openRequestFields,
  restoreRequestFields,
} from "./openingFields.ts";
import { type DashboardReference, identifyingFieldsOf, previewedLayout } from "./references.ts";
import { createInitialTrail, replayTrail, trailOfChanges } from "./trail.ts";

/** Loads one dashboard, and creates the `Dashboard` that the page shows. */
export class DashboardLoader {
  readonly #app: App;
  readonly #wanted: DashboardReference;
  /** How the user left the dashboard. Empty if they are not returning to it. */
  restoredState: DashboardState;
  readonly spawn: ExploreTarget | undefined;
  /** Whether the server had forgotten the handle, and this loader has requested a new one. */
  #hasNewHandle = false;

  constructor(
    app: App,
    wanted: DashboardReference,
    before: DashboardState,
    spawn: ExploreTarget | undefined,
  ) {
    this.#app = app;
    this.#wanted = wanted;
    this.restoredState = before;
    this.spawn = spawn;
  }

  /**
   * Sends the request for the dashboard. Returns undefined if the user was asked whether to apply the locked
   * filters, and has cancelled.
   */
  async load(): Promise<Answer<DashboardResponse> | undefined> {
    const { spawn } = this;
    const wanted = this.#wanted;
    const { connection, pages } = this.#app;
    const options = pages.nextRequestOptions();
    // The user returns to the dashboard. Its filters were selected before, so don't ask about locked filters.
    if (this.restoredState.dbParams) {
      const failure = await this.#restoreHandle(options);
      if (failure) return failure;
      const fields = {
        ...restoreRequestFields(this.#app, wanted, this.restoredState),
        // Some servers need the id as well as the handle. The new handle is valid, so the id can't lead to
        // another version.
        ...(this.#hasNewHandle && identifyingFieldsOf(wanted)),
      };
      return readDashboardAnswer(await this.#requestWithRetry(fields, options), fields);
    }
    const useGlobalFilterSet = await askToApplyLockedFilters(this.#app, options.signal);
    if (options.signal.aborted) return undefined;
    if (useGlobalFilterSet === undefined) {
      pages.revertNavigation();
      return undefined;
    }
    const fields = { ...openRequestFields(this.#app, wanted, spawn), useGlobalFilterSet };
    const source = findExploreSource(this.#app, wanted, spawn);
    const asked = source
      ? source.requests.sendPreparedFields(fields, options)
      : connection.requestData(fields, options);
    return readDashboardAnswer(await asked);
  }

  /** Repeats the request once if the server is overloaded or restarting. */
  async #requestWithRetry(
    fields: RequestFields,
    options: RequestOptions,
  ): Promise<Answer<unknown>> {
    const { connection } = this.#app;
    const answer = await connection.requestData(fields, options);
    return !answer.ok && isDeferred(answer) ? connection.requestData(fields, options) : answer;
  }

  /**
   * Restores what existed only under a lost handle: an explored dashboard, or changes that only the server
   * has stored. Returns a failure if the dashboard can't be opened without them.
   */
  async #restoreHandle(options: RequestOptions): Promise<Failure | undefined> {
    const { restoredState, spawn } = this;
    const { features, locations } = this.#app;
    const { widgets: _, ...choices } = restoredState.dbParams ?? {};
    const trail = spawn
      ? (restoredState.trail ?? createInitialTrail(this.#app, this.#wanted, spawn))
      : trailOfChanges(identifyingFieldsOf(this.#wanted), unsavedChangesIn(restoredState.trail));
    if (restoredState.sid !== undefined || trail.length === 0) return undefined;
    const found = await replayTrail(
      this.#app,
      trail,
      {
        // The filters with which the user began to explore. The request for the dashboard sends the current
        // ones.
        choices: spawn ? (selectionsOf(spawn, features) ?? selectionFields([], features)) : choices,
        looks: restoredState.widgetState,
        places: locations.applied,
      },
      (fields) => this.#requestWithRetry(fields, options),
    );
    // The server refuses the changes, but the dashboard can still be opened without them.
    if (!found.ok) return spawn || !isRefusal(found) ? found : undefined;
    this.restoredState = { ...restoredState, sid: found.sid, trail };
    this.#hasNewHandle = true;
    return undefined;
  }

  /** The state for another attempt, if the server has refused the handle. */
  get stateWithoutHandle(): DashboardState {
    const state = withoutHandle(this.restoredState);
    if (!this.#hasNewHandle) return state;
    // The server has also refused the new handle. So drop the changes that only the server had stored. Of an
    // explored dashboard, only the address remains.
    return this.spawn ? {} : { ...state, trail: [] };
  }

  /**
   * Returns undefined if the dashboard can be shown, and otherwise the reason for the user. An empty text
   * means that there is nothing to tell them.
   */
  findRefusalMessage(answer: Answer<DashboardResponse>): string | undefined {
    if (!answer.ok) return answer.message;
    const { restoredState, spawn } = this;
    const response = answer.data ?? {};
    // If the user returns to a dashboard, an error message doesn't matter as long as the answer has widgets.
    const refusal = restoredState.dbParams ? refusalMessageIn(response) : response.errorMessage;
    if (refusal) return refusal;
    // With an empty text, the caller tries again without the handle, and without the saved steps.
    if (hasSavedStepsTwice(restoredState, response)) return "";
    const isFound = isExplored(response, this.#app.features);
    const wasExplored = spawn !== undefined || restoredState.saved?.copy?.isExplored === true;
    // The server has forgotten the handle, and has returned the original in place of the explored dashboard.
    if (wasExplored && restoredState.sid !== undefined && !isFound) return "";
    const isEmpty = !response.widgets?.length && !isFound;
    return isEmpty ? this.#app.texts.DASHBOARD_NO_WIDGETS : undefined;
  }

  /** Returns undefined if the answer causes an error. */
  createDashboard(response: DashboardResponse): Dashboard | undefined {
    const { restoredState, spawn } = this;
    const wanted = this.#wanted;
    const layout = previewedLayout(wanted) ?? response.layout;
    try {
      return new Dashboard(this.#app, layout ? { ...response, layout } : response, {
        names: {
          ...identifyingFieldsOf(wanted),
          ...(wanted.id && { id: response.id ?? wanted.id }),
        },
        parameters: spawn?.parameters ?? [],
        selections: selectionsOf(spawn, this.#app.features),
        // The trail lists changes that the server has stored under the old handle. If there is another
        // handle, they are lost.
        trail:
          (response.sid === restoredState.sid && restoredState.trail) ||
          createInitialTrail(this.#app, wanted, spawn),
        firstWidgetId: restoredState.widgetState ? undefined : wanted.showWidget,
        widgetAlert: wanted.widgetAlert,
        restoredState,
      });
    } catch (error) {
      log.error("A dashboard could not be read", error);
      return undefined;
    }
  }
}

/**
 * Whether the saved steps were applied twice. The server has forgotten the handle and has opened the saved
 * dashboard, which contains these steps, and the request has sent them again.
 */
function hasSavedStepsTwice({ saved, sid }: DashboardState, response: DashboardResponse): boolean {
  return saved !== undefined && !saved.copy && sid !== undefined && response.sid !== sid;
}

function selectionsOf(
  { workspaceFilters }: Partial<ExploreTarget> = {},
  features: Features,
): RequestFields | undefined {
  return isObject(workspaceFilters) ? encodeSelections(workspaceFilters, features) : undefined;
}
