import { observeFields } from "../../shared/core/observeFields.ts";
import type { Page } from "../device/Device.ts";

/** What an entry of the history remembers. */
export interface HistoryState {
  /** The entry's position, counted from the client's first page. */
  readonly page: number;
}

/** The position of the entry that has this state; one that the client did not make has none. */
export function positionOf(state: unknown): number | undefined {
  const { page } = (state ?? {}) as Partial<HistoryState>;
  return typeof page === "number" ? page : undefined;
}

/** Runs a route with what stands behind its name and a slash, as it stands in the address. */
export type RouteHandler = (argument: string) => void;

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
    if (this.#position === undefined) page.replace({ page: 0 } satisfies HistoryState, page.hash);
    page.moved.on("moved", this.#onMoved, signal);
  }

  /** The address names no page. */
  get isAtStart(): boolean {
    return this.#page.hash.length <= 1;
  }

  /** The remembered state of the page on show. */
  get state(): unknown {
    return this.#page.state;
  }

  /** The entry knows how the user left its page, and not only where it stands. */
  get isRemembered(): boolean {
    const {
      page: _,
      owner: __,
      ...others
    } = (this.state ?? {}) as { page?: unknown; owner?: unknown };
    return Object.keys(others).length > 0;
  }

  /** The address as `go` takes it. */
  get route(): string {
    return this.#page.hash.slice(1);
  }

  /** Goes to a route such as `dashboards/<id>`; the page before stays in the history. */
  go(route: string, state: object = {}): void {
    this.#leave(() => {
      this.push(route, state);
      this.run();
    });
  }

  /** Goes to a route in place of the one on show. */
  redirect(route: string): void {
    this.#page.replace({ page: this.#position ?? 0 } satisfies HistoryState, `#${route}`);
    this.run();
  }

  /** What is on show has got another address. */
  rename(route: string): void {
    this.#page.replace(this.#page.state, `#${route}`);
    this.#look();
  }

  /** Adds an entry for what is on show already. */
  push(route: string, state: object = {}): void {
    if (`#${route}` === this.#page.hash) {
      this.replaceState(state);
      return;
    }
    this.#page.push(
      { ...state, page: (this.#position ?? 0) + 1 } satisfies HistoryState,
      `#${route}`,
    );
    this.#look();
  }

  /** Remembers more of the page on show, for when the user comes back to it. */
  replaceState(state: object): void {
    const { hash } = this.#page;
    this.#page.replace({ ...state, page: this.#position ?? 0 } satisfies HistoryState, hash);
  }

  /** Never leaves the client: on its first page nothing happens. */
  back(): void {
    if (this.canGoBack) this.#page.back();
  }

  /** Shows what the address names; without a known name, the home page. */
  run(): void {
    this.#look();
    this.isAwaited = true;
    const [name = "", ...rest] = this.route.split("/");
    const handler = this.#handlers.get(name) ?? this.#handlers.get("home");
    handler?.(rest.join("/"));
  }

  readonly #onMoved = (): void => {
    // An address that the user typed makes an entry without any state, after the one on show.
    if (this.#position === undefined) {
      const state: HistoryState = { page: this.#reached + 1 };
      this.#page.replace(state, this.#page.hash);
    }
    this.run();
  };

  #look(): void {
    this.#reached = this.#position ?? 0;
    this.current = this.route.split("/")[0] ?? "";
    this.canGoBack = (this.#position ?? 0) > 0;
  }

  get #position(): number | undefined {
    return positionOf(this.#page.state);
  }
}
