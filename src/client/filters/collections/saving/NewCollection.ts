import { LatestRequest } from "../../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../../shared/core/observeFields.ts";
import type { PanelPage } from "../../../../shared/ui/panel/Panel.ts";
import type { App } from "../../../app/App.ts";
import type { Dashboard } from "../../../dashboard/Dashboard.ts";
import { CollectionMembers } from "../CollectionMembers.ts";
import type { CollectionPages } from "../CollectionPages.ts";
import { CollectionNode } from "../tree/CollectionNode.ts";
import { TreeNavigation } from "../tree/TreeNavigation.ts";
import { readKeyDimensions } from "./readKeyDimensions.ts";

/** The page on which the user selects the key or dimension for a new collection. */
export class NewCollection implements PanelPage {
  readonly name = "collectionsmemberdialog";
  readonly #dashboard: Dashboard;
  readonly #app: App;
  readonly #pages: CollectionPages;
  readonly #latestRequest = new LatestRequest();
  /** Whether the loaded tree contains all keys, not only those that the dashboard uses. */
  #areAllKeysLoaded = false;
  readonly navigation = new TreeNavigation(() => this.root);
  root = new CollectionNode();
  isLoading = false;
  failureMessage: string | undefined = undefined;
  showsAllKeys = false;

  constructor(app: App, dashboard: Dashboard, pages: CollectionPages) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#pages = pages;
    observeFields(this);
  }

  get canShowAllKeys(): boolean {
    return this.#pages.canShowAllKeys;
  }

  get backAction(): (() => void) | undefined {
    return this.navigation.backAction;
  }

  async loadKeys(): Promise<void> {
    const signal = this.#latestRequest.nextSignal();
    const { filterOwner, sendRequest } = this.#pages.filterPanel;
    const isViewed = this.#dashboard.description.currentMode === "view";
    const params = {
      filterWidgetId: null,
      widgetId: filterOwner.exploredWidgetId ?? filterOwner.widgetId ?? null,
      filteredRequested: true,
      searchParams: null,
      filterItem: null,
      filterGroupBy: true,
      returnAllSelected: true,
      startIndex: 0,
      useSelectedBys: isViewed && !this.showsAllKeys,
    };
    this.isLoading = true;
    const answer = await sendRequest(
      { action: "getKeyDimMembers", filterRetrievalParams: JSON.stringify(params) },
      signal,
    );
    if (signal.aborted) return;
    this.isLoading = false;
    this.failureMessage = answer.ok ? undefined : answer.message;
    const children = answer.ok ? readKeyDimensions(answer.data) : undefined;
    if (children) {
      this.root = new CollectionNode({ children });
      this.#areAllKeysLoaded = this.showsAllKeys;
    } else this.showsAllKeys = this.#areAllKeysLoaded;
  }

  setShowsAllKeys(showsAllKeys: boolean): Promise<void> {
    this.showsAllKeys = showsAllKeys;
    return this.loadKeys();
  }

  /** Opens the page with the members of a key or dimension. */
  openMembersPage(node: CollectionNode): void {
    const page = new CollectionMembers(this.#app, this.#pages, node);
    this.#pages.filterPanel.panel.openPage(page);
    void page.picker.load();
  }
}
