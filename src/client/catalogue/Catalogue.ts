import { compareStructural } from "mobx";
import { Changes } from "../../shared/core/Changes.ts";
import { decodeUri } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readWord } from "../../shared/core/readers.ts";
import { format } from "../../shared/text/texts.ts";
import type { App } from "../app/App.ts";
import type { RequestFields, RequestOptions } from "../connection/Connection.ts";
import type { Failure } from "../connection/Failure.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { EntryOptions } from "./changes/EntryOptions.ts";
import { type Entry, readListing } from "./entries/entries.ts";
import { OwnDashboards } from "./own/OwnDashboards.ts";
import { folderQuestion, isRoot, normalPath, type PathRow, parentOf, rowsAbove } from "./paths.ts";
import { routeTitle } from "./routeTitle.ts";
import { SearchField } from "./SearchField.ts";
import { SaveAs } from "./saving/SaveAs.ts";

/** Entries as pictures side by side, or one below the other. */
export type Look = "grid" | "list";

/** What the server found in a folder or by a search. */
interface Listing {
  /** Counts the listings; there is none before the first. */
  readonly number: number;
  /** What the server was asked. */
  readonly question: RequestFields;
  readonly entries: readonly Entry[];
  /** The text that was searched for; undefined for a folder. */
  readonly searched?: string;
  readonly name: string;
}

/** What the server says about a folder. */
interface FolderAnswer {
  readonly path?: unknown;
  readonly folderName?: unknown;
  readonly folders?: unknown;
  readonly dashboards?: unknown;
  /** These four come for whoever wants to save in it. */
  readonly parentName?: unknown;
  readonly isParentRoot?: unknown;
  readonly categoryId?: unknown;
  readonly type?: unknown;
}

/** The folders and dashboards of the server, and the way through them. */
export class Catalogue {
  readonly #app: App;
  /** To folders and dashboards, in whatever list they stand. */
  readonly changes = new Changes<readonly Entry[]>();
  readonly own: OwnDashboards;
  readonly options: EntryOptions;
  /** It was opened last, and may be closed already. */
  saving: SaveAs | undefined = undefined;
  listing: Listing = { number: 0, question: {}, entries: [], name: "" };
  /** The folder on show; empty when the user is in none. */
  path = "";
  look: Look = "grid";
  /** How far the list on show is scrolled, from where it was left on. */
  scrollTop = 0;
  readonly field = new SearchField((text) => this.search(text));

  constructor(app: App) {
    this.#app = app;
    this.own = new OwnDashboards(app);
    this.options = new EntryOptions(app);
    // No view is to be drawn anew at each step of scrolling.
    observeFields(this, { scrollTop: false });
  }

  get title(): string {
    const { texts } = this.#app;
    const { searched, name } = this.listing;
    if (searched !== undefined) return format(texts.SEARCH_RESULTS_FOR, searched);
    return name || texts.DASHBOARDS;
  }

