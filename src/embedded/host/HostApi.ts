import type { BreakpointConfig } from "../../shared/dashboard-grid/breakpoints.ts";
import type { LayoutItem } from "../../shared/dashboard-grid/layout/layoutItems.ts";
import type { LayoutChange } from "../../shared/dashboard-grid/WidgetGrid.tsx";

export type WidgetId = number | string;

/** Pages and servers write one id as a number or as a text, also of what is no widget. */
export function isSameId(one: unknown, other: unknown): boolean {
  return String(one ?? "") === String(other ?? "");
}

/** Where a cell was let go: the element around that grid, and where in the cell the pointer was. */
export type Drop = readonly [
  change: LayoutChange,
  item: LayoutItem,
  event: MouseEvent,
  wrapper: Element | undefined,
  grabX: number,
  grabY: number,
];

/** All that embedded views may call of the page that shows them. */
interface HostOperations {
  /** The first one is told as well. */
  onBreakpointChanged(config: BreakpointConfig): void;
  /** How large the grid is, in pixels. */
  embeddedResize(width: number, height: number): void;
  /** A cell has been moved or resized. */
  updateWidgetLayout(change: LayoutChange): void;
  /** A cell of one tab group was dropped on the grid of another. */
  fromTabToTab(from: Element, to: Element, ...drop: Drop): void;
  /** … or on the dashboard's own grid, or beside all grids. */
  fromTabToDesktop(from: Element, ...drop: Drop): void;
  /** A cell of the dashboard's own grid was dropped on one in a tab. */
  fromDesktopToTab(to: Element, ...drop: Drop): void;
  /** While a cell is moved or resized, the columns and rows of this grid are to be seen. */
  setGridLines(isShown: boolean, grid: HTMLElement): void;
  /** The host draws the view again with this selection, or without one, and then says so. */
  selectWidget(id?: WidgetId, onSelected?: () => void): void;
  /** Takes a widget off its dashboard. */
  removeWidget(id: WidgetId, onRemoved: () => void): void;
  /** The server has sent new data of widgets. */
  handleWidgetResponse(
    response: unknown,
    view?: null,
    options?: { readonly skipDashboardDirty?: boolean },
  ): void;
  /** The widget waits for the server; at the end, the second one is called. */
  setWidgetLoading(id: WidgetId): void;
  clearWidgetLoading(id: WidgetId): void;
  /** The server has sent a new state of the dashboard, as a text. */
  handleDashboardResponse(response: { readonly responseText: string }): void;
  /** The same for another dashboard, which takes the place of this one. */
  openDashboardCallback(response: { readonly responseText: string }): void;
  /** The dashboard waits while something lies over it. */
  setMainPanelMasked(isMasked: boolean): void;
  /** What a widget of this type can be turned into. */
  getAnalysisSectionWidgetTypes(widgetType: string): readonly AnalysisType[];
  changeWidgetType(widgetType: string, id: WidgetId): void;
  updateWidgetProperty(change: {
    readonly dashboardSessionId?: string | undefined;
    readonly widgetId: WidgetId;
    readonly properties: object;
  }): void;
  /** Takes all widgets off the dashboard. */
  clearWorkspace(): void;
  /** Asks for another name for a picture, whose own is taken. */
  spawnRenameImageDialog(
    imageNode: object,
    onRenamed: (answers: readonly object[] | null) => void,
  ): void;
  /** These open the dialogs that the menus of a grid lead to. */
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
