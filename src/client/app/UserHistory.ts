import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Server } from "../connection/Server.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { BrowserHistory } from "../device/Device.ts";
import type { HistoryState } from "../device/HistoryState.ts";
import { LINK_PREFIX } from "./links/parseLink.ts";

/**
 * The browser's history, limited to the current user. Its entries remain after a logout. Therefore, they
 * contain the name of their user, and those of other users lead to the start page.
 */
export class UserHistory implements BrowserHistory {
  readonly moved = new EventEmitter<{ moved: [] }>();
  readonly #page: BrowserHistory;
  readonly #server: Server;
  readonly #visit: Visit | undefined;
  readonly #findBackAction: () => (() => void) | undefined;
  #currentEntry: { readonly state: HistoryState | null; readonly hash: string };

  /**
   * `findBackAction` returns what going back does within the current page, such as closing a panel. Undefined
   * if it leaves the page.
   */
  constructor(
    { device: { page }, server, session }: Entrance,
    findBackAction: () => (() => void) | undefined,
    signal: AbortSignal,
  ) {
    this.#page = page;
    this.#findBackAction = findBackAction;
    this.#server = server;
    this.#visit = session.visit;
    this.#currentEntry = { state: page.state, hash: page.hash };
    this.#replaceForeignEntry();
    page.moved.on("moved", this.#onMoved, signal);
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

  #addOwner(state: HistoryState | null): HistoryState | null {
    return state && this.#visit ? { ...state, owner: this.#visit.name } : state;
  }

  readonly #onMoved = (): void => {
    // The address now contains a link, not a page. Restore the address of the current page until the link is
    // opened.
    if (this.hash.startsWith(LINK_PREFIX)) {
      this.#page.replace(this.#currentEntry.state, this.#currentEntry.hash);
      return;
    }
    const goBackInside = this.#findBackAction();
    if (goBackInside && this.state?.page === (this.#currentEntry.state?.page ?? 0) - 1) {
      // The user stays on this page, so restore its history entry. Do this first, because the back action may
      // store a new state in it.
      this.#page.push(this.#currentEntry.state, this.#currentEntry.hash);
      goBackInside();
      return;
    }
    this.#currentEntry = { state: this.state, hash: this.hash };
    this.#replaceForeignEntry();
    this.moved.fireEvent("moved");
  };

  /**
   * Replaces the current history entry if it belongs to another user. Entries without a user stay, because
   * they are links that waited for the sign-in. Offline pages stay, too, because all users of the device may
   * open them. But they lose the state in which the other user left them.
   */
  #replaceForeignEntry(): void {
    const { hash, state } = this.#page;
    const { owner, page = 0 } = state ?? {};
    if (owner === undefined || this.#visit?.hasName(owner)) return;
    if (hash.startsWith("#offline")) this.replace({ page }, hash);
    // Replace the entry if another user has signed in, or if its own user has logged out. Otherwise, its user
    // has only lost the connection, and may come back.
    else if (this.#visit || this.#server.savedSettings.isLeft) this.replace({ page: 0 }, "");
  }
}
