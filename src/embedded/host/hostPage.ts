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
  getAPIUrl(...path: string[]): string;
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

/** A record of a widget that tells whoever listens which fields an answer has changed. */
export interface WidgetRecord extends HostRecord {
  set(field: string, value: unknown): void;
  /** Takes over the fields of an answer, and tells which of them have changed. */
  apply(answer: object): readonly string[];
  /** Calls back after each `apply`; ends with what it returns. */
  onApply(listener: (changed: readonly string[]) => void): () => void;
}

/** A window, or the page itself, in which the host opens windows of its own. */
interface DialogHolder {
  /** Opens one of the host's own windows by its type, such as "membersdialog". */
  addDialog(
    configuration: { readonly type: string; readonly [name: string]: unknown },
    beside?: Element | null,
    alignment?: string | null,
    place?: string,
  ): HostWindow;
}

interface MainPanel extends DialogHolder {
  getViewModel(): { get(flag: string): unknown };
}

/** The window around a view: what views know as `hostContainer`. */
interface HostWindow extends DialogHolder {
  /** Closes it. */
  onCalloutCancel(): void;
  getEl(): Element;
}

interface CreatedDialog extends HostWindow {
  showBy(element: Element, alignment?: string): void;
  close(): void;
}

interface WindowSettings {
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
interface WidgetComponent extends DialogHolder {
  getEl(): Element;
  setLoading(isLoading: boolean): void;
  getController(): { fireEvent(name: string, ...args: unknown[]): void };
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

interface WebViewer {
  readonly custom: {
    readonly OrvaneUtil: {
      /** A click beside these windows closes none of them while the last one is open. */
      registerMaskCloseBlocker(dialog: HostWindow, blocked: HostWindow): void;
    };
  };
}

/** The events that pass between the page and the views in it. */
interface HostEvents {
  error: { readonly msg: string };
  processDashboardContext: object;
  updateDashboardContext: object;
  updateKManMemberInfo: object;
  importdashboardfinished: object;
  mergecollectionsreadytosave: object;
  dashboardimportchanged: object;
  viewportresized: object;
}

interface EventBus {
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
