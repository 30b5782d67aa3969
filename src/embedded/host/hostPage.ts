import type { FunctionComponent } from "react";
import type { HostApi, HostRecord, WidgetId } from "./HostApi.ts";

/*
 * What the server's web viewer offers to the views in it, under the names of its own scripts. Any of
 * it may be missing, which costs what it is for, and no view. Views read it only through this folder,
 * and its texts through `text`.
 */

/** What the page says about itself. */
interface PageConfig {
  /** `instanceId`, feature flags such as `serverFeatures.dataStreaming`, and the user's settings. */
  getInitData(): Partial<HostRecord>;
  /** The full address of a path at the server, from its encoded parts. */
  getAPIUrl(...path: (string | readonly string[])[]): string;
  /** The handle of the open dashboard. */
  getSID(): string | undefined;
  /** The address of this page, as seen from the server's. */
  getRelativePageUrl(): string;
}

interface References {
  getDashboardRecord(): HostRecord | undefined;
  getMainPanel(): MainPanel | undefined;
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
 * A record of a widget. Its `swapGrid` is a record too: another one after each answer that has
 * changed the grid. A field that stays as it was keeps its object.
 */
export interface WidgetRecord extends HostRecord {
  set(field: string, value: unknown): void;
  getProperties?(): unknown;
  /** Takes over the fields of an answer, and may tell which of them have changed. Views listen to it. */
  apply(answer: object): ChangedFields | undefined;
}

/** A window, or the page itself, in which the host opens windows of its own. */
export interface DialogHolder {
  /** Those windows stand beside it. */
  getEl?(): Element;
  /** Opens one of the host's own windows by its type, such as "membersdialog". */
  addDialog?(
    configuration: OwnDialogType & { readonly [name: string]: unknown },
    beside?: Element | null,
    alignment?: string | null,
    place?: string,
  ): HostWindow;
}

export interface MainPanel extends DialogHolder, OwnPanelParts {}

/** The window around a view: what views know as `hostContainer`. */
export interface HostWindow extends DialogHolder {
  /** Closes it. */
  onCalloutCancel(): void;
}

export interface CreatedDialog extends HostWindow {
  /** Corners and edges of both, such as "tl-tr?": its top left beside the other's top right. */
  showBy(element?: Element | null, alignment?: string | null): void;
  close(): void;
}

interface EmbeddedDialogCreator {
  /** A window around one of our views, which gets `hostContainer` as well. */
  createEmbeddedDialog(
    view: PageView,
    properties: object,
    settings?: OwnWindowSettings,
  ): CreatedDialog | undefined;
}

/** One of `EmbeddedViews.dialogs`, as the page gives it to `createView`. */
export type PageView = FunctionComponent<never>;

/** The frame that the page draws around a widget. */
export interface WidgetComponent extends DialogHolder, OwnComponentParts {
  setLoading?(isLoading: boolean): void;
  fireEvent?(name: string, ...args: unknown[]): void;
}

interface WidgetController {
  fireEvent?(name: string, ...args: unknown[]): void;
  /** Offers the dashboards that tell more about a member; false where there are none. */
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

interface WebViewer extends OwnViewerParts {
  readonly config?: { readonly Runtime?: Partial<Pick<PageConfig, "getSID">> };
  readonly custom?: {
    readonly OrvaneUtil?: {
      /** A click beside these windows closes none of them while the last one is open. */
      registerMaskCloseBlocker?(dialog: HostWindow, blocked: DialogHolder): void;
    };
  };
}

/** What the page tells the views in it. They also hear what was told before they had come. */
export interface PageEvents {
  /** The id of another dashboard to import from. */
  dashboardimportchanged: [id: string];
  /** How high a dialog can be now, in pixels. */
  viewportresized: [height: number];
}

/** All events that pass between the page and the views, with what they tell. */
export interface HostEvents extends PageEvents {
  error: [{ readonly msg: string }];
  processDashboardContext: [answer: object];
  updateDashboardContext: [{ readonly updateParams: Readonly<Record<string, unknown>> }];
  updateKManMemberInfo: [member: object];
  importdashboardfinished: [];
  mergecollectionsreadytosave: [merged: object];
  /** Asks the user, and answers "ok" if he or she agrees. */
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
  /** The same object that `AppState` gets as its host. */
  var EmbeddedViewApi: HostApi | undefined;
  var WebViewer: WebViewer | undefined;
  var orvane: OrvaneScripts | undefined;
  /** Of pages without the one above. */
  var GlobalEvents: Partial<EventBus> | undefined;
}

/*
 * From here on, the names are ours: the web viewer's own scripts have none for these things. A page
 * that knows nothing of them does without what each comment says.
 *
 * Beside them, only these are ours: `removeWidget` of the host object, the view `ContentEditorDialog`,
 * the state `QuickActionState`, and what `ImageManagerRenameView` is given.
 */

interface OwnDialogType {
  /** Which window is meant. Without it, a page can't open any. */
  readonly type: string;
}

/** Without them, windows have the size and the manners that the page gives to all. */
export interface OwnWindowSettings {
  readonly width?: number;
  readonly height?: number;
  readonly className?: string;
  readonly isResizable?: boolean;
  readonly closesOnMask?: boolean;
}

interface OwnPanelParts {
  /** Reads `isEditing`, `isBuilder` and the like. Without it, all of them are false. */
  getViewModel?(): { get(flag: string): unknown };
}

interface OwnComponentParts {
  /** Without it, nothing is put beside the widget, and no links are offered. */
  getController?(): WidgetController | undefined;
}

/** What stands in a cell of `DynamicLayout`, unless it is an element of the page itself. */
export interface PageComponent {
  /** Where the page draws it. Without it, the cell stays empty. */
  getEl?(): Element;
  readonly title?: unknown;
  readonly canBePlacedInTabGroup?: unknown;
}

interface OwnViewerParts {
  /** By the name of a kind of chart, such as "compchart". Without it, trellis charts stay empty. */
  createChartView?(type: string, settings: ChartViewSettings): ChartView;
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
