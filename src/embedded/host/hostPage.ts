import type { FunctionComponent } from "react";
import type { HostApi, HostRecord, WidgetId } from "./HostApi.ts";

/*
 * The functions and objects that the server's web viewer provides for the views, with the names from its own
 * scripts. Any of them may be missing. Then only the feature that needs it is missing, never a whole view.
 * Views use them only through this folder and, for texts, through `text/`.
 */

/** General information about the page. */
interface PageConfig {
  /** Contains `instanceId`, flags such as `serverFeatures.dataStreaming`, and the user's settings. */
  getInitData(): Partial<HostRecord>;
  /** Returns the full address for a path at the server. The parts of the path must already be encoded. */
  getAPIUrl(...path: (string | readonly string[])[]): string;
  /** Returns the handle of the open dashboard. */
  getSID(): string | undefined;
  /** Returns the page's address relative to that of the server. */
  getRelativePageUrl(): string;
}

interface References {
  getDashboardRecord(): HostRecord | undefined;
  getMainPanel(): MainPanel | undefined;
  getComponentByWidgetId(id: WidgetId): WidgetComponent | undefined;
}

/**
 * The names of the fields that an answer has changed. Their value is `true`, or for `swapGrid` and
 * `properties` an object with the changed fields inside.
 */
export interface ChangedFields {
  readonly [field: string]: true | ChangedFields;
}

/**
 * The record of a widget. Its `swapGrid` is a record, too, which is replaced by each answer that changes the
 * grid. The objects of unchanged fields stay the same.
 */
export interface WidgetRecord extends HostRecord {
  set(field: string, value: unknown): void;
  getProperties?(): unknown;
  /**
   * Applies the fields of an answer, and may return which of them have changed. Views replace this method to
   * be notified.
   */
  apply(answer: object): ChangedFields | undefined;
}

/** A window, or the page itself, in which the host page can open its own windows. */
export interface DialogHolder {
  /** The element beside which the page's own windows open. */
  getEl?(): Element;
  /** Opens one of the page's own windows by its type, such as "membersdialog". */
  addDialog?(
    configuration: OwnDialogType & { readonly [name: string]: unknown },
    beside?: Element | null,
    alignment?: string | null,
    place?: string,
  ): HostWindow;
}

export interface MainPanel extends DialogHolder, OwnPanelParts {}

/** The window around a view. Views get it as `hostContainer`. */
export interface HostWindow extends DialogHolder {
  /** Closes the window. */
  onCalloutCancel(): void;
}

export interface CreatedDialog extends HostWindow {
  /**
   * The alignment names a corner or edge of the window, and one of the element. For example, "tl-tr?" puts
   * the window's top left corner at the element's top right corner.
   */
  showBy(element?: Element | null, alignment?: string | null): void;
  close(): void;
}

interface EmbeddedDialogCreator {
  /** Creates a window that shows one of our views. The view also gets `hostContainer`. */
  createEmbeddedDialog(
    view: PageView,
    properties: object,
    settings?: OwnWindowSettings,
  ): CreatedDialog | undefined;
}

/** One of `EmbeddedViews.dialogs`, which the page passes to `createView`. */
export type PageView = FunctionComponent<never>;

/** The frame that the host page draws around a widget. */
export interface WidgetComponent extends DialogHolder, OwnComponentParts {
  setLoading?(isLoading: boolean): void;
  fireEvent?(name: string, ...args: unknown[]): void;
}

