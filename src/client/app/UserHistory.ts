import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Server } from "../connection/Server.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { BrowserPage } from "../device/Device.ts";
import type { HistoryState } from "../device/HistoryState.ts";
import { LINK_PREFIX } from "./links/parseLink.ts";

/**
 * The browser's history, limited to the current user. Its entries outlive a logout and a reload. Therefore,
 * each one names its owner, and entries of other users lead to the start page.
 */
export class UserHistory implements BrowserPage {
  readonly moved = new EventEmitter<{ moved: [] }>();
  readonly #page: BrowserPage;
  readonly #server: Server;
  readonly #visit: Visit | undefined;
  readonly #findBackAction: () => (() => void) | undefined;
  /** The history entry of the current page. */
  #currentEntry: { readonly state: HistoryState | null; readonly hash: string };

  /**
   * `findInner` returns a function that goes back within the current page, for example by closing a panel.
   * Undefined if only the page can be left.
   */
  constructor(
    { device: { page }, server, session }: Entrance,
    findInner: () => (() => void) | undefined,
    signal: AbortSignal,
  ) {
    this.#page = page;
    this.#findBackAction = findInner;
    this.#server = server;
    this.#visit = session.visit;
    this.#currentEntry = { state: page.state, hash: page.hash };
    this.#replaceForeignEntry();
    page.moved.on("moved", this.#onMoved, signal);
  }

  get address(): string {
    return this.#page.address;
  }

  get hash(): string {
    return this.#page.hash;
  }

  get state(): HistoryState | null {
    return this.#page.state;
  }

  push(state: HistoryState | null, hash: string): void {
    this.#page.push(this.#addOwner(state), hash);
    this.#currentEntry = { state: this.state, hash: this.hash };
  }

  replace(state: HistoryState | null, hash: string): void {
    this.#page.replace(this.#addOwner(state), hash);
    this.#currentEntry = { state: this.state, hash: this.hash };
  }

  back(): void {
    this.#page.back();
  }

  reload(): void {
    this.#page.reload();
  }

  #addOwner(state: HistoryState | null): HistoryState | null {
    return state && this.#visit ? { ...state, owner: this.#visit.name } : state;
  }

  readonly #onMoved = (): void => {
    // A link is not a page. Until it is followed, the address belongs to the current page.
    if (this.hash.startsWith(LINK_PREFIX)) {
      this.#page.replace(this.#currentEntry.state, this.#currentEntry.hash);
      return;
    }
    const goBackInside = this.#findBackAction();
    if (goBackInside && this.state?.page === (this.#currentEntry.state?.page ?? 0) - 1) {
      // The page stays open. Its entry is restored first, because closing something may change the state in
      // it.
      this.#page.push(this.#currentEntry.state, this.#currentEntry.hash);
      goBackInside();
      return;
    }
    this.#currentEntry = { state: this.state, hash: this.hash };
    this.#replaceForeignEntry();
    this.moved.fireEvent("moved");
  };

  /**
   * Replaces an entry that belongs to another user. An entry without an owner stays, because it is a link
   * that has waited for the sign-in. An offline page also stays, because anyone who has the device may open
   * it. But the state in which the other user left that page is removed.
   */
  #replaceForeignEntry(): void {
    const { hash, state } = this.#page;
    const { owner, page = 0 } = state ?? {};
    if (owner === undefined || this.#visit?.isNamed(owner)) return;
    if (hash.startsWith("#offline")) this.replace({ page }, hash);
    // Keep the entry if its owner may only be working offline, because there was no connection at the start.
    // They return to it when they sign in.
    else if (this.#visit || this.#server.savedSettings.isLeft) this.replace({ page: 0 }, "");
  }
}
