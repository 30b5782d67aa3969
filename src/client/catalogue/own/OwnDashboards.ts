import { computedStruct } from "mobx";
import { Changes } from "../../../shared/core/Changes.ts";
import { Events } from "../../../shared/core/Events.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import { type Entry, readEntries } from "../entries/entries.ts";

type Marks = ReadonlyMap<string, boolean>;

/** The dashboards that the user marked as favourites or opened lately. */
export class OwnDashboards {
  readonly #app: App;
  readonly #asking = new Latest();
  readonly #marking = new Changes<Marks>();
  readonly events = new Events<{ loaded: [] }>();
  entries: readonly Entry[] = [];
  /** What the user has marked, or not any more, since the server listed them. */
  marks: Marks = new Map();
  status: "loading" | "ready" | "failed" = "loading";
  /** Why there are none, for the user. */
  failure = "";
  /** The server knows more than is shown here. */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    // A list that comes again as it was must not seem new to the finger on it.
    observeFields(this, { favorites: computedStruct, recent: computedStruct });
  }

  get favorites(): readonly Entry[] {
    return this.entries.filter(({ id, isFavorite }) => this.marks.get(id) ?? isFavorite);
  }

  /** All of them, the one that was opened last first. */
  get recent(): readonly Entry[] {
    return this.entries.toSorted((one, other) => other.lastAccessed - one.lastAccessed);
  }

  /** Who comes back finds it in its place among the recent ones, and not only once the server has listed them. */
  noteOpened(openedId: string | undefined): void {
    this.isOutdated = true;
    const newest = this.recent[0]?.lastAccessed;
    // Some servers list them without a time.
    if (!newest) return;
    const isOpened = ({ id }: Entry) => id === openedId;
    const { listing } = this.#app.catalogue;
    const isNew = !this.entries.some(isOpened);
    const entries = isNew ? this.entries.concat(listing.entries.filter(isOpened)) : this.entries;
    this.entries = entries.map((entry) =>
      isOpened(entry) ? { ...entry, lastAccessed: newest + 1 } : entry,
    );
  }

  /** Asks the server. At the first sign-in a lost session is no matter for the user. */
  async load({ isFirst = false }: { isFirst?: boolean } = {}): Promise<void> {
    if (this.status === "failed") this.status = "loading";
    const answer = await this.#ask(isFirst);
    if (answer.ok || answer.reason === "replaced") return;
    this.entries = [];
    this.status = "failed";
    // Of a session that went with the line, nothing else is said.
    this.failure = answer.message || this.#app.texts.LOST_CONNECTION;
  }

  /** There may be others by now. Without an answer, those on show stay. */
  async refresh(): Promise<void> {
    if (this.status === "ready") await this.#ask();
    else await this.load();
  }

  async #ask(isFirst = false): Promise<Answer<unknown>> {
    // What happens from now on, the answer need not know.
    this.isOutdated = false;
    const renew = this.#app.catalogue.changes.fromNow();
    const mark = this.#marking.fromNow();
    const answer = await this.#app.connection.requestData<{ dashboards?: unknown }>(
      { resource: "dashboard", action: "list", type: "user" },
      {
        inAddress: "GET",
        mask: false,
        signal: this.#asking.next(),
        disallowReconnect: isFirst,
        isRepeatable: true,
      },
    );
    if (!answer.ok) {
      if (answer.reason !== "replaced") this.isOutdated = true;
      return answer;
    }
    this.entries = renew(readEntries(answer.data?.dashboards, this.#app));
    this.status = "ready";
    this.failure = "";
    this.marks = mark(new Map());
    this.events.fireEvent("loaded");
    return answer;
  }

  /** `told` is what else is known of it as long as the server has not listed the favourites. */
  isFavorite(id: string, told = false): boolean {
    const isKnown = this.status === "ready";
    const known = isKnown ? this.favorites.some((entry) => entry.id === id) : told;
    return this.marks.get(id) ?? known;
  }

  /** Marks a dashboard as a favourite or takes the mark away, once the server has agreed. */
  async toggleFavorite(id: string, told = false): Promise<void> {
    const { connection, messages, texts } = this.#app;
    const isFavorite = !this.isFavorite(id, told);
    const answer = await connection.requestData(
      { resource: "dashboard", action: "favorite", id, value: isFavorite },
      {
        inAddress: "POST",
        isStatusEnough: true,
        isRepeatable: true,
        undo: { value: !isFavorite },
      },
    );
    if (answer.ok) {
      // On a phone, the star lies in a menu that has closed.
      const text = isFavorite ? texts.DASHBOARD_SAVED_IN : texts.DASHBOARD_REMOVED_FROM;
      messages.tell(format(text, texts.FAVORITES));
      return this.#mark(id, isFavorite);
    }
    // Who has given it up knows.
    if (answer.message) void messages.alert("", texts.DASHBOARD_FAVORITE_FAILURE);
  }

  async #mark(id: string, isFavorite: boolean): Promise<void> {
    const mark = (marks: Marks) => new Map(marks).set(id, isFavorite);
    this.#marking.add(mark);
    this.marks = mark(this.marks);
    if (!this.entries.some((entry) => entry.id === id)) await this.load();
  }
}
