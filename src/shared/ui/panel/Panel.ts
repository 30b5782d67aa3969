import { observeFields } from "../../core/observeFields.ts";

/** A page of a panel. An editor can be a page itself, and contains its own changes. */
export interface PanelPage {
  readonly name: string;
  /** Whether the page has changes that are not applied yet. */
  readonly isChanged?: boolean;
  /**
   * What happens to changes when the user dismisses the panel from this page:
   *
   * - "apply" applies them. This is the default.
   * - "drop" discards them, as in dialogs in the middle of the screen.
   * - "wait" is for pages on which the user only picks something. A tap beside the panel goes back to changes
   *   on an earlier page. If this page itself has changes, the tap has no effect, and only the back gesture
   *   discards them.
   * - A function asks the user whether to discard them. Usually, this is `messages.confirmDiscard`.
   */
  readonly changesOnDismiss?: "apply" | "drop" | "wait" | (() => Promise<boolean>);
  /**
   * What the back icon does with changes. "keep" is the default: the user can still apply or discard them on
   * the previous page. "apply" applies all changes of the panel. "drop" discards those of this page.
   */
  readonly changesOnBack?: "keep" | "apply" | "drop";
  /**
   * Called first when the user taps Apply or Cancel. Closes something that is open within the page, such as a
   * search. Returns false if nothing is open. The tap then applies to the page itself.
   */
  closeInnerPart?(cause: "apply" | "cancel"): boolean;
  /** If defined, the back gesture calls this instead of leaving the page. */
  readonly backAction?: (() => void) | undefined;
  /** Only called if there are changes. If it returns false, the panel stays open with all changes. */
  apply?(): boolean | Promise<boolean>;
  /** Discards the changes. Only called if there are any. Must not send anything. */
  discardChanges?(): void;
}

/**
 * A page in the panel. If the same page is opened again, it gets another id, so that its view starts from the
 * beginning.
 */
type PageEntry = { readonly id: string; readonly page: PanelPage };

/**
 * An open card or side panel: its visible page, all pages that led there, and their changes. Apply applies
 * all changes. Cancel discards those of the visible page. If the user leaves in another way, the page decides
 * what happens to them. But if the server has just refused the changes, the user can leave without them.
 */
export class Panel {
  #count = 0;
  #isApplying = false;
  /** Whether the panel must close after applying its changes, even if one of them is refused. */
  #isClosing = false;
  /** Whether the server has refused the changes, and the user has done nothing in the panel since. */
  #isRefused = false;
  #calculation: Promise<void> | undefined = undefined;
  /** For each page, what the back gesture does first, for example to close a search field. */
  readonly #backHandlers = new Map<PanelPage, () => void>();
  isOpen = true;
  entries: readonly PageEntry[] = [];
  /** The page from which the user has just gone back. It is visible until it has slid away. */
  leavingEntry: PageEntry | undefined;