  /** Names what a route leads to, as well as that is known before it has come. */
  titleOf(route: string): string {
    return routeTitle(route, this.#app);
  }

  /** Said where there are no entries. */
  get emptyText(): string {
    const { texts } = this.#app;
    return this.listing.searched === undefined
      ? texts.NO_DASHBOARDS
      : texts.MEMBER_SEARCH_NO_RESULTS;
  }

  /** The way up to the catalogue's start. Empty where there is nothing above. */
  get pathMenu(): readonly PathRow[] {
    const { dashboards, features, texts } = this.#app;
    const { current } = dashboards;
    const opened = current?.description;
    const path = opened ? (opened.path ?? "") : this.path;
    // A copy on this device lies in none of the server's folders.
    if (isRoot(path) || current?.isOffline) return [];
    const isInPaths = features.hasFeature("supportsPrivateDashboards");
    const isInDashboards = features.hasFeature("pathContainsType") && opened !== undefined;
    const home = { name: texts.DASHBOARDS_HOME, path: "/", isType: false };
    return [home, ...rowsAbove(path, { isInPaths, isType: isInPaths || isInDashboards })];
  }

  setLook(look: Look): void {
    this.look = look;
  }

  /** Shows the folder whose encoded path a route or link names; without one, the topmost. */
  async showFolder(reference: string): Promise<void> {
    const path = decodeUri(reference || "/");
    if (path !== undefined) return this.#list(path);
    void this.#app.messages.alert("", this.#app.texts.DASHBOARD_NOT_FOUND);
    this.#app.routes.redirect("dashboards");
  }

  noteScroll(scrollTop: number): void {
    this.scrollTop = scrollTop;
  }

  /** Keeps in the history how far the list is scrolled. */
  remember(): void {
    const { pages, routes } = this.#app;
    // The address may name the next page already.
    if (pages.shown !== "dashboardList" || routes.isAwaited) return;
    const { scrollTop } = this;
    const { state } = routes;
    // An entry that remembers nothing may give way to the first page.
    if (scrollTop !== (state.scrollTop ?? 0)) routes.replaceState({ ...state, scrollTop });
  }

  /** Opens a folder or dashboard of a list. */
  open(entry: Entry): void {
    const { dashboards } = this.#app;
    this.remember();
    if (entry.isFolder) this.goTo(entry.path);
    else void dashboards.showDashboard(entry.id, { alreadyOpened: true });
  }

  /** The server has changed folders or dashboards: all lists that may show them follow. */
  changeEntries(change: (entries: readonly Entry[]) => readonly Entry[]): void {
    this.changes.add(change);
    this.listing = { ...this.listing, entries: change(this.listing.entries) };
    this.own.entries = change(this.own.entries);
    this.saving?.online.changeEntries(change);
  }

  /** The server may know more than the lists. Without an answer, the one on show stays as it is. */
  async refresh(): Promise<void> {
    // Nobody sees the user's own behind a dashboard. They come anew on the way home.
    if (this.#app.pages.shown === "dashboardView") this.own.isOutdated = true;
    else void this.own.refresh();
    if (this.saving?.panel.isOpen) return this.saving.online.renew();
    if (this.#app.pages.shown !== "dashboardList") return;
    const { number, question } = this.listing;
    const answer = await this.ask(question, { mask: false, isRepeatable: true });
    if (!answer.ok || number !== this.listing.number) return;
    // A list that comes again as it was must not seem new to the finger on it.
    if (compareStructural(answer.entries, this.listing.entries)) return;
    this.listing = { ...this.listing, entries: answer.entries };
  }

  /** Lists folders and dashboards, with all that has changed while the answer was on its way. */
  async ask(question: RequestFields, options: RequestOptions) {
    const renew = this.changes.fromNow();
    const answer = await this.#app.connection.requestData<FolderAnswer>(
      { resource: "dashboard", ...question },
      { inAddress: "GET", ...options },
    );
    if (!answer.ok) return answer;
    return { ...answer, entries: renew(readListing(answer.data ?? {}, this.#app)) };
  }

  /** Lets the user save the open dashboard under another name. */
  saveAs(dashboard: Dashboard): void {
    this.saving = new SaveAs(this.#app, dashboard);
    dashboard.interaction.show(this.saving);
  }

  /** Goes to a folder. */
  goTo(path: string): void {
    this.#app.routes.go(`dashboards/${encodeURIComponent(path)}`);
  }

  /** Searches all folders, and remembers where the user was. */
  search(text: string): void {
    const { routes } = this.#app;
    const { searchedFrom = routes.route || "home", searchedAt = this.scrollTop } = routes.state;
    const state = { searchedFrom, searchedAt };
    if (text !== "") routes.go(`search/${encodeURIComponent(text)}`, state);
  }

  /** Offers the last search to be changed. */
  openSearch(): void {
    this.field.open(this.listing.searched ?? "");
  }

  /** Shows what a search for the encoded text of a route finds. */
  async viewSearchResults(reference: string): Promise<void> {
    const text = decodeUri(reference) ?? reference;
    const criteria = encodeURIComponent(text);
    const question = { action: "search", criteria, shortResponse: true };
    const answer = await this.ask(question, this.#app.pages.expect());
    if (!answer.ok) return this.#fail(answer);
    this.path = "";
    this.#show({ question, entries: answer.entries, searched: text, name: "" });
  }

  /** Leaves the results of a search for where it began; without a search, goes one folder up. */
  clearSearch(): void {
    const { routes } = this.#app;
    const { searchedFrom = "dashboards", searchedAt: scrollTop = 0 } = routes.state;
    const wasSearching = this.listing.searched !== undefined;
    this.field.close();
    if (wasSearching) routes.go(searchedFrom, scrollTop > 0 ? { scrollTop } : {});
    else this.goTo(parentOf(this.path));
  }

  async #list(path: string): Promise<void> {
    this.path = normalPath(path);
    const question = folderQuestion(path);
    const answer = await this.ask(question, this.#app.pages.expect());
    if (!answer.ok) return this.#fail(answer);
    const { path: listed, folderName } = answer.data ?? {};
    this.path = readWord(listed) ?? "";
    this.#show({ question, entries: answer.entries, name: readWord(folderName) ?? "" });
  }

  #show(found: Omit<Listing, "number">): void {
    const { pages, routes } = this.#app;
    this.scrollTop = routes.state.scrollTop ?? 0;
    this.listing = { ...found, number: this.listing.number + 1 };
    this.field.close();
    pages.show("dashboardList");
  }

  #fail(failure: Failure): void {
    const { connection, pages } = this.#app;
    // Without a message, something else has taken over.
    if (failure.message === "") return;
    pages.fail(failure.message);
    connection.showFailure(failure);
  }
}

/** What the history remembers of a list. */
export interface ListState {
  readonly scrollTop?: number;
  /** The route to which the user returns from the results of a search. */
  readonly searchedFrom?: string;
  /** How far that was scrolled. */
  readonly searchedAt?: number;
}
