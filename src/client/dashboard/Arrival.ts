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

/** One dashboard on its way to the page, from the question to the server's answer. */
export class Arrival {
  readonly #app: App;
  readonly #wanted: DashboardToOpen;
  /** How its user left it; empty for who opens it. */
  before: DashboardState;
  readonly spawn: Spawn | undefined;
  /** The server had forgotten the handle, and has given another one. */
  #isMadeAnew = false;

  constructor(app: App, wanted: DashboardToOpen, before: DashboardState, spawn: Spawn | undefined) {
    this.#app = app;
    this.#wanted = wanted;
    this.before = before;
    this.spawn = spawn;
  }

  /** Gives nothing when the user turns away from the question that may come first. */
  async ask(): Promise<Answer<DashboardResponse> | undefined> {
    const { spawn } = this;
    const wanted = this.#wanted;
    const { connection, pages } = this.#app;
    const options = pages.expect();
    // What the user returns to is filtered already.
    if (this.before.dbParams) {
      const failure = await this.#renewHandle(options);
      if (failure) return failure;
      const fields = {
        ...fieldsToReturn(this.#app, wanted, this.before),
        // Servers may find nothing by a handle alone. Under a new one, an id can't lead elsewhere.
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

  /** A host that fails once, as while its server is replaced, is no reason to stand before a closed door. */
  async #insist(fields: RequestFields, options: RequestOptions): Promise<Answer<unknown>> {
    const { connection } = this.#app;
    const answer = await connection.requestData(fields, options);
    return !answer.ok && isPutOff(answer) ? connection.requestData(fields, options) : answer;
  }

  /**
   * Has the server go again to what existed under a handle alone that is gone: to something explored, or to
   * changes that no later question repeats.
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
        // What its user has chosen since then comes with the next question.
        choices: spawn ? (selectionsOf(spawn, features) ?? selectionFields([], features)) : choices,
        looks: before.widgetState,
        places: locations.applied,
      },
      (fields) => this.#insist(fields, options),
    );
    // Without the changes, there is still the dashboard.
    if (!found.ok) return spawn || !isRefusal(found) ? found : undefined;
    this.before = { ...before, sid: found.sid, trail };
    this.#isMadeAnew = true;
    return undefined;
  }

  /** What to try next. */
  get withoutHandle(): DashboardState {
    const state = withoutHandle(this.before);
    if (!this.#isMadeAnew) return state;
    // It was refused under another handle, too. What was explored begins as its address says.
    return this.spawn ? {} : { ...state, trail: [] };
  }

  /** Why the server's answer is no dashboard that one could show. */
  refusalIn(answer: Answer<DashboardResponse>): string | undefined {
    if (!answer.ok) return answer.message;
    const { before, spawn } = this;
    const response = answer.data ?? {};
    // Who comes back goes on with what is there, as after any change.
    const refusal = before.dbParams ? refusalIn(response) : response.errorMessage;
    if (refusal) return refusal;
    // It is asked for once more, without the steps that it had been saved with.
    if (repeatsSaved(before, response)) return "";
    const isFound = isExplored(response, this.#app.features);
    const wasExplored = spawn !== undefined || before.saved?.copy?.isExplored === true;
    // Without the handle, the server only finds the dashboard from which the explored one was made.
    if (wasExplored && before.sid !== undefined && !isFound) return "";
    const isEmpty = !response.widgets?.length && !isFound;
    return isEmpty ? this.#app.texts.DASHBOARD_NO_WIDGETS : undefined;
  }

  /** Nothing for an answer that is too odd to be shown. */
  make(response: DashboardResponse): Dashboard | undefined {
    const { before, spawn } = this;
    const wanted = this.#wanted;
    const layout = previewedLayout(wanted) ?? response.layout;
    try {
      return new Dashboard(this.#app, layout ? { ...response, layout } : response, {
        names: { ...fieldsToName(wanted), ...(wanted.id && { id: response.id ?? wanted.id }) },
        parameters: spawn?.parameters ?? [],
        selections: selectionsOf(spawn, this.#app.features),
        // Another handle knows nothing of what was done under this one.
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

/** Under another handle the server has begun with what was saved, and has done all of it once more. */
function repeatsSaved({ saved, sid }: DashboardState, response: DashboardResponse): boolean {
  return saved !== undefined && !saved.copy && sid !== undefined && response.sid !== sid;
}

function selectionsOf(
  { workspaceFilters }: Partial<Spawn> = {},
  features: Features,
): RequestFields | undefined {
  return isObject(workspaceFilters) ? encodeSelections(workspaceFilters, features) : undefined;
}
