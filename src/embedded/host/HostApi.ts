import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { LayoutItem } from "../../shared/dashboard-grid/layout/layoutItems.ts";
import type { LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";

export type WidgetId = number | string;

/**
 * Compares ids, which pages and servers write as numbers or as texts. Missing ids and empty texts are equal.
 */
export function isSameId(one: unknown, other: unknown): boolean {
  return String(one ?? "") === String(other ?? "");
}

/**
 * The details of a drop. `wrapper` is the element around the grid under the pointer, if there is one. `grabX`
 * and `grabY` are the distances from the pointer to the left and top edges of the cell.
 */
export type DropDetails = readonly [
  change: LayoutChange,
  item: LayoutItem,
  event: MouseEvent,
  wrapper: Element | undefined,
  grabX: number,
  grabY: number,
];

/** The methods that views may call on the host object. */
interface HostOperations {
  /** Called with the first breakpoint, and whenever another one applies. */
  onBreakpointChanged(config: BreakpointConfig): void;
  /** Called with the new size of the grid, in pixels. */
  embeddedResize(width: number, height: number): void;
  /** Called when a cell has been moved or resized. */
  updateWidgetLayout(change: LayoutChange): void;
  /** Called when a cell has been dragged from one tab group to another. */
  fromTabToTab(from: Element, to: Element, ...drop: DropDetails): void;
  /**
   * Called when a cell has been dragged out of a tab group to the dashboard's own grid, or outside of all
   * grids.
   */
  fromTabToDesktop(from: Element, ...drop: DropDetails): void;
  /** Called when a cell has been dragged from the dashboard's own grid into a tab group. */
  fromDesktopToTab(to: Element, ...drop: DropDetails): void;
  /**
   * Shows or hides the lines between the columns and rows of a grid. They are shown while a cell is dragged
   * or resized.
   */
  setGridLines(isShown: boolean, grid: HTMLElement): void;
  /**
   * Selects a widget, or none. The page then renders the view again with the new selection, and calls
   * `onSelected`.
   */
  selectWidget(id?: WidgetId, onSelected?: () => void): void;
  removeWidget(id: WidgetId, onRemoved: () => void): void;
  /** Applies new data of widgets, which the server has sent. */
  handleWidgetResponse(
    response: unknown,
    view?: null,
    options?: { readonly skipDashboardDirty?: boolean },
  ): void;
  /** Shows that the widget is waiting for the server, until `clearWidgetLoading` is called. */
  setWidgetLoading(id: WidgetId): void;
  clearWidgetLoading(id: WidgetId): void;
  /** Applies a new state of the dashboard, which the server has sent as text. */
  handleDashboardResponse(response: { readonly responseText: string }): void;
  /** Applies the state of another dashboard, which replaces the open one. */
  openDashboardCallback(response: { readonly responseText: string }): void;
  /** Masks the dashboard while a dialog is open above it. */
  setMainPanelMasked(isMasked: boolean): void;
  /** Returns the types into which a widget of this type can be changed. */
  getAnalysisSectionWidgetTypes(widgetType: string): readonly AnalysisType[];
  changeWidgetType(widgetType: string, id: WidgetId): void;
  updateWidgetProperty(change: {
    readonly dashboardSessionId?: string | undefined;
    readonly widgetId: WidgetId;
    readonly properties: object;
  }): void;
  /** Removes all widgets from the dashboard. */
  clearWorkspace(): void;
  /** Asks the user for another name for an image, because its name is already used. */
  spawnRenameImageDialog(
    imageNode: object,
    onRenamed: (answers: readonly object[] | null) => void,
  ): void;
  /** This method and the next two open the dialogs for items in a grid's menus. */
  onMultiSortRequested(id: WidgetId, sid: string | undefined, gridData: object): void;
  spawnTemporalOverrideDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    sid: string | undefined,
  ): void;
  spawnSparklineSetupDialog(
    widgetRecord: HostRecord,
    dataIndex: string,
    sid: string | undefined,
    options?: object,
  ): void;
}

export interface AnalysisType {
  readonly widgetType: string;
  readonly displayName: string;
}

/** The object through which views call the host page. Any of its methods may be missing. */
export type HostApi = Partial<HostOperations>;

export type InvokeApi = <Name extends keyof HostOperations>(
  name: Name,
  ...args: Parameters<HostOperations[Name]>
) => void;

/**
 * A record of the host page. `getPath` reads a value inside it, such as
 * `preferences.layoutMode`.
 */
export interface HostRecord {
  get(field: string): unknown;
  getPath(path: string): unknown;
}
