import { computedStruct } from "mobx";
import { EventEmitter } from "../../../shared/core/EventEmitter.ts";
import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { LocalChanges } from "../../../shared/core/LocalChanges.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import { type Entry, readEntries } from "../entries/entries.ts";

type FavoriteChanges = ReadonlyMap<string, boolean>;

/** The dashboards that the user has marked as favourites or opened recently. */
export class UserDashboards {
  readonly #app: App;
  readonly #listRequest = new LatestRequest();
  readonly #localFavoriteChanges = new LocalChanges<FavoriteChanges>();
  readonly events = new EventEmitter<{ loaded: [] }>();
  entries: readonly Entry[] = [];
  /**
   * Dashboards that the user has marked as favourites (true) or no longer marks (false) since the server's
   * last answer.
   */
  favoriteChanges: FavoriteChanges = new Map();
  status: "loading" | "ready" | "failed" = "loading";
  /** Why the dashboards could not be loaded, as a text for the user. */
  failure = "";
  /** If true, the home page loads the list again when it opens. */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    // These lists are compared by their contents. A list on the page that gets a new array ignores a tap that
    // has already begun.
    observeFields(this, { favorites: computedStruct, recent: computedStruct });
  }

  get favorites(): readonly Entry[] {
    return this.entries.filter(({ id, isFavorite }) => this.favoriteChanges.get(id) ?? isFavorite);
  }

  /** The dashboards in the order in which the user opened them, the last one first. */
  get recent(): readonly Entry[] {
    return this.entries.toSorted((one, other) => other.lastAccessed - one.lastAccessed);
  }

  /**
   * Call when the user has opened a dashboard. Moves it to the start of the recent ones without waiting for
   * the server.
   */
  markAsRecent(openedId: string | undefined): void {
    this.isOutdated = true;
    const newest = this.recent[0]?.lastAccessed;
    // Some servers don't send when a dashboard was opened. Then, the dashboards keep the order in which the
    // server sent them.
    if (!newest) return;
    const isOpened = ({ id }: Entry) => id === openedId;
    const { listing } = this.#app.catalogue;
    const isNew = !this.entries.some(isOpened);
    const entries = isNew ? this.entries.concat(listing.entries.filter(isOpened)) : this.entries;
    this.entries = entries.map((entry) =>
      isOpened(entry) ? { ...entry, lastAccessed: newest + 1 } : entry,
    );
  }

  /**
   * Use `isAfterSignIn` right after the sign-in. Then, a lost session isn't renewed, and the user isn't asked
   * to sign in.
   */
  async load({ isAfterSignIn = false }: { isAfterSignIn?: boolean } = {}): Promise<void> {
    if (this.status === "failed") this.status = "loading";
    const answer = await this.#requestDashboards(isAfterSignIn);
    if (answer.ok || answer.reason === "replaced") return;
    this.entries = [];
    this.status = "failed";
    // After a lost session, the answer contains no message.
    this.failure = answer.message || this.#app.texts.LOST_CONNECTION;
  }

  /** Like `load`, but if the request fails, the old dashboards stay. */
  async refresh(): Promise<void> {
    if (this.status === "ready") await this.#requestDashboards();
    else await this.load();
  }

  async #requestDashboards(isAfterSignIn = false): Promise<Answer<unknown>> {
    // Reset this before the request. If something changes while the request is running, the list is outdated
    // again.
    this.isOutdated = false;
    const applyEntryChanges = this.#app.catalogue.localChanges.collectFutureChanges();
    const applyFavoriteChanges = this.#localFavoriteChanges.collectFutureChanges();
    const answer = await this.#app.connection.requestData<{ dashboards?: unknown }>(
      { resource: "dashboard", action: "list", type: "user" },
      {
        sendInQuery: "GET",
        mask: false,
        signal: this.#listRequest.nextSignal(),
        skipsSessionCheck: isAfterSignIn,
        isRepeatable: true,
      },
    );
    if (!answer.ok) {
      if (answer.reason !== "replaced") this.isOutdated = true;
      return answer;
    }
    this.entries = applyEntryChanges(readEntries(answer.data?.dashboards, this.#app));
    this.status = "ready";
    this.failure = "";
    this.favoriteChanges = applyFavoriteChanges(new Map());
    this.events.fireEvent("loaded");
    return answer;
  }

  /**
   * Returns `valueUntilLoaded` until the favourites have loaded. The caller knows it from another source, such as the
   * open dashboard.
   */
  isFavorite(id: string, valueUntilLoaded = false): boolean {
    const isKnown = this.status === "ready";
    const known = isKnown ? this.favorites.some((entry) => entry.id === id) : valueUntilLoaded;
    return this.favoriteChanges.get(id) ?? known;
  }

  /**
   * Adds a dashboard to the favourites, or removes it from them. The list changes when the server has
   * confirmed this.
   */
  async toggleFavorite(id: string, valueUntilLoaded = false): Promise<void> {
    const { connection, messages, texts } = this.#app;
    const isFavorite = !this.isFavorite(id, valueUntilLoaded);
    const answer = await connection.requestData(
      { resource: "dashboard", action: "favorite", id, value: isFavorite },
      {
        sendInQuery: "POST",
        acceptsPlainText: true,
        isRepeatable: true,
        undo: { value: !isFavorite },
      },
    );
    if (answer.ok) {
      // On a phone, the user doesn't see the star change, because it is in a menu that has closed by now.
      // Show a message.
      const text = isFavorite ? texts.DASHBOARD_SAVED_IN : texts.DASHBOARD_REMOVED_FROM;
      messages.showBottomToast(format(text, texts.FAVORITES));
      return this.#setFavorite(id, isFavorite);
    }
    // The message is empty if the user has cancelled the request.
    if (answer.message) void messages.alert("", texts.DASHBOARD_FAVORITE_FAILURE);
  }

  async #setFavorite(id: string, isFavorite: boolean): Promise<void> {
    const mark = (marks: FavoriteChanges) => new Map(marks).set(id, isFavorite);
    this.#localFavoriteChanges.add(mark);
    this.favoriteChanges = mark(this.favoriteChanges);
    if (!this.entries.some((entry) => entry.id === id)) await this.load();
  }
}
