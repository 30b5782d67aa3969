import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { canEditFilters } from "../canEditFilters.ts";
import type { FilterChoice } from "../FilterChoice.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import {
  type ChosenMembers,
  createCollectionFilter,
  createMemberFilter,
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
  get isOffered(): boolean {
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
      canEditFilters(this.#dashboard)
    );
  }

  canSave({ filter }: FilterChoice): boolean {
    return this.isOffered && !filter.isDateFilter && !filter.isPriceFilter;
  }

  openNewCollection(): void {
    const page = new NewCollection(this.#app, this.#dashboard, this);
    this.filterPanel.panel.show(page);
    void page.load();
  }

  /** Opens the page on which the user can save the selected members of a filter as a collection. */
  async saveAsCollection(origin: FilterChoice): Promise<void> {
    const { filter, picker } = origin;
    const [whole] = (await this.filterPanel.findWhole((each) => each.isSameAs(filter))) ?? [];
    if (!whole) return;
    const { keyId, dimId = -1 } = whole;
    // If the filter is a collection, it doesn't contain the members. Use those that its page has listed.
    const { members } = filter.collection ? origin.passing : whole.passing;
    const passing = { ...origin.passing, members, isWhole: true } as const;
    await this.openSavePage({ keyId, dimId, title: picker.title, passing }, origin);
  }

  /**
   * Opens the page that asks for a folder and a name. `origin` is the filter in which the members were
   * selected.
   */
  async openSavePage(chosen: ChosenMembers, origin?: FilterChoice): Promise<void> {
    const { tree } = this;
    const isKnown = () => tree.findBranch(chosen.keyId, chosen.dimId) !== undefined;
    if (tree.isEmpty && !(await tree.load())) return;
    // By default, the tree only contains the keys that the dashboard uses. The members may belong to another
    // key.
    if (!isKnown() && !(await tree.load({ showsAll: true }))) return;
    this.filterPanel.panel.show(new SaveCollection(this.#app, this, chosen, origin));
  }

  /** Applies members as a filter without saving them as a collection. If that fails, they stay selected. */
  async applyMembers(chosen: ChosenMembers): Promise<void> {
    const { keyId, dimId } = chosen;
    const named = await this.#requestIdentifier({ keyId, dimId });
    if (!named.ok) return this.#app.connection.showFailure(named);
    const { add, choices, context, panel, undoAdd } = this.filterPanel;
    const filter = createMemberFilter(chosen, named.data, context);
    // Servers without `supports-webapi-calculate-collection-identifier` use the same identifier for all such
    // filters of one dimension. The new filter then replaces the previous one.
    const replaced = choices.find((each) => !each.isRemoved && each.filter.isSameAs(filter));
    const added = add(filter, replaced);
    await panel.apply();
    if (panel.isOpen) undoAdd(added, replaced);
  }

  /** Adds saved collections to the panel's list of filters, but doesn't apply them yet. */
  async applyCollections(collections: readonly NodeFields[], origin?: FilterChoice): Promise<void> {
    const { add, context, panel, showTab } = this.filterPanel;
    const chosen: Filter[] = [];
    for (const fields of collections) {
      const { keyId, dimId, categoryId, engineId: collectionId } = fields;
      const isOfDates = context.dateSetupId !== undefined;
      const named = isOfDates
        ? await this.#requestIdentifier({ keyId, dimId, categoryId, collectionId })
        : { ok: true as const, data: fields.identifier };
      if (!named.ok) return this.#app.connection.showFailure(named);
      // Some servers don't send `keyDimText`, which becomes the name of the filter.
      const { text = "" } = this.tree.findBranch(keyId, dimId ?? -1) ?? {};
      chosen.push(createCollectionFilter({ keyDimText: text, ...fields }, named.data, context));
    }
    // Load the members at once, because only this answer says whether the collection excludes them.
    for (const filter of chosen) void add(filter, origin).picker.load();
    panel.backToStart();
    showTab("available");
  }

  /**
   * Requests the server's identifier for a filter. If `data` is null, the server has no identifiers, and the
   * filter is identified by its ids.
   */
  async #requestIdentifier(of: object): Promise<Answer<unknown>> {
    const { closed, features } = this.#dashboard;
    if (!features.hasFeature("supports-webapi-calculate-collection-identifier")) {
      return { ok: true, data: null };
    }
    const { dateSetupId = null } = this.filterPanel.context;
    return this.#app.connection.requestService("api/filters/data-index", {
      json: { ...of, dateSetupId },
      isRepeatable: true,
      signal: closed,
    });
  }
}
