import { Events } from "../../shared/core/Events.ts";
import { isObject } from "../../shared/core/json.ts";
import type { Page } from "../device/Device.ts";
import { positionOf } from "../shell/Routes.ts";
import { LINK } from "./links/parseLink.ts";

/**
 * The page's history as one person has made it. It outlives a logout and a reload, so an entry names
 * its owner, and what others have left there leads to the start.
 */
export class OwnHistory implements Page {
  readonly moved = new Events<{ moved: [] }>();
  readonly #page: Page;
  readonly #owner: string | undefined;
  readonly #findInner: () => (() => void) | undefined;
  /** The entry of the page on show. */
  #shown: { readonly state: unknown; readonly hash: string };

  /** `findInner` gives the way back from what is open within the page on show, if anything is. */
  constructor(
    page: Page,
    owner: string | undefined,
    findInner: () => (() => void) | undefined,
    signal: AbortSignal,
  ) {
    this.#page = page;
    this.#findInner = findInner;
    this.#owner = owner;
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

  get state(): unknown {
    return this.#page.state;
  }

  push(state: unknown, hash: string): void {
    this.#page.push(this.#sign(state), hash);
    this.#shown = { state: this.state, hash: this.hash };
  }

  replace(state: unknown, hash: string): void {
    this.#page.replace(this.#sign(state), hash);
    this.#shown = { state: this.state, hash: this.hash };
  }

  back(): void {
    this.#page.back();
  }

  reload(): void {
    this.#page.reload();
  }

  #sign(state: unknown): unknown {
    return isObject(state) && this.#owner ? { ...state, owner: this.#owner } : state;
  }

  readonly #onMoved = (): void => {
    // A link is no page. Until it is followed, if at all, the address names what is on show.
    if (this.hash.startsWith(LINK)) {
      this.#page.replace(this.#shown.state, this.#shown.hash);
      return;
    }
    const goBackInside = this.#findInner();
    if (goBackInside && positionOf(this.state) === (positionOf(this.#shown.state) ?? 0) - 1) {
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
    const owner = isObject(state) ? state.owner : undefined;
    if (owner === undefined || owner === this.#owner) return;
    if (hash.startsWith("#offline")) this.replace({ page: positionOf(state) ?? 0 }, hash);
    else this.replace({ page: 0 }, "");
  }
}
