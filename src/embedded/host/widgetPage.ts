import type { HostRecord, WidgetId } from "./HostApi.ts";
import type { ChartView, ChartViewSettings, WidgetComponent } from "./hostPage.ts";

type Position = readonly [x: number, y: number];

/** The frame that the page draws around a widget. */
export function componentOf(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId(id);
}

/** The handle of the open dashboard. */
export function getSid(): string | undefined {
  return globalThis.RuntimeConfig?.getSID();
}

/** The dashboard is only looked at, and not edited. */
export function isViewing(): boolean {
  return dashboardRecord()?.get("currentMode") === "view";
}

/** Under which the page and the server know a widget. */
export function idOf(record: HostRecord): WidgetId {
  return record.get("id") as WidgetId;
}

/** The record of the open dashboard. */
export function dashboardRecord(): HostRecord | undefined {
  return globalThis.References?.getDashboardRecord();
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
