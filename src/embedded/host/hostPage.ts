import type { HostApi, HostRecord, WidgetId } from "./HostApi.ts";

/*
 * What the server's web viewer offers to the views in it, under the names of its own scripts. Other
 * pages, such as the phone client's, have none of these globals: only this folder reads them.
 */

/** What the page says about itself. */
interface PageConfig {
  /** `instanceId`, feature flags such as `serverFeatures.dataStreaming`, and the user's settings. */
  getInitData(): HostRecord;
  /** The full address of a path at the server, from its encoded parts. */
  getAPIUrl(...path: (string | readonly string[])[]): string;
  /** The handle of the open dashboard. */
  getSID(): string | undefined;
  /** The address of this page, as seen from the server's. */
  getRelativePageUrl(): string;
}

interface References {
  getDashboardRecord(): HostRecord;
  getMainPanel(): MainPanel;
  getComponentByWidgetId(id: WidgetId): WidgetComponent | undefined;
}

/**
 * Has each field that an answer has changed. Of `swapGrid` and `properties` it tells in the same way
 * which of their fields those are.
 */
export interface ChangedFields {
  readonly [field: string]: true | ChangedFields;
}

/**
 * A record of a widget that tells whoever listens which fields an answer has changed. Its `swapGrid`
 * is a record too: another one after each answer that has changed the grid. A field that stays as it
 * was keeps its object.
 */
export interface WidgetRecord extends HostRecord {
  set(field: string, value: unknown): void;
  getProperties(): unknown;
  /** Takes over the fields of an answer, and tells which of them have changed. */
  apply(answer: object): ChangedFields;
  /** Calls back after each `apply`; ends with what it returns. */
  onApply(listener: (changed: ChangedFields) => void): () => void;
}

/** A window, or the page itself, in which the host opens windows of its own. */
export interface DialogHolder {
  /** Opens one of the host's own windows by its type, such as "membersdialog". */
  addDialog(
    configuration: { readonly type: string; readonly [name: string]: unknown },
    beside?: Element | null,
    alignment?: string | null,
    place?: string,
  ): HostWindow;
}

export interface MainPanel extends DialogHolder {
  getViewModel(): { get(flag: string): unknown };
}

/** The window around a view: what views know as `hostContainer`. */
export interface HostWindow extends DialogHolder {
  /** Closes it. */
  onCalloutCancel(): void;
  getEl(): Element;
}

export interface CreatedDialog extends HostWindow {
  /** Corners and edges of both, such as "tl-tr?": its top left beside the other's top right. */
  showBy(element?: Element | null, alignment?: string | null): void;
  close(): void;
}

export interface WindowSettings {
  readonly width?: number;
  readonly height?: number;
  readonly className?: string;
  readonly isResizable?: boolean;
  readonly closesOnMask?: boolean;
}

interface EmbeddedDialogCreator {
  /** A window around one of our views, by its name. The view gets `hostContainer` as well. */
  createEmbeddedDialog(view: string, properties: object, settings?: WindowSettings): CreatedDialog;
}

/** The frame that the page draws around a widget. */
export interface WidgetComponent extends DialogHolder {
  getEl(): Element;
  setLoading(isLoading: boolean): void;
  /** Where it begins on the page. */
  getXY(): readonly [x: number, y: number];
  getController(): WidgetController;
  fireEvent(name: string, ...args: unknown[]): void;
}

interface WidgetController {
  fireEvent(name: string, ...args: unknown[]): void;
  /** Offers the dashboards that tell more about a member; false where there are none. */
  spawnNavigationLinksDrillMenu(
    event: null,
    item: null,
    beside: Element,
    alignment: string,
    isPinned: boolean,
    path: readonly object[],
    isLeaf: boolean,
  ): boolean;
}

interface WidgetUtil {
  /** Sends a change of a widget to the server, and applies what comes back. */
  updateWidgetContext(change: { readonly updateParams: Readonly<Record<string, unknown>> }): void;
  /** Applies the answer to a request about a widget. */
  updateWidgetWithContext(answer: object): void;
  /** Where a new widget goes that was asked for at a place of the page. */
  getSpawnLocation(
    position: readonly [x: number, y: number],
    tabWidgetId?: unknown,
  ): { readonly x: number; readonly y: number };
}

interface SelectedByUtil {
  toKeyDimension(selectedBy: object): object;
}

export interface ChartViewSettings {
  /** The chart is drawn at the end of it. */
  readonly element: Element;
  /** In pixels. */
  readonly height: number;
  readonly className?: string;
  readonly widgetRecord: WidgetRecord;
  /** Options in the chart engine's format, as the server sends them. */
  readonly chartData: object;
  /** The page's own frame around the widget, as the page has handed it in. */
  readonly widgetContainer?: unknown;
  /** Of a chart among others: the element around all of them … */
  readonly trellisGridContainerRef?: { readonly current: Element | null };
  /** … and whether they show the same members at the same places. */
  readonly enableMatchingCategories?: boolean;
}

/** A chart that the page draws in a view. */
export interface ChartView {
  /** What it was made with, and what it draws at present. */
  readonly chartData: object;
  chartConfig: object;
  drawChart(chartData: object): void;
  /** Draws it again at the size that it has now. */
  updateLayout(): void;
  destroy(): void;
}

interface WebViewer {
  /** By the name of a kind of chart, such as "compchart". */
  createChartView(type: string, settings: ChartViewSettings): ChartView;
  readonly custom: {
    readonly OrvaneUtil: {
      /** A click beside these windows closes none of them while the last one is open. */
      registerMaskCloseBlocker(dialog: HostWindow, blocked: DialogHolder): void;
    };
  };
}

/** The events that pass between the page and the views in it. */
export interface HostEvents {
  error: { readonly msg: string };
  processDashboardContext: object;
  updateDashboardContext: { readonly updateParams: Readonly<Record<string, unknown>> };
  updateKManMemberInfo: object;
  importdashboardfinished: object;
  mergecollectionsreadytosave: object;
  /** The id of another dashboard to import from. */
  dashboardimportchanged: string;
  /** How high a dialog can be now, in pixels. */
  viewportresized: number;
}

export interface EventBus {
  fireEvent<Name extends keyof HostEvents>(name: Name, event: HostEvents[Name]): void;
  on<Name extends keyof HostEvents>(name: Name, hear: (event: HostEvents[Name]) => void): void;
  un<Name extends keyof HostEvents>(name: Name, hear: (event: HostEvents[Name]) => void): void;
}

declare global {
  var RuntimeConfig: PageConfig | undefined;
  var References: References | undefined;
  var WidgetUtil: WidgetUtil | undefined;
  var SelectedByUtil: SelectedByUtil | undefined;
  var SystemUtil: { isPermissionAllowed(right: string): boolean } | undefined;
  var EmbeddedDialogCreator: EmbeddedDialogCreator | undefined;
  /** The same object that `AppState` gets as its host. */
  var EmbeddedViewApi: HostApi | undefined;
  var WebViewer: WebViewer | undefined;
  var GlobalEvents: EventBus | undefined;
}
