import type { BreakpointConfig } from "../dashboard-grid/breakpoints.ts";
import type { LayoutChange } from "../dashboard-grid/useArrangement.ts";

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
  selectWidget(id?: WidgetId): void;
}

/** Each host answers what it cares about. */
export type HostApi = Partial<HostOperations>;

export type InvokeApi = <Name extends keyof HostOperations>(
  name: Name,
  ...args: Parameters<HostOperations[Name]>
) => void;
