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

/** A question after which the server keeps something that no later one repeats. */
interface Deed {
  readonly fields: RequestFields;
  /** What the user had done to the widgets by then. */
  readonly steps: readonly WidgetParameter[];
  /** It is part of what the dashboard was saved as since. The handle stands for what was opened. */
  readonly isSaved?: true;
}

/**
 * What led to an open dashboard and is no part of the one that its id names: the server keeps it under
 * the handle alone. Asked again in this order, it leads to another handle of the same.
 */
export type Trail = readonly Deed[];

/** To something new. */
export const TRAIL_TO_NEW: Trail = [spawnFrom(NEW_DASHBOARD_ID)];

/** Empty for a dashboard that is just what its id names. */
export function beginTrail(app: App, wanted: DashboardToOpen, spawn?: Spawn): Trail {
  if (spawn) return [...(sourceOf(app, wanted, spawn)?.trail ?? []), spawnFrom(wanted.id, spawn)];
  return wanted.sharedDashboardFile ? [openBy(fieldsToName(wanted))] : [];
}

/** What has led to an open dashboard, also if that is just what its id names. */
function wayTo({ openedId: id, trail }: Dashboard): Trail {
  return trail.length > 0 ? trail : [openBy({ id })];
}

/**
 * What leads to another handle of what is on show: to what was opened, or else to what was saved last. That has
 * the steps that were saved.
 */
export function wayBack(dashboard: Dashboard, present: Deed): Trail {
  const { description, saved } = dashboard;
  if (!saved) return [...wayTo(dashboard), present];
  const changes = trailSinceSaved(dashboard);
  const way = changes.length > 0 ? changes : [openBy({ id: description.id })];
  return [...way, { ...present, steps: withoutSaved(saved, present.steps) }];
}

/** The trail once all that it led to was saved. */
export function saveTrail(trail: Trail): Trail {
  return trail.map((deed) => ({ ...deed, isSaved: true }));
}

/** What leads from the dashboard as it was saved last to the one on show. */
export function trailSinceSaved({ description: { id }, saved, trail }: Dashboard): Trail {
  if (!saved) return trail;
  return beginBy(
    { id },
    changesIn(trail, (steps) => withoutSaved(saved, steps)),
  );
}

/** What leads to changes of a dashboard that can be opened by these names; nothing without any. */
export function beginBy(names: RequestFields, changes: Trail): Trail {
  return changes.length > 0 ? [openBy(names), ...changes] : [];
}

/** The trail once the server has begun anew under another handle. */
export function withoutChanges(trail: Trail): Trail {
  return trail.filter(({ fields }) => fields.action !== "update");
}

/** The trail once the server keeps a change of a widget. */
export function continueTrail(
  dashboard: Dashboard,
  change: RequestFields,
  steps: Deed["steps"],
): Trail {
  return [...wayTo(dashboard), { fields: { action: "update", ...change }, steps }];
}

/** By which the server knows what stands at the end of a trail; nothing new without one. */
interface Found {
  readonly ok: true;
  readonly id?: string | undefined;
  readonly sid?: string | undefined;
  /** Those of the dashboard with which the way begins. */
  readonly widgets?: readonly WidgetAnswer[] | undefined;
}

/** Has the server go the whole way again. */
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

/** What is chosen in its filters comes with the question. */
function openBy(names: RequestFields): Deed {
  return { fields: { action: "open", ...names, useGlobalFilterSet: false }, steps: [] };
}
