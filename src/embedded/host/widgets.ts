import { isObject, type JsonObject } from "../../shared/core/json.ts";
import { callPageSafely } from "./events.ts";
import type { HostRecord, WidgetId } from "./HostApi.ts";
import type {
  ChangedFields,
  ChartView,
  ChartViewSettings,
  WidgetComponent,
  WidgetRecord,
} from "./hostPage.ts";
import { requestIfSupported } from "./optionalAddresses.ts";
import { answerIfDashboardOpen, makeDashboardOpenCheck } from "./page.ts";
import { isTemporaryFailure } from "./request.ts";

/* Functions that find, change and add widgets of the host page. */

type Position = readonly [x: number, y: number];

/** Returns the frame that the host page draws around a widget. */
export function findWidgetComponent(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId?.(id);
}

/** Returns the top left corner of a widget's frame, in pixels from that of the whole page. */
export function getWidgetPosition(id: WidgetId): Position {
  const { left = 0, top = 0 } = findWidgetComponent(id)?.getEl?.().getBoundingClientRect() ?? {};
  return [left + scrollX, top + scrollY];
}

export function getWidgetId(record: HostRecord): WidgetId {
  return record.get("id") as WidgetId;
}

/** An answer that the host page has applied to a widget, and the fields that have changed. */
export interface AppliedAnswer {
  readonly answer: object;
  readonly changed: ChangedFields;
}

type AnswerListener = (applied: AppliedAnswer) => void;

/** Returns all fields of the answer, for pages that don't report which of them have changed. */
function listAllFields(answer: object): ChangedFields {
  return Object.fromEntries(Object.keys(answer).map((name) => [name, true]));
}

const listeners = new WeakMap<WidgetRecord, Set<AnswerListener>>();

/**
 * Calls `listener` after each answer that the host page has applied to a widget. Returns a function that
 * removes the listener.
 */
export function onAnswerApplied(record: WidgetRecord, listener: AnswerListener): () => void {
  const recordListeners = listeners.get(record) ?? interceptApply(record);
  recordListeners.add(listener);
  return () => recordListeners.delete(listener);
}

/**
 * Host pages have no common event for applied answers, but all of them call `apply`. Therefore, this replaces
 * that method of the record.
 */
function interceptApply(record: WidgetRecord): Set<AnswerListener> {
  const recordListeners = new Set<AnswerListener>();
  listeners.set(record, recordListeners);
  const { apply } = record;
  const applyAndNotify = (answer: object) => {
    const changed = apply.call(record, answer);
    for (const hear of [...recordListeners])
      hear({ answer, changed: changed ?? listAllFields(answer) });
    return changed;
  };
  // Unlike an assignment, this doesn't throw if the record is frozen. The view then shows the record without
  // updates.
  Reflect.set(record, "apply", applyAndNotify);
  return recordListeners;
}

/** Returns the key and dimension by which members are selected, in the format for requests. */
export function toKeyDimension(selectedBy: object): object | undefined {
  return globalThis.SelectedByUtil?.toKeyDimension?.(selectedBy);
}

/**
 * Creates a chart that the host page draws. `type` is the page's name for the kind of chart, such as
 * "compchart".
 */
export function createChartView(type: string, settings: ChartViewSettings): ChartView | undefined {
  return globalThis.WebViewer?.createChartView?.(type, settings);
}

/** Converts a position in the page to the position of a new widget in the dashboard. */
export function toDashboardPosition(position: Position, tabWidgetId: unknown) {
  return globalThis.WidgetUtil?.getSpawnLocation?.(position, tabWidgetId);
}

/**
 * Opens a new widget at this position of the page. `selection` is what the user has selected in the widget
 * with this id.
 */
export function spawnWidget(
  id: WidgetId,
  position: Position,
  tabWidgetId: unknown,
  selection: object,
): void {
  const component = findWidgetComponent(id);
  const settings = { ...toDashboardPosition(position, tabWidgetId), ...selection };
  component?.getController?.()?.fireEvent?.("spawnCompFromSourceWidget", component, settings);
}

/**
 * Called when a change of a widget is sent. The returned function is called with false before the page
 * applies the answer, or with true if the answer is lost.
 */
type ChangeListener = (id: WidgetId) => (isLost: boolean) => void;

const changeListeners = new Set<ChangeListener>();

/**
 * Calls `listener` whenever a dialog sends a change of a widget to the server. Returns a function that
 * removes the listener.
 */
export function onWidgetChange(listener: ChangeListener): () => void {
  changeListeners.add(listener);
  return () => changeListeners.delete(listener);
}

interface ChangedWidget {
  readonly widgetId: WidgetId;
  /** The handle of the dashboard in which the user started the change. */
  readonly dashboardSid: string;
}

/** Returns the answer to a request that changes a widget, and notifies the listeners of `onWidgetChange`. */
export async function trackWidgetChange<Answer>(
  { widgetId, dashboardSid }: ChangedWidget,
  request: Promise<Answer>,
): Promise<Answer | undefined> {
  const changeEndListeners = [...changeListeners].map((hear) => hear(widgetId));
  try {
    const answer = await answerIfDashboardOpen(request, dashboardSid);
    if (answer !== undefined) for (const settle of changeEndListeners) settle(false);
    return answer;
  } catch (failure) {
    const isLost = isTemporaryFailure(failure) && makeDashboardOpenCheck(dashboardSid)();
    if (isLost) for (const settle of changeEndListeners) settle(true);
    throw failure;
  }
}

/** Saves a change of a widget, and makes the host page show the result. */
export async function changeWidget(
  changed: ChangedWidget,
  address: string,
  change: object,
): Promise<void> {
  applyWidgetAnswer(
    await trackWidgetChange(changed, requestIfSupported(address, { method: "POST", body: change })),
  );
}

/** Makes the host page apply an answer that describes a widget. */
export function applyWidgetAnswer(answer: unknown): void {
  if (isObject(answer))
    callPageSafely(() => globalThis.EmbeddedViewApi?.handleWidgetResponse?.(answer));
}

/** Makes the host page send a change of the members in a widget, and apply the answer. */
export function changeMembersOfWidget(fields: JsonObject): void {
  const updateParams = { ...fields, action: "updateWidgetContext" };
  globalThis.WidgetUtil?.updateWidgetContext?.({ updateParams });
}

/** Makes the host page apply an answer of the server's data handler, `DataHandler.ashx`. */
export function applyDataHandlerAnswer(answer: unknown): void {
  if (isObject(answer))
    callPageSafely(() => globalThis.WidgetUtil?.updateWidgetWithContext?.(answer));
}
