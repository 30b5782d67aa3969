import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import { createRefusal, type Failure } from "../connection/Failure.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  type DashboardReference,
  identifyingFieldsOf,
  NEW_DASHBOARD_ID,
} from "./DashboardReference.ts";
import { readDashboardAnswer, refusalMessageIn, type WidgetAnswer } from "./DashboardResponse.ts";
import { unsavedChangesIn, withoutSavedSteps } from "./DashboardState.ts";
import { type ExploreTarget, findExploreSource } from "./openRequestFields.ts";
import { type DashboardContext, dashboardContextFields } from "./requestFields.ts";

/**
 * A request that has changed something at the server. The change exists only under the dashboard's handle,
 * and later requests don't contain it.
 */
interface TrailRequest {
  readonly fields: RequestFields;
  /** The user's steps when the request was sent. */
  readonly steps: readonly WidgetParameter[];
  /** Whether the dashboard was saved after this request. The saved dashboard then contains the change. */
  readonly isSaved?: true;
}

/**
 * The requests that create the open dashboard again if the server has forgotten its handle, in this order.
 * Empty if the dashboard can simply be opened by its id.
 */
export type Trail = readonly TrailRequest[];

/** The trail of a new, empty dashboard. */
export const NEW_DASHBOARD_TRAIL: Trail = [exploreRequestFor(NEW_DASHBOARD_ID)];

/** Returns the trail of a dashboard that is being opened. */
export function createInitialTrail(
  app: App,
  reference: DashboardReference,
  exploreTarget?: ExploreTarget,
): Trail {
  if (exploreTarget)
    return [
      ...(findExploreSource(app, reference, exploreTarget)?.trail ?? []),
      exploreRequestFor(reference.id, exploreTarget),
    ];
  return reference.sharedDashboardFile ? [openRequestFor(identifyingFieldsOf(reference))] : [];
}

/** Returns the trail. If it is empty, returns the request that opens the dashboard by its id. */
function requestsToReopen({ openedId: id, trail }: Dashboard): Trail {
  return trail.length > 0 ? trail : [openRequestFor({ id })];
}

/**
 * Returns the requests that create the current state of the dashboard under a new handle. If the dashboard
 * was saved, they open the saved one, and leave out the steps that it already contains.
 */
export function requestsToRestoreState(
  dashboard: Dashboard,
  currentStateRequest: TrailRequest,
): Trail {
  const { description, saved } = dashboard;
  if (!saved) return [...requestsToReopen(dashboard), currentStateRequest];
  const changes = trailSinceSaved(dashboard);
  const requests = changes.length > 0 ? changes : [openRequestFor({ id: description.id })];
  return [
    ...requests,
    { ...currentStateRequest, steps: withoutSavedSteps(saved, currentStateRequest.steps) },
  ];
}

/** Call when the dashboard was saved. Marks all changes in the trail as saved. */
export function markTrailSaved(trail: Trail): Trail {
  return trail.map((request) => ({ ...request, isSaved: true }));
}

/**
 * Returns the requests that lead from the saved dashboard to the current one. If it was never saved, this is
 * the whole trail.
 */
export function trailSinceSaved({ description: { id }, saved, trail }: Dashboard): Trail {
  if (!saved) return trail;
  return createTrailForChanges(
    { id },
    unsavedChangesIn(trail, (steps) => withoutSavedSteps(saved, steps)),
  );
}

/**
 * Returns a trail that opens the dashboard with these fields and repeats the changes. Without changes, it is
 * empty.
 */
export function createTrailForChanges(identifyingFields: RequestFields, changes: Trail): Trail {
  return changes.length > 0 ? [openRequestFor(identifyingFields), ...changes] : [];
}

/**
 * Call when the server has opened the dashboard again and has lost all changes. Removes them from the trail.
 */
export function trailWithoutChanges(trail: Trail): Trail {
  return trail.filter(({ fields }) => fields.action !== "update");
}

/**
 * Call when the server has stored a change. Adds its request to the trail. `steps` are the user's steps in
 * this request.
 */
export function appendToTrail(
  dashboard: Dashboard,
  change: RequestFields,
  steps: TrailRequest["steps"],
): Trail {
  return [...requestsToReopen(dashboard), { fields: { action: "update", ...change }, steps }];
}

/** The dashboard to which a trail has led. For an empty trail, all ids are undefined. */
interface ReplayResult {
  readonly ok: true;
  readonly id?: string | undefined;
  readonly sid?: string | undefined;
  /** The widgets in the answer to the first request, which has opened the dashboard. */
  readonly widgets?: readonly WidgetAnswer[] | undefined;
}

/** Sends the requests of a trail again, one after the other. If one fails, stops and returns the failure. */
export async function replayTrail(
  app: App,
  trail: Trail,
  { widgetStates, ...context }: Omit<DashboardContext, "identifyingFields" | "parameters">,
  sendRequest: (fields: RequestFields) => Promise<Answer<unknown>>,
): Promise<ReplayResult | Failure> {
  let result: ReplayResult = { ok: true };
  for (const { fields, steps: parameters } of trail) {
    const { id, sid } = result;
    const isChange = fields.action === "update";
    const requestFields = dashboardContextFields(app, {
      ...context,
      identifyingFields: { ...(sid && { id, sid }), ...fields },
      parameters,
      widgetStates: isChange ? widgetStates : undefined,
    });
    const answer = readDashboardAnswer(
      await sendRequest({ resource: "dashboard", ...requestFields }),
      requestFields,
    );
    if (!answer.ok) return answer;
    const { data } = answer;
    const refusal = refusalMessageIn(data ?? {});
    if (!data?.sid || refusal) {
      return createRefusal(refusal ?? app.texts.UNEXPECTED_UNKNOWN_ERROR, data);
    }
    result = {
      ok: true,
      id: data.id ?? id,
      sid: data.sid,
      widgets: result.widgets ?? data.widgets,
    };
  }
  return result;
}

function exploreRequestFor(id: string | undefined, exploreTarget?: ExploreTarget): TrailRequest {
  const widgetId = exploreTarget?.widgetId ?? null;
  const fields = { action: "spawn", id, widgetId, useGlobalFilterSet: false };
  return { fields, steps: exploreTarget?.parameters ?? [] };
}

/**
 * Returns the request that opens a dashboard, without the selected filters. `replayTrail` adds the current
 * ones.
 */
function openRequestFor(identifyingFields: RequestFields): TrailRequest {
  return { fields: { action: "open", ...identifyingFields, useGlobalFilterSet: false }, steps: [] };
}
