import type { ReactElement } from "react";
import type { CreatedDialog, OwnWindowSettings } from "../../src/embedded/host/hostPage.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import type { Windows } from "./Windows.ts";

/** What views say of a dialog of the page, which is found by its type. */
export interface DialogConfiguration {
  readonly type: string;
  readonly [name: string]: unknown;
}

/** Makes a view for the window that it is to stand in. */
export type DrawView = (hostContainer: ViewerWindow) => ReactElement;

/** What stands in a window: one of the views, or one of the page's own dialogs. */
export type WindowContent =
  { readonly drawView: DrawView } | { readonly dialog: DialogConfiguration };

export type Place = { readonly beside: Element | undefined; readonly alignment: string };

/** A window over the dashboard. Views know it as their `hostContainer`. */
export class ViewerWindow implements CreatedDialog {
  /** Tells it from all others of this page. */
  readonly id: number;
  readonly content: WindowContent;
  readonly settings: OwnWindowSettings;
  readonly #windows: Windows;
  /** Gets the focus back. */
  opener: Element | null = null;
  place: Place = { beside: undefined, alignment: "c-c?" };
  element: HTMLElement | undefined;
  /** Says whether closing it would lose something. Views in it ask by themselves. */
  hasWork = (): boolean => false;

  constructor(windows: Windows, id: number, content: WindowContent, settings: OwnWindowSettings) {
    this.#windows = windows;
    this.id = id;
    this.content = content;
    this.settings = settings;
    observeFields(this, { opener: false, element: false, hasWork: false });
  }

  showBy(beside?: Element | null, alignment?: string | null): void {
    this.opener = this.#windows.findOpener();
    this.place = { beside: beside ?? undefined, alignment: alignment ?? "c-c?" };
    this.#windows.show(this);
  }

  /** The user wants to, by whatever way. */
  leave(): void {
    const message = RESOURCES?.DISCARD_CHANGES;
    if (this.hasWork()) this.addDialog({ type: "confirm", message, answer: this.close });
    else this.close();
  }

  /** The focus goes back to where it was. */
  close(): void {
    this.#windows.close(this);
    const { opener } = this;
    // What was covered can take it only after it is drawn again.
    setTimeout(() => {
      const next = opener?.isConnected ? opener : this.#windows.top?.element;
      if (next instanceof HTMLElement) next.focus({ preventScroll: true });
    });
  }

  /** What views call it. */
  onCalloutCancel(): void {
    this.close();
  }

  getEl(): Element {
    if (!this.element) throw new Error("This window is not open.");
    return this.element;
  }

  addDialog(
    configuration: DialogConfiguration,
    beside: Element | null = this.getEl(),
    alignment?: string | null,
  ): ViewerWindow {
    return this.#windows.openDialog(configuration, beside, alignment);
  }
}
