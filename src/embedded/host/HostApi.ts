import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";

export type WidgetId = number | string;

/** All that embedded views may call of the page that shows them. */
interface HostOperations {
  /** The first one is told as well. */
  onBreakpointChanged(config: BreakpointConfig): void;
  /** How much room the view around the grid has, in pixels. */
  embeddedResize(width: number, height: number): void;
  /** A cell has been moved or resized. */
  updateWidgetLayout(change: LayoutChange): void;
  /** While a cell is moved or resized, the columns and rows of this grid are to be seen. */
  setGridLines(isShown: boolean, grid: HTMLElement): void;
  /** The host draws the view again with this selection, or without one. */
  selectWidget(id?: WidgetId): void;
  /** Asks the user, and answers "ok" if he or she agrees. */
  confirm(message: string, answer: (button: string) => void): void;
  /** Takes a widget off its dashboard. */
  removeWidget(id: WidgetId, onRemoved: () => void): void;
  /** The server has sent new data of widgets. */
  handleWidgetResponse(response: unknown): void;
  /** The widget waits for the server; at the end, the second one is called. */
  setWidgetLoading(id: WidgetId): void;
  clearWidgetLoading(id: WidgetId): void;
}

/** Each host answers what it cares about. */
export type HostApi = Partial<HostOperations>;

export type InvokeApi = <Name extends keyof HostOperations>(
  name: Name,
  ...args: Parameters<HostOperations[Name]>
) => void;

/** A record of the host, read by the name of a field or by a path such as `preferences.layoutMode`. */
export interface HostRecord {
  get(field: string): unknown;
  getPath(path: string): unknown;
}
