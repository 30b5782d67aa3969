import { Events } from "../../shared/core/Events.ts";
import type { Entrance } from "../connection/Entrance.ts";
import type { Server } from "../connection/Server.ts";
import type { Visit } from "../connection/session/Visit.ts";
import type { Page } from "../device/Device.ts";
import type { HistoryState } from "../device/HistoryState.ts";
import { LINK } from "./links/parseLink.ts";

/**
 * The page's history as one person has made it. It outlives a logout and a reload, so an entry names
 * its owner, and what others have left there leads to the start.
 */
export class OwnHistory implements Page {
  readonly moved = new Events<{ moved: [] }>();
  readonly #page: Page;
  readonly #server: Server;
  readonly #visit: Visit | undefined;
  readonly #findInner: () => (() => void) | undefined;
  /** The entry of the page on show. */
  #shown: { readonly state: HistoryState | null; readonly hash: string };

  /** `findInner` gives the way back from what is open within the page on show, if anything is. */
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
    // A link is no page. Until it is followed, if at all, the address names what is on show.
    if (this.hash.startsWith(LINK)) {
      this.#page.replace(this.#shown.state, this.#shown.hash);
      return;
    }
    const goBackInside = this.#findInner();
    if (goBackInside && this.state?.page === (this.#shown.state?.page ?? 0) - 1) {
      // The page itself stays, and its entry comes first: what closes may have to be remembered there.
      this.#page.push(this.#shown.state, this.#shown.hash);
      goBackInside();
      return;
    }
    this.#shown = { state: this.state, hash: this.hash };
    this.#passOver();
    this.moved.fireEvent("moved");
  };

  /**
   * A link that waited for the sign-in belongs to nobody yet. What is on the device is open to whoever
   * holds it, but not what the other one did there.
   */
  #passOver(): void {
    const { hash, state } = this.#page;
    const { owner, page = 0 } = state ?? {};
    if (owner === undefined || this.#visit?.isNamed(owner)) return;
    if (hash.startsWith("#offline")) this.replace({ page }, hash);
    // Who started without a line and looks at copies comes back to it with the line, and to what was begun there.
    else if (this.#visit || this.#server.entry.isLeft) this.replace({ page: 0 }, "");
  }
}
