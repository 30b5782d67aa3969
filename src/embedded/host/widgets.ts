import { isObject, type JsonObject } from "../../shared/core/json.ts";
import type { HostRecord, WidgetId } from "./HostApi.ts";
import type { ChartView, ChartViewSettings, WidgetComponent } from "./hostPage.ts";
import { request } from "./request.ts";

/*
 * The widgets of the page: how they are found, changed and added.
 */

type Position = readonly [x: number, y: number];

/** The frame that the page draws around a widget. */
export function componentOf(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId(id);
}

/** The id by which the page and the server know a widget. */
export function idOf(record: HostRecord): WidgetId {
  return record.get("id") as WidgetId;
}

/** What the members of a level belong to, in the form in which requests name it. */
export function toKeyDimension(selectedBy: object): object | undefined {
  return globalThis.SelectedByUtil?.toKeyDimension(selectedBy);
}

/** A chart that the page draws, by the name of its kind. */
export function createChartView(type: string, settings: ChartViewSettings): ChartView | undefined {
  return globalThis.WebViewer?.createChartView(type, settings);
}

/** Where on the dashboard a new widget goes that was asked for at a place of the page. */
export function findSpawnPlace(position: Position, tabWidgetId: unknown) {
  return globalThis.WidgetUtil?.getSpawnLocation(position, tabWidgetId);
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
  component?.getController().fireEvent("spawnCompFromSourceWidget", component, settings);
}

/** Saves a change of a widget, and has the page show what comes of it. */
export async function changeWidget(address: string, change: object): Promise<void> {
  showWidget(await request(address, { method: "POST", body: change }));
}

/** Has the page show what comes of a change of a widget. */
export function showWidget(answer: unknown): void {
  globalThis.EmbeddedViewApi?.handleWidgetResponse?.(answer);
}

/** Has the page send a change of a widget's members, and take over what comes back. */
export function updateWidgetContext(fields: JsonObject): void {
  const updateParams = { ...fields, action: "updateWidgetContext" };
  globalThis.WidgetUtil?.updateWidgetContext({ updateParams });
}

/** Hands the answer of the page's data handler back to it. */
export function updateWidget(answer: unknown): void {
  if (isObject(answer)) globalThis.WidgetUtil?.updateWidgetWithContext(answer);
}
