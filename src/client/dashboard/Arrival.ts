import { isObject } from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../connection/Connection.ts";
import { type Failure, isPutOff, isRefusal } from "../connection/Failure.ts";
import type { Features } from "../connection/Features.ts";
import { askToApply } from "../filters/global/askToApply.ts";
import { encodeSelections, selectionFields } from "../filters/selections.ts";
import { Dashboard } from "./Dashboard.ts";
import {
  type DashboardResponse,
  isExplored,
  readDashboard,
  refusalIn,
} from "./DashboardResponse.ts";
import { changesIn, type DashboardState, withoutHandle } from "./DashboardState.ts";
import { fieldsToBegin, fieldsToReturn, type Spawn, sourceOf } from "./openingFields.ts";
import { type DashboardToOpen, fieldsToName, previewedLayout } from "./references.ts";
import { beginBy, beginTrail, retrace } from "./trail.ts";

/** Opens one dashboard, from the request to the object that the page shows. */
export class Arrival {
  readonly #app: App;
  readonly #wanted: DashboardToOpen;
  /** The state in which the user left the dashboard. Empty if they are not returning to it. */
  before: DashboardState;
  readonly spawn: Spawn | undefined;
  /** Whether the server had forgotten the handle and has created a new one. */
  #isMadeAnew = false;

  constructor(app: App, wanted: DashboardToOpen, before: DashboardState, spawn: Spawn | undefined) {
    this.#app = app;
    this.#wanted = wanted;
    this.before = before;
    this.spawn = spawn;
  }

  /** Returns undefined if the user was asked whether to apply the locked filters, and has cancelled. */
  async ask(): Promise<Answer<DashboardResponse> | undefined> {
    const { spawn } = this;
    const wanted = this.#wanted;
    const { connection, pages } = this.#app;
    const options = pages.expect();
    // The user returns to the dashboard, which already has its filters.
    if (this.before.dbParams) {
      const failure = await this.#renewHandle(options);
      if (failure) return failure;
      const fields = {
        ...fieldsToReturn(this.#app, wanted, this.before),
        // Some servers need the id as well as the handle. It is safe to add, because the server knows the new
        // handle.
        ...(this.#isMadeAnew && fieldsToName(wanted)),
      };
      return readDashboard(await this.#insist(fields, options), fields);
    }
    const useGlobalFilterSet = await askToApply(this.#app, options.signal);
    if (options.signal.aborted) return undefined;
    if (useGlobalFilterSet === undefined) {
      pages.turnBack();
      return undefined;
    }
    const fields = { ...fieldsToBegin(this.#app, wanted, spawn), useGlobalFilterSet };
    const source = sourceOf(this.#app, wanted, spawn);
    const asked = source
      ? source.handle.sendComplete(fields, options)
      : connection.requestData(fields, options);
    return readDashboard(await asked);
  }

  /**
   * Repeats the request once if the server is overloaded or restarting. Otherwise, the user would see an
   * error.
   */
  async #insist(fields: RequestFields, options: RequestOptions): Promise<Answer<unknown>> {
    const { connection } = this.#app;
    const answer = await connection.requestData(fields, options);
    return !answer.ok && isPutOff(answer) ? connection.requestData(fields, options) : answer;
  }

  /**
   * Restores what existed only under a lost handle: an explored dashboard, or changes that the server has
   * stored and no later request contains.
   */
  async #renewHandle(options: RequestOptions): Promise<Failure | undefined> {
    const { before, spawn } = this;
    const { features, locations } = this.#app;
    const { widgets: _, ...choices } = before.dbParams ?? {};
    const trail = spawn
      ? (before.trail ?? beginTrail(this.#app, this.#wanted, spawn))
      : beginBy(fieldsToName(this.#wanted), changesIn(before.trail));
    if (before.sid !== undefined || trail.length === 0) return undefined;
    const found = await retrace(
      this.#app,
      trail,
      {
        // These are the filters with which the user began to explore. The next request sends the current
        // ones.
        choices: spawn ? (selectionsOf(spawn, features) ?? selectionFields([], features)) : choices,
        looks: before.widgetState,
        places: locations.applied,
      },
      (fields) => this.#insist(fields, options),
    );
    // If the server refuses the changes, the dashboard still opens without them.
    if (!found.ok) return spawn || !isRefusal(found) ? found : undefined;
    this.before = { ...before, sid: found.sid, trail };
    this.#isMadeAnew = true;
    return undefined;
  }

  /** The state for the next attempt, after the server has refused this one. */
  get withoutHandle(): DashboardState {
    const state = withoutHandle(this.before);
    if (!this.#isMadeAnew) return state;
    // The server has also refused the new handle. So drop the changes that only it had stored. For an
    // explored dashboard, drop everything that is not in its address.
    return this.spawn ? {} : { ...state, trail: [] };
  }

  /**
   * Returns why the answer can't be shown, or undefined if it can. The text is empty if there is nothing to
   * tell the user.
   */
  refusalIn(answer: Answer<DashboardResponse>): string | undefined {
    if (!answer.ok) return answer.message;
    const { before, spawn } = this;
    const response = answer.data ?? {};
    // When the user returns to a dashboard, an error message beside its widgets is only a remark.
    const refusal = before.dbParams ? refusalIn(response) : response.errorMessage;
    if (refusal) return refusal;
    // With an empty text, the dashboard is requested again, without its handle and without the saved steps.
    if (repeatsSaved(before, response)) return "";
    const isFound = isExplored(response, this.#app.features);
    const wasExplored = spawn !== undefined || before.saved?.copy?.isExplored === true;
    // The server has forgotten the handle, and has returned the original instead of the explored dashboard.
    if (wasExplored && before.sid !== undefined && !isFound) return "";
    const isEmpty = !response.widgets?.length && !isFound;
    return isEmpty ? this.#app.texts.DASHBOARD_NO_WIDGETS : undefined;
  }

  /** Returns undefined if the answer can't be read. */
  make(response: DashboardResponse): Dashboard | undefined {
    const { before, spawn } = this;
    const wanted = this.#wanted;
    const layout = previewedLayout(wanted) ?? response.layout;
    try {
      return new Dashboard(this.#app, layout ? { ...response, layout } : response, {
        names: { ...fieldsToName(wanted), ...(wanted.id && { id: response.id ?? wanted.id }) },
        parameters: spawn?.parameters ?? [],
        selections: selectionsOf(spawn, this.#app.features),
        // The trail lists changes that the server has stored under the old handle. With another handle, they
        // are lost.
        trail:
          (response.sid === before.sid && before.trail) || beginTrail(this.#app, wanted, spawn),
        inFront: before.widgetState ? undefined : wanted.showWidget,
        widgetAlert: wanted.widgetAlert,
        before,
      });
    } catch (error) {
      log.error("A dashboard could not be read", error);
      return undefined;
    }
  }
}

/**
 * Whether the answer contains the saved steps twice. The server has created a new handle for the saved
 * dashboard, which already has these steps, and has applied them again.
 */
function repeatsSaved({ saved, sid }: DashboardState, response: DashboardResponse): boolean {
  return saved !== undefined && !saved.copy && sid !== undefined && response.sid !== sid;
}

function selectionsOf(
  { workspaceFilters }: Partial<Spawn> = {},
  features: Features,
): RequestFields | undefined {
  return isObject(workspaceFilters) ? encodeSelections(workspaceFilters, features) : undefined;
}
