import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import { type Failure, toRefusal } from "../connection/Failure.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { readDashboard, refusalIn, type WidgetAnswer } from "./DashboardResponse.ts";
import { changesIn, withoutSaved } from "./DashboardState.ts";
import { type Spawn, sourceOf } from "./openingFields.ts";
import { type DashboardToOpen, fieldsToName, NEW_DASHBOARD_ID } from "./references.ts";
import { fieldsAbout, type Told } from "./requestFields.ts";

/**
 * A request whose result the server has stored under the handle. Later requests don't contain this change.
 */
interface Deed {
  readonly fields: RequestFields;
  /** The user's steps when the request was sent. */
  readonly steps: readonly WidgetParameter[];
  /**
   * Whether the dashboard was saved after this request. The saved dashboard then contains the change, but the
   * handle still stands for the dashboard that was opened.
   */
  readonly isSaved?: true;
}

/**
 * The requests that led to the open dashboard, if it exists only under its handle. Sent again in this order,
 * they create the same dashboard under a new handle. Empty if the id is enough to open the dashboard.
 */
export type Trail = readonly Deed[];

/** The trail of a new, empty dashboard. */
export const TRAIL_TO_NEW: Trail = [spawnFrom(NEW_DASHBOARD_ID)];

/** Returns the trail of a dashboard that is being opened. */
export function beginTrail(app: App, wanted: DashboardToOpen, spawn?: Spawn): Trail {
  if (spawn) return [...(sourceOf(app, wanted, spawn)?.trail ?? []), spawnFrom(wanted.id, spawn)];
  return wanted.sharedDashboardFile ? [openBy(fieldsToName(wanted))] : [];
}

/** Returns the requests that open the dashboard under a new handle. Unlike the trail, this is never empty. */
function wayTo({ openedId: id, trail }: Dashboard): Trail {
  return trail.length > 0 ? trail : [openBy({ id })];
}

/**
 * Returns the requests that lead to the current state of the dashboard under a new handle. If it was saved,
 * they start from the saved dashboard, which already contains the saved steps.
 */
export function wayBack(dashboard: Dashboard, present: Deed): Trail {
  const { description, saved } = dashboard;
  if (!saved) return [...wayTo(dashboard), present];
  const changes = trailSinceSaved(dashboard);
  const way = changes.length > 0 ? changes : [openBy({ id: description.id })];
  return [...way, { ...present, steps: withoutSaved(saved, present.steps) }];
}

/** Returns the trail after the dashboard was saved. */
export function saveTrail(trail: Trail): Trail {
  return trail.map((deed) => ({ ...deed, isSaved: true }));
}

/**
 * Returns the requests that lead from the saved dashboard to the current one. If it was never saved, returns
 * the whole trail.
 */
export function trailSinceSaved({ description: { id }, saved, trail }: Dashboard): Trail {
  if (!saved) return trail;
  return beginBy(
    { id },
    changesIn(trail, (steps) => withoutSaved(saved, steps)),
  );
}

/**
 * Returns a trail that opens a dashboard by these fields and repeats the changes. Empty if there are no
 * changes.
 */
export function beginBy(names: RequestFields, changes: Trail): Trail {
  return changes.length > 0 ? [openBy(names), ...changes] : [];
}

/**
 * Returns the trail after the server has lost the changes, because it has opened the dashboard again under a
 * new handle.
 */
export function withoutChanges(trail: Trail): Trail {
  return trail.filter(({ fields }) => fields.action !== "update");
}

/** Returns the trail after the server has stored a change of a widget. */
export function continueTrail(
  dashboard: Dashboard,
  change: RequestFields,
  steps: Deed["steps"],
): Trail {
  return [...wayTo(dashboard), { fields: { action: "update", ...change }, steps }];
}

/** The dashboard to which a trail has led. Without ids if the trail was empty. */
interface Found {
  readonly ok: true;
  readonly id?: string | undefined;
  readonly sid?: string | undefined;
  /** The widgets of the dashboard that the first request has opened. */
  readonly widgets?: readonly WidgetAnswer[] | undefined;
}

/** Sends the requests of a trail again, one after the other. Stops at the first failure, and returns it. */
export async function retrace(
  app: App,
  trail: Trail,
  { looks, ...told }: Omit<Told, "names" | "steps">,
  ask: (fields: RequestFields) => Promise<Answer<unknown>>,
): Promise<Found | Failure> {
  let found: Found = { ok: true };
  for (const { fields, steps } of trail) {
    const { id, sid } = found;
    const isChange = fields.action === "update";
    const about = fieldsAbout(app, {
      ...told,
      names: { ...(sid && { id, sid }), ...fields },
      steps,
      looks: isChange ? looks : undefined,
    });
    const answer = readDashboard(await ask({ resource: "dashboard", ...about }), about);
    if (!answer.ok) return answer;
    const { data } = answer;
    const refusal = refusalIn(data ?? {});
    if (!data?.sid || refusal) {
      return toRefusal(refusal ?? app.texts.UNEXPECTED_UNKNOWN_ERROR, data);
    }
    found = { ok: true, id: data.id ?? id, sid: data.sid, widgets: found.widgets ?? data.widgets };
  }
  return found;
}

function spawnFrom(id: string | undefined, spawn?: Spawn): Deed {
  const widgetId = spawn?.widgetId ?? null;
  const fields = { action: "spawn", id, widgetId, useGlobalFilterSet: false };
  return { fields, steps: spawn?.parameters ?? [] };
}

/** The selected filters are not part of the trail. `retrace` adds them. */
function openBy(names: RequestFields): Deed {
  return { fields: { action: "open", ...names, useGlobalFilterSet: false }, steps: [] };
}
