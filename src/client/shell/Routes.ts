import { observeFields } from "../../shared/core/observeFields.ts";
import type { BrowserHistory } from "../device/Device.ts";
import { type HistoryState, type PageState, pageStateOf } from "../device/HistoryState.ts";

/**
 * Opens the page of a route. `argument` is the rest of the route after its name, exactly as in the address.
 * `hasCancelledPage` means that the user has cancelled another page while it was loading, so the page of this
 * route may still be open.
 */
export type RouteHandler = (argument: string, hasCancelledPage: boolean) => void;

/** Opens the page that the hash of the address names, such as `#settings`. */
export class Routes {
  readonly #page: BrowserHistory;
  readonly #handlers: ReadonlyMap<string, RouteHandler>;
  readonly #leaveIfConfirmed: (go: () => void) => void;
  /** The position of the current entry in the history. */
  #lastPosition = 0;
  /** The name of the current route, without its argument. */
  current = "";
  /** Whether the page that the address names is still loading. */
  isLoading = false;
  /** Whether the previous page in the history belongs to the client. */
  canGoBack = false;

  /**
   * `leaveIfConfirmed` gets a function that leaves the page, and calls it. If there is unfinished work, it
   * asks the user first.
   */
  constructor(
    page: BrowserHistory,
    handlers: { readonly [name: string]: RouteHandler },
    leaveIfConfirmed: (go: () => void) => void,
    signal: AbortSignal,
  ) {
    this.#page = page;
    this.#leaveIfConfirmed = leaveIfConfirmed;
    this.#handlers = new Map(Object.entries(handlers));
    observeFields(this, { isRouteEmpty: false, hasPageState: false, route: false, state: false });
    if (this.#historyPosition === undefined) page.replace({ page: 0 }, page.hash);
    page.moved.on("moved", this.#openMovedRoute, signal);
  }

  /** Whether the address names no page. */
  get isRouteEmpty(): boolean {
    return this.#page.hash.length <= 1;
  }

  /** What the browser's history stores about the current page. */
  get state(): HistoryState {
    return this.#page.state ?? {};
  }

  /** Whether the history contains the state of the current page, and not only its position. */
  get hasPageState(): boolean {
    return Object.keys(pageStateOf(this.state)).length > 0;
  }

  /** The route in the address, such as `dashboards/<id>`. */
  get route(): string {
    return this.#page.hash.slice(1);
  }

  /** Opens a route such as `dashboards/<id>`. The previous page stays in the history. */
  go(route: string, state: PageState = {}): void {
    this.#leaveIfConfirmed(() => {
      this.addHistoryEntry(route, state);
      this.openCurrentRoute();
    });
  }

  /** Opens a route that replaces the current one in the history. */
  redirect(route: string): void {
    this.#page.replace({ page: this.#historyPosition ?? 0 }, `#${route}`);
    this.openCurrentRoute();
  }

  /** Changes only the address. The page stays as it is. */
  changeAddress(route: string): void {
    this.#page.replace(this.#page.state, `#${route}`);
    this.#readCurrentEntry();
  }

  /** Adds a history entry for something that is already open. */
  addHistoryEntry(route: string, state: PageState = {}): void {
    if (`#${route}` === this.#page.hash) {
      this.replaceState(state);
      return;
    }
    this.#page.push({ ...state, page: (this.#historyPosition ?? 0) + 1 }, `#${route}`);
    this.#readCurrentEntry();
  }

  /** Stores the state of the current page, for when the user comes back to it. */
  replaceState(state: PageState): void {
    const { hash } = this.#page;
    this.#page.replace({ ...state, page: this.#historyPosition ?? 0 }, hash);
  }

  /** Does nothing on the client's first page, so that the user never leaves the client. */
  back(): void {
    if (this.canGoBack) this.#page.back();
  }

  /** Opens the page in the address. If the name is unknown, it is the home page. */
  openCurrentRoute(): void {
    this.#openCurrentRoute(false);
  }

  #openCurrentRoute(hasCancelledPage: boolean): void {
    this.#readCurrentEntry();
    this.isLoading = true;
    const [name = "", ...rest] = this.route.split("/");
    const handler = this.#handlers.get(name) ?? this.#handlers.get("home");
    handler?.(rest.join("/"), hasCancelledPage);
  }

  readonly #openMovedRoute = (): void => {
    // If the user types an address, the browser adds an entry without state after the current one.
    if (this.#historyPosition === undefined) {
      this.#page.replace({ page: this.#lastPosition + 1 }, this.#page.hash);
    }
    this.#openCurrentRoute(this.isLoading);
  };

  #readCurrentEntry(): void {
    this.#lastPosition = this.#historyPosition ?? 0;
    this.current = this.route.split("/")[0] ?? "";
    this.canGoBack = (this.#historyPosition ?? 0) > 0;
  }

  get #historyPosition(): number | undefined {
    return this.state.page;
  }
}
