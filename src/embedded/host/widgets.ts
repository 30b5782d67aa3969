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

/*
 * The widgets of the page: how they are found, changed and added.
 */

type Position = readonly [x: number, y: number];

/** The frame that the page draws around a widget. */
export function componentOf(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId?.(id);
}

/** Where the frame of a widget begins on the page. */
export function positionOf(id: WidgetId): Position {
  const { left = 0, top = 0 } = componentOf(id)?.getEl?.().getBoundingClientRect() ?? {};
  return [left + scrollX, top + scrollY];
}

/** The id by which the page and the server know a widget. */
export function idOf(record: HostRecord): WidgetId {
  return record.get("id") as WidgetId;
}

/** What the page has taken over, and what was new in that. */
export interface Applied {
  readonly answer: object;
  readonly changed: ChangedFields;
}

type Hear = (applied: Applied) => void;

/** For a page that doesn't tell what an answer has changed: all that this is about. */
function listFields(answer: object): ChangedFields {
  return Object.fromEntries(Object.keys(answer).map((name) => [name, true]));
}

const listeners = new WeakMap<WidgetRecord, Set<Hear>>();

/** Calls back after each answer that the page has applied to a widget; ends with what it returns. */
export function hearApplied(record: WidgetRecord, hear: Hear): () => void {
  const heard = listeners.get(record) ?? listenToApply(record);
  heard.add(hear);
  return () => heard.delete(hear);
}

/** Pages have no common way to tell of it, but all call this. */
function listenToApply(record: WidgetRecord): Set<Hear> {
  const heard = new Set<Hear>();
  listeners.set(record, heard);
  const { apply } = record;
  const applyAndTell = (answer: object) => {
    const changed = apply.call(record, answer);
    for (const hear of [...heard]) hear({ answer, changed: changed ?? listFields(answer) });
    return changed;
  };
  // A record that can't be listened to is shown as it is.
  Reflect.set(record, "apply", applyAndTell);
  return heard;
}

/** What the members of a level belong to, in the form in which requests name it. */
export function toKeyDimension(selectedBy: object): object | undefined {
  return globalThis.SelectedByUtil?.toKeyDimension?.(selectedBy);
}

/** A chart that the page draws, by the name of its kind. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView | undefined {
  return globalThis.WebViewer?.createChartView?.(type, settings);
}

/** Where on the dashboard a new widget goes that was asked for at a place of the page. */
export function findSpawnPlace(position: Position, tabWidgetId: unknown) {
  return globalThis.WidgetUtil?.getSpawnLocation?.(position, tabWidgetId);
}

/** A further widget at a place of the page, about what was chosen in this one. */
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

/** What it gives is called before the page shows the answer, or once that got lost. */
type HearChange = (id: WidgetId) => (isLost: boolean) => void;

const changeListeners = new Set<HearChange>();

/** Calls back when a dialog has the server change a widget. Ends with what it returns. */
export function hearChanges(hear: HearChange): () => void {
  changeListeners.add(hear);
  return () => changeListeners.delete(hear);
}

interface ChangedWidget {
  readonly widgetId: WidgetId;
  /** The dashboard in which its user has begun with it. */
  readonly dashboardSid: string;
}

/** The answer to a request that changes a widget. */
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

/** Saves a change of a widget, and has the page show what comes of it. */
export async function changeWidget(
  changed: ChangedWidget,
  address: string,
  change: object,
): Promise<void> {
  showWidget(await forChanged(changed, requestExtra(address, { method: "POST", body: change })));
}

/** Has the page show what comes of a change of a widget. */
export function showWidget(answer: unknown): void {
  if (isObject(answer)) callPage(() => globalThis.EmbeddedViewApi?.handleWidgetResponse?.(answer));
}

/** Has the page send a change of a widget's members, and take over what comes back. */
export function updateWidgetContext(fields: JsonObject): void {
  const updateParams = { ...fields, action: "updateWidgetContext" };
  globalThis.WidgetUtil?.updateWidgetContext?.({ updateParams });
}

/** Hands the answer of the page's data handler back to it. */
export function updateWidget(answer: unknown): void {
  if (isObject(answer)) callPage(() => globalThis.WidgetUtil?.updateWidgetWithContext?.(answer));
}
