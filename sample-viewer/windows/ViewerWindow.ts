import type { ReactElement } from "react";
import type { CreatedDialog, OwnWindowSettings } from "../../src/embedded/host/hostPage.ts";
import { observeFields } from "../../src/shared/core/observeFields.ts";
import type { Windows } from "./Windows.ts";

/** Describes a dialog that a view asks the page to open. The type says which dialog. */
export interface DialogConfiguration {
  readonly type: string;
  readonly [name: string]: unknown;
}

/** Creates a view for the given window. */
export type DrawView = (hostContainer: ViewerWindow) => ReactElement;

/** The content of a window: one of the embedded views, or one of the page's own dialogs. */
export type WindowContent =
  { readonly drawView: DrawView } | { readonly dialog: DialogConfiguration };

export type WindowPosition = { readonly beside: Element | undefined; readonly alignment: string };

/** A window over the dashboard. Views get it as their `hostContainer`. */
export class ViewerWindow implements CreatedDialog {
  readonly id: number;
  readonly content: WindowContent;
  readonly settings: OwnWindowSettings;
  readonly #windows: Windows;
  /** The element that gets the focus back when the window closes. */
  opener: Element | null = null;
  position: WindowPosition = { beside: undefined, alignment: "c-c?" };
  element: HTMLElement | undefined;
  /** Whether closing the window would lose the user's changes. Embedded views ask the user themselves. */
  hasUnsavedChanges = (): boolean => false;

  constructor(windows: Windows, id: number, content: WindowContent, settings: OwnWindowSettings) {
    this.#windows = windows;
    this.id = id;
    this.content = content;
    this.settings = settings;
    observeFields(this, { opener: false, element: false, hasUnsavedChanges: false });
  }

  showBy(beside?: Element | null, alignment?: string | null): void {
    this.opener = this.#windows.getElementToRefocus();
    this.position = { beside: beside ?? undefined, alignment: alignment ?? "c-c?" };
    this.#windows.show(this);
  }

  /** Called when the user wants to close the window, with a button, a key or a click beside it. */
  requestClose(): void {
    const message = RESOURCES?.DISCARD_CHANGES;
    if (this.hasUnsavedChanges()) this.addDialog({ type: "confirm", message, answer: this.close });
    else this.close();
  }

  /** Closes the window and puts the focus back where it was. */
  close(): void {
    this.#windows.close(this);
    const { opener } = this;
    // The elements below the window can only take the focus after they have been drawn again.
    setTimeout(() => {
      const next = opener?.isConnected ? opener : this.#windows.top?.element;
      if (next instanceof HTMLElement) next.focus({ preventScroll: true });
    });
  }

  /** The name under which views call `close`. */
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