interface WidgetController {
  fireEvent?(name: string, ...args: unknown[]): void;
  /** Shows a menu with the dashboards that are linked to a member. Returns false if there are none. */
  spawnNavigationLinksDrillMenu?(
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
  /** Sends a change of a widget to the server, and applies the answer. */
  updateWidgetContext(change: { readonly updateParams: Readonly<Record<string, unknown>> }): void;
  /** Applies the answer to a request about a widget. */
  updateWidgetWithContext(answer: object): void;
  /** Converts a position in the page to the position of a new widget in the dashboard. */
  getSpawnLocation(
    position: readonly [x: number, y: number],
    tabWidgetId?: unknown,
  ): { readonly x: number; readonly y: number };
}

/** A chart that the host page draws inside a view. */
export interface ChartView {
  /** The data with which the chart was created. `chartConfig` is what it shows now. */
  readonly chartData: object;
  chartConfig: object;
  drawChart(chartData: object): void;
  /** Redraws the chart at its current size. */
  updateLayout(): void;
  destroy(): void;
}

interface WebViewer extends OwnViewerParts {
  readonly config?: { readonly Runtime?: Partial<Pick<PageConfig, "getSID">> };
  readonly custom?: {
    readonly OrvaneUtil?: {
      /** Prevents a click outside of `dialog` from closing the window `blocked` below it. */
      registerMaskCloseBlocker?(dialog: HostWindow, blocked: DialogHolder): void;
    };
  };
}

/**
 * The events that the host page sends to the views. A view that is still loading gets the last event of each
 * kind later.
 */
export interface PageEvents {
  /** The id of the dashboard from which the user now wants to import. */
  dashboardimportchanged: [id: string];
  /** The greatest possible height of a dialog, in pixels. */
  viewportresized: [height: number];
}

/** All events between the host page and the views, with their arguments. */
export interface HostEvents extends PageEvents {
  error: [{ readonly msg: string }];
  processDashboardContext: [answer: object];
  updateDashboardContext: [{ readonly updateParams: Readonly<Record<string, unknown>> }];
  updateKManMemberInfo: [member: object];
  importdashboardfinished: [];
  mergecollectionsreadytosave: [merged: object];
  /** Asks the user a question. Calls `fn` with "ok" if the user agrees. */
  confirm: [question: { readonly msg: string; readonly fn: (button: string) => void }];
}

export interface EventBus {
  fireEvent<Name extends keyof HostEvents>(name: Name, ...event: HostEvents[Name]): void;
  on<Name extends keyof HostEvents>(name: Name, hear: (...event: HostEvents[Name]) => void): void;
  un<Name extends keyof HostEvents>(name: Name, hear: (...event: HostEvents[Name]) => void): void;
}

interface OrvaneScripts {
  readonly GlobalEvents?: Partial<EventBus>;
  readonly util?: { readonly Locale?: { getResource?(key: string): string | null | undefined } };
}

declare global {
  var RuntimeConfig: Partial<PageConfig> | undefined;
  var References: Partial<References> | undefined;
  var WidgetUtil: Partial<WidgetUtil> | undefined;
  var SelectedByUtil: { toKeyDimension?(selectedBy: object): object } | undefined;
  var SystemUtil: { isPermissionAllowed?(right: string): boolean } | undefined;
  var EmbeddedDialogCreator: Partial<EmbeddedDialogCreator> | undefined;
  /** The same object that `AppState` gets as `hostApi`. */
  var EmbeddedViewApi: HostApi | undefined;
  var WebViewer: WebViewer | undefined;
  var orvane: OrvaneScripts | undefined;
  /** Used by pages that don't have `orvane.GlobalEvents`. */
  var GlobalEvents: Partial<EventBus> | undefined;
}

/*
 * The web viewer's own scripts have no names for everything below, so these names were chosen for the views.
 * Each comment says what is missing if a page lacks one of them. There are a few more such names:
 * `removeWidget` of the host object, the view `ContentEditorDialog`, the state `QuickActionState`, and the
 * properties of `ImageManagerRenameView`.
 */

interface OwnDialogType {
  /**
   * The type of the window, such as "membersdialog". Pages that don't read this field can't open the window.
   */
  readonly type: string;
}

/** Without these settings, the window has the page's default size and behaviour. */
export interface OwnWindowSettings {
  readonly width?: number;
  readonly height?: number;
  readonly className?: string;
  readonly isResizable?: boolean;
  readonly closesOnMask?: boolean;
}

interface OwnPanelParts {
  /** Reads flags such as `isEditing` and `isBuilder`. Without this method, all of them are false. */
  getViewModel?(): { get(flag: string): unknown };
}

interface OwnComponentParts {
  /**
   * Without this method, no new widgets are opened beside this one, and no links to other dashboards are
   * offered.
   */
  getController?(): WidgetController | undefined;
}

/** The content of a cell of `DynamicLayout`, if the host page draws it and it is not a DOM element. */
export interface PageComponent {
  /** Returns the element in which the page draws the widget. Without this method, the cell stays empty. */
  getEl?(): Element;
  readonly title?: unknown;
  readonly canBePlacedInTabGroup?: unknown;
}

interface OwnViewerParts {
  /** Creates a chart of this type, such as "compchart". Without this method, trellis charts stay empty. */
  createChartView?(type: string, settings: ChartViewSettings): ChartView;
}

export interface ChartViewSettings {
  /** The chart is appended to this element. */
  readonly element: Element;
  /** In pixels. */
  readonly height: number;
  readonly className?: string;
  readonly widgetRecord: WidgetRecord;
  /** Options in the chart engine's format, as the server sends them. */
  readonly chartData: object;
  /** The page's frame around the widget, which the page has passed to the view. */
  readonly widgetContainer?: unknown;
  /** Only for a chart in a trellis: the element around all of its charts. */
  readonly trellisGridContainerRef?: { readonly current: Element | null };
  /** Only for a chart in a trellis: whether all charts show the same members at the same positions. */
  readonly enableMatchingCategories?: boolean;
}
