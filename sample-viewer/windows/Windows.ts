import type { FunctionComponent } from "react";
import type { OwnWindowSettings, PageView } from "../../src/embedded/host/hostPage.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import {
  type DialogConfiguration,
  type DrawView,
  ViewerWindow,
  type WindowContent,
} from "./ViewerWindow.ts";

/** Settings for dialogs that need a different window from the others. */
const SPECIAL_SETTINGS: Readonly<Record<string, OwnWindowSettings>> = {
  dynamicfilterbuilderdialog: { width: 640 },
  // These windows don't close when the user clicks beside them, because the user's input would be lost.
  savecollection: {},
  importdashboard: {},
};

/** The windows over the dashboard. The last one is on top, and only that one can be used. */
export class Windows {
  openWindows: readonly ViewerWindow[] = [];
  #count = 0;
  #lastClosed: ViewerWindow | undefined;

  constructor() {
    observeFields(this);
  }

  get top(): ViewerWindow | undefined {
    return this.openWindows.at(-1);
  }

  /** Creates a window for one of the embedded views. It stays hidden until `showBy` is called. */
  createEmbeddedDialog(
    view: PageView,
    properties: object,
    settings?: OwnWindowSettings,
  ): ViewerWindow {
    const View = view as FunctionComponent<object & { hostContainer: ViewerWindow }>;
    return this.createWindow(
      (hostContainer) => EmbeddedViews.createView(View, { ...properties, hostContainer }),
      settings,
    );
  }

  /**
   * Like `createEmbeddedDialog`, but for the page itself, which can wrap the view in a component with state.
   */
  createWindow(drawView: DrawView, settings: OwnWindowSettings = {}): ViewerWindow {
    return this.#createAnyWindow({ drawView }, settings);
  }

  /** Opens one of the page's own dialogs, by its type. */
  openDialog(
    configuration: DialogConfiguration,
    beside?: Element | null,
    alignment?: string | null,
  ): ViewerWindow {
    const opened = this.#createAnyWindow(
      { dialog: configuration },
      SPECIAL_SETTINGS[configuration.type] ?? { closesOnMask: true },
    );
    opened.showBy(beside, alignment);
    return opened;
  }

  show(shown: ViewerWindow): void {
    this.openWindows = [...this.openWindows.filter((window) => window !== shown), shown];
  }

  /**
   * Returns the element that has the focus. If the focus is in a window that is just being replaced, returns
   * the element that had opened that window.
   */
  getElementToRefocus(): Element | null {
    const { activeElement } = document;
    const isReplaced = this.#lastClosed?.element?.contains(activeElement) === true;
    return (isReplaced && this.#lastClosed?.opener) || activeElement;
  }

  /** Also closes the windows that were opened from this one. */
  close(closed: ViewerWindow): void {
    this.#lastClosed = closed;
    const position = this.openWindows.indexOf(closed);
    if (position >= 0) this.openWindows = this.openWindows.slice(0, position);
  }

  closeAll(): void {
    this.openWindows = [];
  }

  /** Called when the user clicks beside the windows. */
  handleMaskClick(): void {
    if (this.top?.settings.closesOnMask) this.top.requestClose();
  }

  #createAnyWindow(content: WindowContent, settings: OwnWindowSettings): ViewerWindow {
    this.#count += 1;
    return new ViewerWindow(this, this.#count, content, settings);
  }
}
