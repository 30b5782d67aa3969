import { observeFields } from "../../core/observeFields.ts";

/** One page of a panel. An editor can be a page itself, and holds what was changed on it. */
export interface PanelPage {
  readonly name: string;
  /** Something waits here to be applied. */
  readonly isChanged?: boolean;
  /**
   * What becomes of changes when the user dismisses the panel from this page: they are applied
   * unless the page says otherwise. Dialogs in the middle say "drop". With "wait", for pages that
   * only pick, a tap beside the panel goes back to changes on an earlier page and gives up none of
   * its own; the back gesture does. A function asks the user whether to drop them, mostly
   * `messages.askToDiscard`.
   */
  readonly onDismiss?: "apply" | "drop" | "wait" | (() => Promise<boolean>);
  /**
   * What the back icon does with changes: they wait on the page before ("keep"), unless the page has
   * them applied with all others, or given up.
   */
  readonly onBack?: "keep" | "apply" | "drop";
  /**
   * What Apply or Cancel does first, where the user is further inside the page than where it began,
   * such as in a search. False if there is nothing to leave: then the page itself is meant.
   */
  stepBack?(cause: "apply" | "cancel"): boolean;
  /** What the back gesture does first, where the page shows a way back of its own. */
  readonly wayBack?: (() => void) | undefined;
  /** Called with changes only. False keeps the panel open, with all that was chosen. */
  apply?(): boolean | Promise<boolean>;
  /** Called with changes only: they are given up. Nothing may be sent here. */
  drop?(): void;
}

/** A page while it is in the panel. The same one can come twice, and then begins anew. */
type Entry = { readonly id: string; readonly page: PanelPage };

/**
 * A card or side panel, from its opening to its end: the pages that lead to the one in view, and
 * what happens to changes. Leaving keeps them, only Cancel drops them; but what was just refused
 * holds nobody back.
 */
export class Panel {
  #count = 0;
  #isApplying = false;
  /** It closes after the changes that are being applied, also if one of them is refused. */
  #isFinishing = false;
  /** An answer refused the changes, and the user has left them as they are. */
  #isRefused = false;
  #settling: Promise<void> | undefined = undefined;
  /** What is open within a page and leads back first, such as the field of a search. */
  readonly #backWithin = new Map<PanelPage, () => void>();
  isOpen = true;
  entries: readonly Entry[] = [];
  /** The page that one has just come back from. It is seen until it has slid away. */
  left: Entry | undefined;

  constructor(first: PanelPage) {
    observeFields(this);
    this.entries = [this.#entryOf(first)];
  }

  get shown(): Entry {
    const entry = this.entries.at(-1);
    if (!entry) throw new Error("A panel always has a page.");
    return entry;
  }

  get page(): PanelPage {
    return this.shown.page;
  }

  /** Changes wait, on this page or on one before it. */
  get isChanged(): boolean {
    return this.entries.some(({ page }) => page.isChanged);
  }

  show(page: PanelPage): void {
    this.left = undefined;
    this.entries = [...this.entries, this.#entryOf(page)];
  }

  /** To the page before; from the first one out. Each editor settles itself what that means for it. */
  back(): void {
    if (this.entries.length === 1) {
      this.close();
      return;
    }
    this.left = this.shown;
    this.entries = this.entries.slice(0, -1);
  }

  /** The back icon. */
  leavePage(): void {
    const { isChanged, onBack = "keep" } = this.page;
    if (onBack === "drop") this.cancel();
    else if (onBack === "apply" && isChanged) void this.apply();
    else this.back();
  }

  /** To the first page at once. */
  backToStart(): void {
    if (this.entries.length === 1) return;
    this.left = this.shown;
    this.entries = this.entries.slice(0, 1);
  }

  /** Gives up what was changed on this page and leaves it. */
  cancel(): void {
    if (this.#isApplying || this.page.stepBack?.("cancel")) return;
    if (this.page.isChanged) this.page.drop?.();
    this.back();
  }

  /** Applies all that waits, on earlier pages too, and closes unless something was refused. */
  async apply(): Promise<void> {
    if (this.#isApplying || this.page.stepBack?.("apply")) return;
    this.#isApplying = true;
    try {
      const isDone = await this.#applyPages();
      this.#isRefused = !isDone;
      if (isDone) this.close();
      else if (this.#isFinishing) this.leave();
    } finally {
      this.#isApplying = false;
      this.#isFinishing = false;
    }
  }

  /**
   * The back gesture and Escape lead to the page before, like the back icon, unless that has the page
   * applied. They always lead out, if need be after a question.
   */
  async goBack(): Promise<void> {
    if (this.#settling !== undefined) await this.#settling;
    if (this.#isApplying) return;
    const { isChanged, onBack = "keep", onDismiss } = this.page;
    const wayBack = this.#backWithin.get(this.page) ?? this.page.wayBack;
    if (wayBack) return wayBack();
    if (isChanged && onDismiss === "wait") return this.cancel();
    if (isChanged && typeof onDismiss === "function") return this.#ask(onDismiss, this.cancel);
    const canWait = !isChanged || onBack === "keep";
    return canWait && this.entries.length > 1 ? this.back() : this.dismiss();
  }

  /** The back gesture does this before it leaves the page, until the returned function is called. */
  goBackBy(page: PanelPage, goBack: () => void): () => void {
    this.#backWithin.set(page, goBack);
    return () => void this.#backWithin.delete(page);
  }

  /** The user tapped beside the panel, or there is no page left to go back to. */
  async dismiss(): Promise<void> {
    if (this.#settling !== undefined) await this.#settling;
    if (this.#isApplying || !this.isOpen) return;
    const { onDismiss = "apply" } = this.page;
    if (!this.isChanged || onDismiss === "drop") return this.leave();
    if (onDismiss === "apply") return this.#isRefused ? this.leave() : this.apply();
    if (typeof onDismiss === "function") return this.#ask(onDismiss, this.leave);
    if (!this.page.isChanged) this.back();
  }

  /** The user has gone on in the panel: what was refused may be another change now. */
  goOn(): void {
    this.#isRefused = false;
  }

  /**
   * The server is asked what a change leads to. Until it has answered, the panel does not know what
   * there is to apply, and a user who dismisses it has to wait.
   */
  async settle(change: Promise<void>): Promise<void> {
    this.#settling = change;
    await change;
    if (this.#settling === change) this.#settling = undefined;
  }

  /** Closes without sending anything: what the panel was about is gone. */
  leave(): void {
    for (const { page } of this.entries) if (page.isChanged) page.drop?.();
    this.close();
  }

  /** Leaves like `leave`, but only after all that is being applied, of whatever page. */
  finish(): void {
    if (this.#isApplying) this.#isFinishing = true;
    else this.leave();
  }

  close(): void {
    this.isOpen = false;
  }

  async #ask(whether: () => Promise<boolean>, leave: () => void): Promise<void> {
    if (await whether()) leave();
  }

  async #applyPages(): Promise<boolean> {
    for (const { page } of this.entries) {
      if (!this.isOpen) return false;
      if (page.isChanged && (await page.apply?.()) === false) return false;
    }
    return true;
  }

  #entryOf(page: PanelPage): Entry {
    this.#count += 1;
    return { id: `${page.name}-${this.#count}`, page };
  }
}
