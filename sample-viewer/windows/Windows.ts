import type { FunctionComponent } from "react";
import type { OwnWindowSettings, PageView } from "../../src/embedded/host/hostPage.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import {
  type DialogConfiguration,
  type DrawView,
  ViewerWindow,
  type WindowContent,
} from "./ViewerWindow.ts";

/** Of those dialogs that need other windows than most. */
const OWN_SETTINGS: Readonly<Record<string, OwnWindowSettings>> = {
  dynamicfilterbuilderdialog: { width: 640 },
  // What stands in these would be lost by a click beside them.
  savecollection: {},
  importdashboard: {},
};

/** The windows over the dashboard, the one on top last. Only that one can be used. */
export class Windows {
  open: readonly ViewerWindow[] = [];
  #count = 0;
  #closed: ViewerWindow | undefined;

  constructor() {
    observeFields(this);
  }

  get top(): ViewerWindow | undefined {
    return this.open.at(-1);
  }

  /** For views that open a window around another one. It is out of sight until `showBy`. */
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

  /** The same for the page itself, which may put a state around the view. */
  createWindow(drawView: DrawView, settings: OwnWindowSettings = {}): ViewerWindow {
    return this.#make({ drawView }, settings);
  }

  /** Opens one of the page's own dialogs, by its type. */
  openDialog(
    configuration: DialogConfiguration,
    beside?: Element | null,
    alignment?: string | null,
  ): ViewerWindow {
    const opened = this.#make(
      { dialog: configuration },
      OWN_SETTINGS[configuration.type] ?? { closesOnMask: true },
    );
    opened.showBy(beside, alignment);
    return opened;
  }

  show(shown: ViewerWindow): void {
    this.open = [...this.open.filter((window) => window !== shown), shown];
  }

  /** What has the focus. A window that takes the place of another one was opened by what had opened that. */
  findOpener(): Element | null {
    const { activeElement } = document;
    const isReplaced = this.#closed?.element?.contains(activeElement) === true;
    return (isReplaced && this.#closed?.opener) || activeElement;
  }

  /** Those that it has opened close with it. */
  close(closed: ViewerWindow): void {
    this.#closed = closed;
    const position = this.open.indexOf(closed);
    if (position >= 0) this.open = this.open.slice(0, position);
  }

  closeAll(): void {
    this.open = [];
  }

  /** A click beside the windows. */
  tapMask(): void {
    if (this.top?.settings.closesOnMask) this.top.leave();
  }

  #make(content: WindowContent, settings: OwnWindowSettings): ViewerWindow {
    this.#count += 1;
    return new ViewerWindow(this, this.#count, content, settings);
  }
}
