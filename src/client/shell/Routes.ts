import { observeFields } from "../../shared/core/observeFields.ts";
import type { Page } from "../device/Device.ts";
import { type HistoryState, type PageState, pageStateOf } from "../device/HistoryState.ts";

/**
 * Runs a route with what stands behind its name and a slash, as it stands in the address. Who has turned
 * back from a page before it came may find the one of this route still on show.
 */
export type RouteHandler = (argument: string, hasTurnedBack: boolean) => void;

/** The pages of the client by the names that the location hash gives them. */
export class Routes {
  readonly #page: Page;
  readonly #handlers: ReadonlyMap<string, RouteHandler>;
  readonly #leave: (go: () => void) => void;
  /** The position of the entry on show. */
  #reached = 0;
  /** The route on show, without its argument. */
  current = "";
  /** The address names a page that has not come yet. */
  isAwaited = false;
  /** There is a page of the client's own before this one. */
  canGoBack = false;

  /** `leave` lets the user finish with the page on show before he or she goes elsewhere. */
  constructor(
    page: Page,
    handlers: { readonly [name: string]: RouteHandler },
    leave: (go: () => void) => void,
    signal: AbortSignal,
  ) {
    this.#page = page;
    this.#leave = leave;
    this.#handlers = new Map(Object.entries(handlers));
    observeFields(this, { isAtStart: false, isRemembered: false, route: false, state: false });
    if (this.#position === undefined) page.replace({ page: 0 }, page.hash);
    page.moved.on("moved", this.#onMoved, signal);
  }

  /** The address names no page. */
  get isAtStart(): boolean {
    return this.#page.hash.length <= 1;
  }

  /** The remembered state of the page on show. */
  get state(): HistoryState {
    return this.#page.state ?? {};
  }

  /** The entry knows how the user left its page, and not only where it stands. */
  get isRemembered(): boolean {
    return Object.keys(pageStateOf(this.state)).length > 0;
  }

  /** The address as `go` takes it. */
  get route(): string {
    return this.#page.hash.slice(1);
  }

  /** Goes to a route such as `dashboards/<id>`; the page before stays in the history. */
  go(route: string, state: PageState = {}): void {
    this.#leave(() => {
      this.push(route, state);
      this.run();
    });
  }

  /** Goes to a route in place of the one on show. */
  redirect(route: string): void {
    this.#page.replace({ page: this.#position ?? 0 }, `#${route}`);
    this.run();
  }

  /** What is on show has got another address. */
  rename(route: string): void {
    this.#page.replace(this.#page.state, `#${route}`);
    this.#look();
  }

  /** Adds an entry for what is on show already. */
  push(route: string, state: PageState = {}): void {
    if (`#${route}` === this.#page.hash) {
      this.replaceState(state);
      return;
    }
    this.#page.push({ ...state, page: (this.#position ?? 0) + 1 }, `#${route}`);
    this.#look();
  }

  /** Remembers more of the page on show, for when the user comes back to it. */
  replaceState(state: PageState): void {
    const { hash } = this.#page;
    this.#page.replace({ ...state, page: this.#position ?? 0 }, hash);
  }

  /** Never leaves the client: on its first page nothing happens. */
  back(): void {
    if (this.canGoBack) this.#page.back();
  }

  /** Shows what the address names; without a known name, the home page. */
  run(): void {
    this.#run(false);
  }

  #run(hasTurnedBack: boolean): void {
    this.#look();
    this.isAwaited = true;
    const [name = "", ...rest] = this.route.split("/");
    const handler = this.#handlers.get(name) ?? this.#handlers.get("home");
    handler?.(rest.join("/"), hasTurnedBack);
  }

  readonly #onMoved = (): void => {
    // An address that the user typed makes an entry without any state, after the one on show.
    if (this.#position === undefined) {
      this.#page.replace({ page: this.#reached + 1 }, this.#page.hash);
    }
    this.#run(this.isAwaited);
  };

  #look(): void {
    this.#reached = this.#position ?? 0;
    this.current = this.route.split("/")[0] ?? "";
    this.canGoBack = (this.#position ?? 0) > 0;
  }

  get #position(): number | undefined {
    return this.state.page;
  }
}
