import type { WidgetId } from "./HostApi.ts";
import type { WidgetComponent } from "./hostPage.ts";

/** The frame that the page draws around a widget. */
export function componentOf(id: WidgetId): WidgetComponent | undefined {
  return globalThis.References?.getComponentByWidgetId(id);
}

/** The handle of the open dashboard. */
export function getSid(): string | undefined {
  return globalThis.WebViewer?.config.Runtime.getSID();
}

/** The dashboard is only looked at, and not edited. */
export function isViewing(): boolean {
  return globalThis.References?.getDashboardRecord().get("currentMode") === "view";
}

/** A further widget at a place of the page, about what was chosen in this one. */
export function spawnWidget(
  id: WidgetId,
  position: readonly [x: number, y: number],
  tabWidgetId: unknown,
  about: object,
): void {
  const component = componentOf(id);
  const place = globalThis.WidgetUtil?.getSpawnLocation(position, tabWidgetId);
  const settings = { ...place, ...about };
  component?.getController().fireEvent("spawnCompFromSourceWidget", component, settings);
}
