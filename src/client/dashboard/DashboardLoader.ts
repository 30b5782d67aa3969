import { isObject } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isRefusal, isRejectedByBusyServer } from "../connection/Failure.ts";
import type { Features } from "../connection/Features.ts";
import { askToApplyLockedFilters } from "../filters/global/askToApplyLockedFilters.ts";
import { jsonSelectionsToFields, selectionFields } from "../filters/selections.ts";
import { Dashboard } from "./Dashboard.ts";
import {
  type DashboardReference,
  identifyingFieldsOf,
  previewedLayoutOf,
} from "./DashboardReference.ts";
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
} from "./openRequestFields.ts";
import { createInitialTrail, createTrailForChanges, replayTrail } from "./trail.ts";

/** Loads one dashboard, and creates the `Dashboard` that the page shows. */
export class DashboardLoader {
  readonly #app: App;
  readonly #reference: DashboardReference;
  /** How the user left the dashboard. Empty if they are not returning to it. */
  restoredState: DashboardState;
  readonly exploreTarget: ExploreTarget | undefined;
  /** Whether the server had forgotten the handle, and this loader has requested a new one. */
  #hasNewHandle = false;

  constructor(
    app: App,
    reference: DashboardReference,
    restoredState: DashboardState,
    exploreTarget: ExploreTarget | undefined,
  ) {
    this.#app = app;
    this.#reference = reference;
    this.restoredState = restoredState;
    this.exploreTarget = exploreTarget;
  }

