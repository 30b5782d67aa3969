import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { canEditWidgetFilters } from "../canEditWidgetFilters.ts";
import type { FilterEditor } from "../FilterEditor.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import {
  createCollectionFilter,
  createMemberFilter,
  type DimensionMembers,
} from "./collectionFilters.ts";
import { NewCollection } from "./saving/NewCollection.ts";
import { SaveCollection } from "./saving/SaveCollection.ts";
import { CollectionBrowser } from "./tree/CollectionBrowser.ts";
import type { NodeFields } from "./tree/CollectionNode.ts";
import { CollectionTree } from "./tree/CollectionTree.ts";

/** The part of the filter panel that shows, creates and applies collections. */
export class CollectionPages {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly filterPanel: FilterPanel;
  readonly tree: CollectionTree;
  /** The list of saved collections in the panel's first tab. */
  readonly browser: CollectionBrowser;

  constructor(app: App, dashboard: Dashboard, filterPanel: FilterPanel) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.filterPanel = filterPanel;
    this.tree = new CollectionTree(app);
    this.browser = new CollectionBrowser(app, this);
    observeFields(this);
  }

  /** Collections are only for users who may do more than view a dashboard. */
  get areCollectionsAvailable(): boolean {
    const { description, features } = this.#dashboard;
    const isAdvanced = description.isAdvancedViewer === true;
    return isAdvanced && features.hasFeature("privateCollections") && !this.filterPanel.isReadOnly;
  }

  /** Whether the user can choose to see all keys, not only those that the dashboard uses. */
  get canShowAllKeys(): boolean {
    const { description, features } = this.#dashboard;
    const isViewed = description.currentMode === "view";
    return (
      isViewed &&
      features.hasFeature("mobileShowAllCollectionsToggle") &&
      canEditWidgetFilters(this.#dashboard)
    );
  }

  canSaveAsCollection({ filter }: FilterEditor): boolean {
    return this.areCollectionsAvailable && !filter.isDateFilter && !filter.isPriceFilter;
  }

  openNewCollection(): void {
    const page = new NewCollection(this.#app, this.#dashboard, this);
    this.filterPanel.panel.openPage(page);
    void page.loadKeys();
  }

  /** Opens the page on which the user can save the selected members of a filter as a collection. */
  async openSavePageForFilter(origin: FilterEditor): Promise<void> {
    const { filter, picker } = origin;
    const [savedFilter] =
      (await this.filterPanel.loadFiltersToSave((each) => each.isSameAs(filter))) ?? [];
    if (!savedFilter) return;
    const { keyId, dimId = -1 } = savedFilter;
    // The filter of a saved collection doesn't contain the members. Use those that were loaded for the page
    // of the filter.
    const { members } = filter.collection ? origin.selection : savedFilter.selection;
    const selection = { ...origin.selection, members, isComplete: true } as const;
    await this.openSavePage({ keyId, dimId, title: picker.title, selection }, origin);
  }

  /**
   * Opens the page that asks for a folder and a name. `origin` is the filter in which the members were
   * selected.
   */
  async openSavePage(members: DimensionMembers, origin?: FilterEditor): Promise<void> {
    const { tree } = this;
    const isKnown = () => tree.findKeyOrDimension(members.keyId, members.dimId) !== undefined;
    if (tree.isEmpty && !(await tree.load())) return;
    // By default, the tree only contains the keys that the dashboard uses. If the members belong to another
    // key, load all keys.
    if (!isKnown() && !(await tree.load({ showsAllKeys: true }))) return;
    this.filterPanel.panel.openPage(new SaveCollection(this.#app, this, members, origin));
  }

  /** Applies members as a filter without saving them as a collection. If that fails, they stay selected. */
  async applyMembersAsFilter(members: DimensionMembers): Promise<void> {
    const { keyId, dimId } = members;
    const identifier = await this.#requestFilterIdentifier({ keyId, dimId });
    if (!identifier.ok) return this.#app.connection.showFailure(identifier);
    const { addFilter, editors, context, panel, undoAddFilter } = this.filterPanel;
    const filter = createMemberFilter(members, identifier.data, context);
    // On servers without `supports-webapi-calculate-collection-identifier`, a dashboard can't have two
    // filters for the same dimension, unless they use saved collections. The new filter then replaces the
    // existing one.
    const replaced = editors.find((each) => !each.isRemoved && each.filter.isSameAs(filter));
    const added = addFilter(filter, replaced);
    await panel.applyAndClose();
    if (panel.isOpen) undoAddFilter(added, replaced);
  }

  /** Adds saved collections to the panel's list of filters, but doesn't apply them yet. */
  async addCollectionFilters(
    collections: readonly NodeFields[],
    origin?: FilterEditor,
  ): Promise<void> {
    const { addFilter, context, panel, showTab } = this.filterPanel;
    const filters: Filter[] = [];
    for (const fields of collections) {
      const { keyId, dimId, categoryId, engineId: collectionId } = fields;
      const isOfDates = context.dateSetupId !== undefined;
      const identifier = isOfDates
        ? await this.#requestFilterIdentifier({ keyId, dimId, categoryId, collectionId })
        : { ok: true as const, data: fields.identifier };
      if (!identifier.ok) return this.#app.connection.showFailure(identifier);
      // Some servers don't send `keyDimText`. The filter then gets the name of its key or dimension.
      const { text = "" } = this.tree.findKeyOrDimension(keyId, dimId ?? -1) ?? {};
      filters.push(
        createCollectionFilter({ keyDimText: text, ...fields }, identifier.data, context),
      );
    }
    // Load the members now. Unlike the tree, this answer says whether the collection excludes them.
    for (const filter of filters) void addFilter(filter, origin).picker.load();
    panel.showFirstPage();
    showTab("available");
  }

  /**
   * Requests the server's identifier for a filter. `data` is null if the server has no identifiers. The key
   * and dimension then identify the filter.
   */
  async #requestFilterIdentifier(ids: object): Promise<Answer<unknown>> {
    const { closed, features } = this.#dashboard;
    if (!features.hasFeature("supports-webapi-calculate-collection-identifier")) {
      return { ok: true, data: null };
    }
    const { dateSetupId = null } = this.filterPanel.context;
    return this.#app.connection.requestService("api/filters/data-index", {
      json: { ...ids, dateSetupId },
      isRepeatable: true,
      signal: closed,
    });
  }
}