  constructor(first: PanelPage) {
    observeFields(this);
    this.entries = [this.#createPageEntry(first)];
  }

  get currentEntry(): PageEntry {
    const entry = this.entries.at(-1);
    if (!entry) throw new Error("A panel always has a page.");
    return entry;
  }

  get currentPage(): PanelPage {
    return this.currentEntry.page;
  }

  /** Whether this page or an earlier one has changes that are not applied yet. */
  get isChanged(): boolean {
    return this.entries.some(({ page }) => page.isChanged);
  }

  openPage(page: PanelPage): void {
    this.leavingEntry = undefined;
    this.entries = [...this.entries, this.#createPageEntry(page)];
  }

  /**
   * Goes to the previous page, or closes the panel if this is the first one. Changes are neither applied nor
   * discarded.
   */
  showPreviousPage(): void {
    if (this.entries.length === 1) {
      this.close();
      return;
    }
    this.leavingEntry = this.currentEntry;
    this.entries = this.entries.slice(0, -1);
  }

  /** Called when the user taps the back icon. */
  handleBackIcon(): void {
    const { isChanged, changesOnBack = "keep" } = this.currentPage;
    if (changesOnBack === "drop") this.cancelPage();
    else if (changesOnBack === "apply" && isChanged) void this.applyAndClose();
    else this.showPreviousPage();
  }

  showFirstPage(): void {
    if (this.entries.length === 1) return;
    this.leavingEntry = this.currentEntry;
    this.entries = this.entries.slice(0, 1);
  }

  /** Discards the changes on this page, and leaves it. */
  cancelPage(): void {
    if (this.#isApplying || this.currentPage.closeInnerPart?.("cancel")) return;
    if (this.currentPage.isChanged) this.currentPage.discardChanges?.();
    this.showPreviousPage();
  }

  /**
   * Applies all changes, including those on earlier pages. Then closes the panel, unless a change was
   * refused.
   */
  async applyAndClose(): Promise<void> {
    if (this.#isApplying || this.currentPage.closeInnerPart?.("apply")) return;
    this.#isApplying = true;
    try {
      const isDone = await this.#applyPages();
      this.#isRefused = !isDone;
      if (isDone) this.close();
      else if (this.#isClosing) this.discardAndClose();
    } finally {
      this.#isApplying = false;
      this.#isClosing = false;
    }
  }

  /**
   * Called when the user presses Escape or uses the back gesture. Goes to the previous page, like the back
   * icon. If that icon applies changes, this dismisses the panel instead. The user can always leave, but may
   * first be asked about changes.
   */
  async handleBackGesture(): Promise<void> {
    if (this.#calculation !== undefined) await this.#calculation;
    if (this.#isApplying) return;
    const { isChanged, changesOnBack = "keep", changesOnDismiss } = this.currentPage;
    const backAction = this.#backHandlers.get(this.currentPage) ?? this.currentPage.backAction;
    if (backAction) return backAction();
    if (isChanged && changesOnDismiss === "wait") return this.cancelPage();
    if (isChanged && typeof changesOnDismiss === "function")
      return this.#leaveIfConfirmed(changesOnDismiss, this.cancelPage);
    const canGoBack = !isChanged || changesOnBack === "keep";
    return canGoBack && this.entries.length > 1 ? this.showPreviousPage() : this.dismiss();
  }

  /** Until the returned function is called, the back gesture calls `goBack` before it leaves the page. */
  addBackHandler(page: PanelPage, goBack: () => void): () => void {
    this.#backHandlers.set(page, goBack);
    return () => void this.#backHandlers.delete(page);
  }

  /** Called when the user taps beside the panel, or goes back from its first page. */
  async dismiss(): Promise<void> {
    if (this.#calculation !== undefined) await this.#calculation;
    if (this.#isApplying || !this.isOpen) return;
    const { changesOnDismiss = "apply" } = this.currentPage;
    if (!this.isChanged || changesOnDismiss === "drop") return this.discardAndClose();
    if (changesOnDismiss === "apply")
      return this.#isRefused ? this.discardAndClose() : this.applyAndClose();
    if (typeof changesOnDismiss === "function")
      return this.#leaveIfConfirmed(changesOnDismiss, this.discardAndClose);
    if (!this.currentPage.isChanged) this.showPreviousPage();
  }

  /**
   * Call when the user does something in the panel, because this may correct changes that the server has
   * refused. The panel then tries to apply them again.
   */
  forgetServerRefusal(): void {
    this.#isRefused = false;
  }

  /**
   * Call while the server calculates the effects of a change. Until it has answered, the panel doesn't know
   * what to apply, and the user can't dismiss it.
   */
  async delayDismissUntil(change: Promise<void>): Promise<void> {
    this.#calculation = change;
    await change;
    if (this.#calculation === change) this.#calculation = undefined;
  }

  /**
   * Discards all changes and closes the panel, without sending anything. Used when the page below the panel
   * is closed.
   */
  discardAndClose(): void {
    for (const { page } of this.entries) if (page.isChanged) page.discardChanges?.();
    this.close();
  }

  /** Like `discardAndClose`, but waits for changes that are being applied. */
  closeAfterPendingApply(): void {
    if (this.#isApplying) this.#isClosing = true;
    else this.discardAndClose();
  }

  close(): void {
    this.isOpen = false;
  }

  async #leaveIfConfirmed(confirm: () => Promise<boolean>, leave: () => void): Promise<void> {
    if (await confirm()) leave();
  }

  async #applyPages(): Promise<boolean> {
    for (const { page } of this.entries) {
      if (!this.isOpen) return false;
      if (page.isChanged && (await page.apply?.()) === false) return false;
    }
    return true;
  }

  #createPageEntry(page: PanelPage): PageEntry {
    this.#count += 1;
    return { id: `${page.name}-${this.#count}`, page };
  }
}
