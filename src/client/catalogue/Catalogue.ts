import { compareStructural } from "mobx";
import { LocalChanges } from "../../shared/core/LocalChanges.ts";
import { decodeUri } from "../../shared/core/links.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readTextOrNumber } from "../../shared/core/readers.ts";
import { format } from "../../shared/text/texts.ts";
import type { App } from "../app/App.ts";
import type { RequestFields, RequestOptions } from "../connection/Connection.ts";
import type { Failure } from "../connection/Failure.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { EntryActions } from "./changes/EntryActions.ts";
import { type Entry, readListing } from "./entries/entries.ts";
import { UserDashboards } from "./own/UserDashboards.ts";
import {
  encodeSpacesInPath,
  folderRequestFields,
  isRoot,
  listParentFolders,
  type ParentFolder,
  parentPathOf,
} from "./paths.ts";
import { routeTitle } from "./routeTitle.ts";
import { SearchField } from "./SearchField.ts";
import { SaveAs } from "./saving/SaveAs.ts";

/** How a list shows its entries: `"grid"` has images side by side, `"list"` has one entry per row. */
export type ViewMode = "grid" | "list";

/** The contents of a folder, or the results of a search. */
interface Listing {
  /** Increases each time a list is loaded for the page. 0 until the first one has loaded. */
  readonly number: number;
  /** The request that returned `entries`. It is repeated to reload them. */
  readonly requestFields: RequestFields;
  readonly entries: readonly Entry[];
  /** The text for which the user has searched. Undefined for a folder. */
  readonly searchText?: string;
  readonly name: string;
}

interface FolderAnswer {
  readonly path?: unknown;
  readonly folderName?: unknown;
  readonly folders?: unknown;
  readonly dashboards?: unknown;
  /** The server sends this field and the next ones only if the request contains `isForSaving`. */
  readonly parentName?: unknown;
  readonly isParentRoot?: unknown;
  readonly categoryId?: unknown;
  readonly type?: unknown;
}

/** Lists the server's folders and dashboards. The user can browse and search them. */
export class Catalogue {
  readonly #app: App;
  /**
   * The folders and dashboards that the user has renamed, deleted or added. An answer that the server wrote
   * before such a change gets the change, too.
   */
  readonly localChanges = new LocalChanges<readonly Entry[]>();
  readonly userDashboards: UserDashboards;
  readonly entryActions: EntryActions;
  listing: Listing = { number: 0, requestFields: {}, entries: [], name: "" };
  /**
   * The path of the current folder. Empty if the page doesn't show a folder, but for example search results.
   */
  path = "";
  viewMode: ViewMode = "grid";
  /** In pixels. After going back, the list starts where the user left it. */
  scrollTop = 0;
  readonly searchField = new SearchField((text) => this.search(text));

  constructor(app: App) {
    this.#app = app;
    this.userDashboards = new UserDashboards(app);
    this.entryActions = new EntryActions(app);
    // Not observable, because each scroll event would redraw the views.
    observeFields(this, { scrollTop: false });
  }

  /** The panel in which the user saves the open dashboard, if it is open. */
  get saveAs(): SaveAs | undefined {
    return this.#app.dashboards.current?.interaction.findOpenCard(SaveAs);
  }

  get title(): string {
    const { texts } = this.#app;
    const { searchText, name } = this.listing;
    if (searchText !== undefined) return format(texts.SEARCH_RESULTS_FOR, searchText);
    return name || texts.DASHBOARDS;
  }

