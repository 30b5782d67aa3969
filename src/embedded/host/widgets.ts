import { isObject, type JsonObject } from "../../shared/core/json.ts";
import { callPage } from "./events.ts";
import { requestExtra } from "./extras.ts";
import type { HostRecord, WidgetId } from "./HostApi.ts";
import type {
  ChangedFields,
  ChartView,
  ChartViewSettings,
  WidgetComponent,
  WidgetRecord,
} from "./hostPage.ts";
import { forOpenDashboard, watchDashboard } from "./page.ts";
import { isPassing } from "./request.ts";

/* Functions that find, change and add widgets of the host page. */

type Position = readonly [x: number, y: number];

/** Returns the frame that the host page draws around a widget. */
export function componentOf(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId?.(id);
}

/** Returns the top left corner of a widget's frame, in pixels from that of the whole page. */
export function positionOf(id: WidgetId): Position {
  const { left = 0, top = 0 } = componentOf(id)?.getEl?.().getBoundingClientRect() ?? {};
  return [left + scrollX, top + scrollY];
}

export function idOf(record: HostRecord): WidgetId {
  return record.get("id") as WidgetId;
}

/** An answer that the host page has applied to a widget, and the fields that have changed. */
export interface Applied {
  readonly answer: object;
  readonly changed: ChangedFields;
}

type Hear = (applied: Applied) => void;

/** Used if the page doesn't report which fields have changed: counts all fields of the answer as changed. */
function listFields(answer: object): ChangedFields {
  return Object.fromEntries(Object.keys(answer).map((name) => [name, true]));
}

const listeners = new WeakMap<WidgetRecord, Set<Hear>>();

/**
 * Calls `hear` after each answer that the host page has applied to a widget. The returned function ends this.
 */
export function hearApplied(record: WidgetRecord, hear: Hear): () => void {
  const heard = listeners.get(record) ?? listenToApply(record);
  heard.add(hear);
  return () => heard.delete(hear);
}

/**
 * Host pages have no common event for this, but all of them call `apply`. Therefore, this function replaces
 * that method.
 */
function listenToApply(record: WidgetRecord): Set<Hear> {
  const heard = new Set<Hear>();
  listeners.set(record, heard);
  const { apply } = record;
  const applyAndTell = (answer: object) => {
    const changed = apply.call(record, answer);
    for (const hear of [...heard]) hear({ answer, changed: changed ?? listFields(answer) });
    return changed;
  };
  // Unlike an assignment, this doesn't throw if the record is frozen. The view then shows the record without
  // updates.
  Reflect.set(record, "apply", applyAndTell);
  return heard;
}

/** Returns the key and dimension of a level, in the format for requests. */
export function toKeyDimension(selectedBy: object): object | undefined {
  return globalThis.SelectedByUtil?.toKeyDimension?.(selectedBy);
}

/** Creates a chart that the host page draws. `type` is the page's name for its kind. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView | undefined {
  return globalThis.WebViewer?.createChartView?.(type, settings);
}

/** Returns the dashboard position for a new widget that the user requested at this position of the page. */
export function findSpawnPlace(position: Position, tabWidgetId: unknown) {
  return globalThis.WidgetUtil?.getSpawnLocation?.(position, tabWidgetId);
}

/** Opens another widget at this position of the page. `about` is what the user selected in the first one. */
export function spawnWidget(
  id: WidgetId,
  position: Position,
  tabWidgetId: unknown,
  about: object,
): void {
  const component = componentOf(id);
  const settings = { ...findSpawnPlace(position, tabWidgetId), ...about };
  component?.getController?.()?.fireEvent?.("spawnCompFromSourceWidget", component, settings);
}

/**
 * Called when a change is sent. The returned function is called before the page applies the answer, or with
 * true if the answer is lost.
 */
type HearChange = (id: WidgetId) => (isLost: boolean) => void;

const changeListeners = new Set<HearChange>();

/**
 * Calls `hear` whenever a dialog sends a change of a widget to the server. The returned function ends this.
 */
export function hearChanges(hear: HearChange): () => void {
  changeListeners.add(hear);
  return () => changeListeners.delete(hear);
}

interface ChangedWidget {
  readonly widgetId: WidgetId;
  /** The handle of the dashboard in which the user started the change. */
  readonly dashboardSid: string;
}

/** Returns the answer to a request that changes a widget, and notifies the listeners of `hearChanges`. */
export async function forChanged<Answer>(
  { widgetId, dashboardSid }: ChangedWidget,
  asked: Promise<Answer>,
): Promise<Answer | undefined> {
  const waiting = [...changeListeners].map((hear) => hear(widgetId));
  try {
    const answer = await forOpenDashboard(asked, dashboardSid);
    if (answer !== undefined) for (const settle of waiting) settle(false);
    return answer;
  } catch (failure) {
    const isLost = isPassing(failure) && watchDashboard(dashboardSid)();
    if (isLost) for (const settle of waiting) settle(true);
    throw failure;
  }
}

/** Saves a change of a widget, and makes the host page show the result. */
export async function changeWidget(
  changed: ChangedWidget,
  address: string,
  change: object,
): Promise<void> {
  showWidget(await forChanged(changed, requestExtra(address, { method: "POST", body: change })));
}

/** Makes the host page apply an answer that describes a widget. */
export function showWidget(answer: unknown): void {
  if (isObject(answer)) callPage(() => globalThis.EmbeddedViewApi?.handleWidgetResponse?.(answer));
}

/** Makes the host page send a change of the members in a widget, and apply the answer. */
export function updateWidgetContext(fields: JsonObject): void {
  const updateParams = { ...fields, action: "updateWidgetContext" };
  globalThis.WidgetUtil?.updateWidgetContext?.({ updateParams });
}

/** Returns an answer of the page's data handler to the page, which applies it. */
export function updateWidget(answer: unknown): void {
  if (isObject(answer)) callPage(() => globalThis.WidgetUtil?.updateWidgetWithContext?.(answer));
}