  /**
   * Requests the dashboard. First asks whether to apply the filters that the user has locked for all
   * dashboards. Returns undefined if the user cancels.
   */
  async requestDashboard(): Promise<Answer<DashboardResponse> | undefined> {
    const { exploreTarget } = this;
    const reference = this.#reference;
    const { connection, pages } = this.#app;
    const options = pages.createPageRequestOptions();
    // If the user returns to the dashboard, the request contains its last filters. So don't ask about the
    // locked ones.
    if (this.restoredState.dbParams) {
      const failure = await this.#restoreHandle(options);
      if (failure) return failure;
      const fields = {
        ...restoreRequestFields(this.#app, reference, this.restoredState),
        // Some servers also need the id. They know the new handle, so they won't use the id to open another
        // version of the dashboard.
        ...(this.#hasNewHandle && identifyingFieldsOf(reference)),
      };
      return readDashboardAnswer(await this.#requestWithRetry(fields, options), fields);
    }
    const useGlobalFilterSet = await askToApplyLockedFilters(this.#app, options.signal);
    if (options.signal.aborted) return undefined;
    if (useGlobalFilterSet === undefined) {
      pages.revertNavigation();
      return undefined;
    }
    const fields = {
      ...openRequestFields(this.#app, reference, exploreTarget),
      useGlobalFilterSet,
    };
    const source = findExploreSource(this.#app, reference, exploreTarget);
    const request = source
      ? source.requests.sendPreparedFields(fields, options)
      : connection.requestData(fields, options);
    return readDashboardAnswer(await request);
  }

  /** Repeats the request once if the server is overloaded or restarting. */
  async #requestWithRetry(
    fields: RequestFields,
    options: RequestOptions,
  ): Promise<Answer<unknown>> {
    const { connection } = this.#app;
    const answer = await connection.requestData(fields, options);
    return !answer.ok && isRejectedByBusyServer(answer)
      ? connection.requestData(fields, options)
      : answer;
  }

  /**
   * If the handle is lost, creates a new one: repeats the requests that have created an explored dashboard,
   * or that have changed a saved one. Returns a failure if the dashboard can't be opened.
   */
  async #restoreHandle(options: RequestOptions): Promise<Failure | undefined> {
    const { restoredState, exploreTarget } = this;
    const { features, locations } = this.#app;
    const { widgets: _, ...choices } = restoredState.dbParams ?? {};
    const trail = exploreTarget
      ? (restoredState.trail ?? createInitialTrail(this.#app, this.#reference, exploreTarget))
      : createTrailForChanges(
          identifyingFieldsOf(this.#reference),
          unsavedChangesIn(restoredState.trail),
        );
    if (restoredState.sid !== undefined || trail.length === 0) return undefined;
    const replayResult = await replayTrail(
      this.#app,
      trail,
      {
        // Create the explored dashboard with the filters from the time when the user began to explore. The
        // request that follows contains the current filters.
        filterFields: exploreTarget
          ? (selectionsOf(exploreTarget, features) ?? selectionFields([], features))
          : choices,
        widgetStates: restoredState.widgetState,
        locations: locations.appliedLocations,
      },
      (fields) => this.#requestWithRetry(fields, options),
    );
    // If the server refuses the changes, open the dashboard without them. An explored dashboard can't be
    // opened without its requests.
    if (!replayResult.ok)
      return exploreTarget || !isRefusal(replayResult) ? replayResult : undefined;
    this.restoredState = { ...restoredState, sid: replayResult.sid, trail };
    this.#hasNewHandle = true;
    return undefined;
  }

  /** The state with which to try again after the server has refused the handle. */
  get stateWithoutHandle(): DashboardState {
    const state = withoutHandle(this.restoredState);
    if (!this.#hasNewHandle) return state;
    // The server has refused the new handle, too. So drop the changes that existed only under it. An explored
    // dashboard starts again from its address.
    return this.exploreTarget ? {} : { ...state, trail: [] };
  }

  /**
   * Returns undefined if the dashboard can be shown. Otherwise, returns an error message, which is empty if
   * the user need not see one.
   */
  findRefusalMessage(answer: Answer<DashboardResponse>): string | undefined {
    if (!answer.ok) return answer.message;
    const { restoredState, exploreTarget } = this;
    const response = answer.data ?? {};
    // If the user returns to a dashboard, ignore an error message as long as the answer has widgets.
    const refusal = restoredState.dbParams ? refusalMessageIn(response) : response.errorMessage;
    if (refusal) return refusal;
    // The server has applied the saved steps twice. After an empty message, the caller tries again without
    // the handle and these steps.
    if (hasSavedStepsTwice(restoredState, response)) return "";
    const isFound = isExplored(response, this.#app.features);
    const wasExplored =
      exploreTarget !== undefined || restoredState.saved?.copy?.isExplored === true;
    // The server has forgotten the handle, and has returned the original instead of the explored dashboard.
    // After an empty message, the caller tries again.
    if (wasExplored && restoredState.sid !== undefined && !isFound) return "";
    const isEmpty = !response.widgets?.length && !isFound;
    return isEmpty ? this.#app.texts.DASHBOARD_NO_WIDGETS : undefined;
  }

  /** Returns undefined if the answer contains something unexpected that causes an error. */
  createDashboard(response: DashboardResponse): Dashboard | undefined {
    const { restoredState, exploreTarget } = this;
    const reference = this.#reference;
    const layout = previewedLayoutOf(reference) ?? response.layout;
    try {
      return new Dashboard(this.#app, layout ? { ...response, layout } : response, {
        identifyingFields: {
          ...identifyingFieldsOf(reference),
          ...(reference.id && { id: response.id ?? reference.id }),
        },
        parameters: exploreTarget?.parameters ?? [],
        filterFields: selectionsOf(exploreTarget, this.#app.features),
        // If the answer contains another handle, the server has lost the changes in the restored trail.
        trail:
          (response.sid === restoredState.sid && restoredState.trail) ||
          createInitialTrail(this.#app, reference, exploreTarget),
        firstWidgetId: restoredState.widgetState ? undefined : reference.showWidget,
        widgetAlert: reference.widgetAlert,
        restoredState,
      });
    } catch (error) {
      log.error("A dashboard could not be read", error);
      return undefined;
    }
  }
}

/**
 * Whether the saved steps were applied twice. If the server has forgotten the handle, it opens the saved
 * dashboard, which already contains the steps of the request.
 */
function hasSavedStepsTwice({ saved, sid }: DashboardState, response: DashboardResponse): boolean {
  return saved !== undefined && !saved.copy && sid !== undefined && response.sid !== sid;
}

function selectionsOf(
  { workspaceFilters }: Partial<ExploreTarget> = {},
  features: Features,
): RequestFields | undefined {
  return isObject(workspaceFilters)
    ? jsonSelectionsToFields(workspaceFilters, features)
    : undefined;
}