  titleOf(route: string): string {
    return routeTitle(route, this.#app);
  }

  get emptyListText(): string {
    const { texts } = this.#app;
    return this.listing.searchText === undefined
      ? texts.NO_DASHBOARDS
      : texts.MEMBER_SEARCH_NO_RESULTS;
  }

  /** From the top folder down to the one that contains the current folder or dashboard. */
  get parentFolders(): readonly ParentFolder[] {
    const { dashboards, features, texts } = this.#app;
    const { current } = dashboards;
    const opened = current?.description;
    const path = opened ? (opened.path ?? "") : this.path;
    // A dashboard that is stored on this device isn't in any of the server's folders.
    if (isRoot(path) || current?.isOffline) return [];
    const isTypeInFolderPaths = features.hasFeature("supportsPrivateDashboards");
    const isInDashboards = features.hasFeature("pathContainsType") && opened !== undefined;
    const home = { name: texts.DASHBOARDS_HOME, path: "/", isDashboardType: false };
    return [
      home,
      ...listParentFolders(path, {
        isTypeInFolderPaths,
        isTypeInPath: isTypeInFolderPaths || isInDashboards,
      }),
    ];
  }

  setViewMode(viewMode: ViewMode): void {
    this.viewMode = viewMode;
  }

  /** Opens the root folder if the path is empty. */
  async showFolder(encodedPath: string): Promise<void> {
    const path = decodeUri(encodedPath || "/");
    if (path !== undefined) return this.#loadFolder(path);
    void this.#app.messages.alert("", this.#app.texts.DASHBOARD_NOT_FOUND);
    this.#app.routes.redirect("dashboards");
  }

  setScrollTop(scrollTop: number): void {
    this.scrollTop = scrollTop;
  }

  /** Writes the scroll position to the history entry, so that going back restores it. */
  saveScrollPosition(): void {
    const { pages, routes } = this.#app;
    // While another page is loading, the current history entry already belongs to it, so don't change the
    // entry.
    if (pages.shown !== "dashboardList" || routes.isLoading) return;
    const { scrollTop } = this;
    const { state } = routes;
    // Don't write a state only for the position 0. If this page can't be loaded when the user comes back, an
    // entry without a state leads to the home page.
    if (scrollTop !== (state.scrollTop ?? 0)) routes.replaceState({ ...state, scrollTop });
  }

  open(entry: Entry): void {
    const { dashboards } = this.#app;
    this.saveScrollPosition();
    if (entry.isFolder) this.goToFolder(entry.path);
    else void dashboards.showDashboard(entry.id, { addsHistoryEntry: true });
  }

  /**
   * Call when the server has renamed, deleted or added folders or dashboards. `change` is applied to all
   * lists that may contain them.
   */
  changeEntries(change: (entries: readonly Entry[]) => readonly Entry[]): void {
    this.localChanges.add(change);
    this.listing = { ...this.listing, entries: change(this.listing.entries) };
    this.userDashboards.entries = change(this.userDashboards.entries);
    this.saveAs?.serverPicker.changeEntries(change);
  }

  /**
   * Reloads the visible lists, because other users may have changed them. If that fails, the old lists stay.
   */
  async reloadVisibleLists(): Promise<void> {
    // While a dashboard is open, the home page is hidden. The home page reloads its list when it opens.
    if (this.#app.pages.shown === "dashboardView") this.userDashboards.isOutdated = true;
    else void this.userDashboards.refresh();
    if (this.saveAs) return this.saveAs.serverPicker.reloadFolder();
    if (this.#app.pages.shown !== "dashboardList") return;
    const { number, requestFields } = this.listing;
    const answer = await this.requestEntries(requestFields, { mask: false, isRepeatable: true });
    if (!answer.ok || number !== this.listing.number) return;
    // Keep the old array if nothing has changed. A list that gets a new array ignores a tap that has already
    // begun.
    if (compareStructural(answer.entries, this.listing.entries)) return;
    this.listing = { ...this.listing, entries: answer.entries };
  }

  /**
   * Loads a list of folders and dashboards. It includes the changes that the user makes while it is loading.
   */
  async requestEntries(fields: RequestFields, options: RequestOptions) {
    const applyNewerChanges = this.localChanges.collectFutureChanges();
    const answer = await this.#app.connection.requestData<FolderAnswer>(
      { resource: "dashboard", ...fields },
      { sendInQuery: "GET", ...options },
    );
    if (!answer.ok) return answer;
    return { ...answer, entries: applyNewerChanges(readListing(answer.data ?? {}, this.#app)) };
  }

  openSaveAsPanel(dashboard: Dashboard): void {
    dashboard.interaction.show(new SaveAs(this.#app, dashboard));
  }

  goToFolder(path: string): void {
    this.#app.routes.go(`dashboards/${encodeURIComponent(path)}`);
  }

  /**
   * Searches all folders. The history entry stores the page where the search was started, so that the user
   * can return to it.
   */
  search(text: string): void {
    const { routes } = this.#app;
    const { searchedFrom = routes.route || "home", searchedAt = this.scrollTop } = routes.state;
    const state = { searchedFrom, searchedAt };
    if (text !== "") routes.go(`search/${encodeURIComponent(text)}`, state);
  }

  /** Opens the search field with the last search text, so that the user can change it. */
  openSearchField(): void {
    this.searchField.open(this.listing.searchText ?? "");
  }

  async showSearchResults(encodedText: string): Promise<void> {
    const text = decodeUri(encodedText) ?? encodedText;
    const criteria = encodeURIComponent(text);
    const requestFields = { action: "search", criteria, shortResponse: true };
    const answer = await this.requestEntries(
      requestFields,
      this.#app.pages.createPageRequestOptions(),
    );
    if (!answer.ok) return this.#showFailure(answer);
    this.path = "";
    this.#showListing({ requestFields, entries: answer.entries, searchText: text, name: "" });
  }

  /**
   * In search results, returns to the page where the user started the search. In a folder, opens the parent
   * folder.
   */
  leaveSearchOrFolder(): void {
    const { routes } = this.#app;
    const { searchedFrom = "dashboards", searchedAt: scrollTop = 0 } = routes.state;
    const wasSearching = this.listing.searchText !== undefined;
    this.searchField.close();
    if (wasSearching) routes.go(searchedFrom, scrollTop > 0 ? { scrollTop } : {});
    else this.goToFolder(parentPathOf(this.path));
  }

  async #loadFolder(path: string): Promise<void> {
    this.path = encodeSpacesInPath(path);
    const requestFields = folderRequestFields(path);
    const answer = await this.requestEntries(
      requestFields,
      this.#app.pages.createPageRequestOptions(),
    );
    if (!answer.ok) return this.#showFailure(answer);
    const { path: listed, folderName } = answer.data ?? {};
    this.path = readTextOrNumber(listed) ?? "";
    this.#showListing({
      requestFields,
      entries: answer.entries,
      name: readTextOrNumber(folderName) ?? "",
    });
  }

  #showListing(listing: Omit<Listing, "number">): void {
    const { pages, routes } = this.#app;
    this.scrollTop = routes.state.scrollTop ?? 0;
    this.listing = { ...listing, number: this.listing.number + 1 };
    this.searchField.close();
    pages.show("dashboardList");
  }

  #showFailure(failure: Failure): void {
    const { connection, pages } = this.#app;
    // The message is empty if a newer request has replaced this one, or if the session was lost. Then, the
    // user needs no message.
    if (failure.message === "") return;
    pages.showLoadingError(failure.message);
    connection.showFailure(failure);
  }
}

/** What a history entry stores about a list. */
export interface ListState {
  readonly scrollTop?: number;
  /** The route to which the user returns from the results of a search. */
  readonly searchedFrom?: string;
  /** The scroll position on the page of `searchedFrom`. */
  readonly searchedAt?: number;
}
