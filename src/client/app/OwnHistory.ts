import { Events } from "../../shared/core/Events.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Server } from "../connection/Server.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { Page } from "../device/Device.ts";
import type { HistoryState } from "../device/HistoryState.ts";
import { LINK } from "./links/parseLink.ts";

/**
 * The browser's history, limited to the current user. Its entries outlive a logout and a reload. Therefore,
 * each one names its owner, and entries of other users lead to the start page.
 */
export class OwnHistory implements Page {
  readonly moved = new Events<{ moved: [] }>();
  readonly #page: Page;
  readonly #server: Server;
  readonly #visit: Visit | undefined;
  readonly #findInner: () => (() => void) | undefined;
  /** The history entry of the current page. */
  #shown: { readonly state: HistoryState | null; readonly hash: string };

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
    this.#findInner = findInner;
    this.#server = server;
    this.#visit = session.visit;
    this.#shown = { state: page.state, hash: page.hash };
    this.#passOver();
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
    this.#page.push(this.#sign(state), hash);
    this.#shown = { state: this.state, hash: this.hash };
  }

  replace(state: HistoryState | null, hash: string): void {
    this.#page.replace(this.#sign(state), hash);
    this.#shown = { state: this.state, hash: this.hash };
  }

  back(): void {
    this.#page.back();
  }

  reload(): void {
    this.#page.reload();
  }

  #sign(state: HistoryState | null): HistoryState | null {
    return state && this.#visit ? { ...state, owner: this.#visit.name } : state;
  }

  readonly #onMoved = (): void => {
    // A link is not a page. Until it is followed, the address belongs to the current page.
    if (this.hash.startsWith(LINK)) {
      this.#page.replace(this.#shown.state, this.#shown.hash);
      return;
    }
    const goBackInside = this.#findInner();
    if (goBackInside && this.state?.page === (this.#shown.state?.page ?? 0) - 1) {
      // The page stays open. Its entry is restored first, because closing something may change the state in
      // it.
      this.#page.push(this.#shown.state, this.#shown.hash);
      goBackInside();
      return;
    }
    this.#shown = { state: this.state, hash: this.hash };
    this.#passOver();
    this.moved.fireEvent("moved");
  };

  /**
   * Replaces an entry that belongs to another user. An entry without an owner stays, because it is a link
   * that has waited for the sign-in. An offline page also stays, because anyone who has the device may open
   * it. But the state in which the other user left that page is removed.
   */
  #passOver(): void {
    const { hash, state } = this.#page;
    const { owner, page = 0 } = state ?? {};
    if (owner === undefined || this.#visit?.isNamed(owner)) return;
    if (hash.startsWith("#offline")) this.replace({ page }, hash);
    // Keep the entry if its owner may only be working offline, because there was no connection at the start.
    // They return to it when they sign in.
    else if (this.#visit || this.#server.entry.isLeft) this.replace({ page: 0 }, "");
  }
}
