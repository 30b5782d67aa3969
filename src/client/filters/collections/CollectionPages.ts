import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { canEditFilters } from "../canEditFilters.ts";
import type { FilterChoice } from "../FilterChoice.ts";
import type { FilterPanel } from "../FilterPanel.ts";
import { type ChosenMembers, filterOfCollection, filterOfMembers } from "./collectionFilters.ts";
import { NewCollection } from "./saving/NewCollection.ts";
import { SaveCollection } from "./saving/SaveCollection.ts";
import { CollectionBrowser } from "./tree/CollectionBrowser.ts";
import type { NodeFields } from "./tree/CollectionNode.ts";
import { CollectionTree } from "./tree/CollectionTree.ts";

/** All that the panel of filters offers for collections of members. */
export class CollectionPages {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly filterPanel: FilterPanel;
  readonly tree: CollectionTree;
  /** What the tab shows. */
  readonly browser: CollectionBrowser;

  constructor(app: App, dashboard: Dashboard, filterPanel: FilterPanel) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.filterPanel = filterPanel;
    this.tree = new CollectionTree(app);
    this.browser = new CollectionBrowser(app, this);
    observeFields(this);
  }

  /** Only those who may do more with a dashboard than look at it have collections. */
  get isOffered(): boolean {
    const { description, features } = this.#dashboard;
    const isAdvanced = description.isAdvancedViewer === true;
    return isAdvanced && features.hasFeature("privateCollections") && !this.filterPanel.isReadOnly;
  }

  /** Whether the members of all keys can be listed, in place of those that the dashboard is about. */
  get canShowShowAllForCollections(): boolean {
    const { description, features } = this.#dashboard;
    const isViewed = description.currentMode === "view";
    return (
      isViewed &&
      features.hasFeature("mobileShowAllCollectionsToggle") &&
      canEditFilters(this.#dashboard)
    );
  }

  /** Whether what is chosen in a filter can be kept. */
  canSave({ filter }: FilterChoice): boolean {
    return this.isOffered && !filter.isOfDates && !filter.isOfPrices;
  }

  /** Begins a new collection. */
  create(): void {
    const page = new NewCollection(this.#app, this.#dashboard, this);
    this.filterPanel.panel.show(page);
    void page.load();
  }

  /** Keeps the members of a filter under a name. */
  async saveFilter(origin: FilterChoice): Promise<void> {
    const { filter, picker } = origin;
    const [whole] = (await this.filterPanel.findWhole((each) => each.isSameAs(filter))) ?? [];
    if (!whole) return;
    const { keyId, dimId = -1 } = whole;
    // A filter by a collection holds none of its members: they stand on its page.
    const { members } = filter.collection ? origin.passing : whole.passing;
    const passing = { ...origin.passing, members, isWhole: true } as const;
    await this.save({ keyId, dimId, title: picker.title, passing }, origin);
  }

  /** Asks where to keep members, and under which name. `origin` is the filter that they come from. */
  async save(chosen: ChosenMembers, origin?: FilterChoice): Promise<void> {
    const { tree } = this;
    const isKnown = () => tree.findBranch(chosen.keyId, chosen.dimId) !== undefined;
    if (tree.isEmpty && !(await tree.load())) return;
    // The members may be of what no widget of the dashboard is about.
    if (!isKnown() && !(await tree.load({ showsAll: true }))) return;
    this.filterPanel.panel.show(new SaveCollection(this.#app, this, chosen, origin));
  }

  /** Filters by members that have no name. They stay chosen where that fails. */
  async applyMembers(chosen: ChosenMembers): Promise<void> {
    const { keyId, dimId } = chosen;
    const named = await this.#askForIdentifier({ keyId, dimId });
    if (!named.ok) return this.#app.connection.showFailure(named);
    const { add, choices, context, panel, withdraw } = this.filterPanel;
    const filter = filterOfMembers(chosen, named.data, context);
    // Without `supports-webapi-calculate-collection-identifier`, all such filters of one dimension have
    // the same name. Then the last one counts.
    const replaced = choices.find((each) => !each.isRemoved && each.filter.isSameAs(filter));
    const added = add(filter, replaced);
    await panel.apply();
    if (panel.isOpen) withdraw(added, replaced);
  }

  /** Lists saved collections among the filters, where they wait to be applied. */
  async applySaved(collections: readonly NodeFields[], origin?: FilterChoice): Promise<void> {
    const { add, context, panel, showTab } = this.filterPanel;
    const chosen: Filter[] = [];
    for (const fields of collections) {
      const { keyId, dimId, categoryId, engineId: collectionId } = fields;
      const isOfDates = context.dateSetupId !== undefined;
      const named = isOfDates
        ? await this.#askForIdentifier({ keyId, dimId, categoryId, collectionId })
        : { ok: true as const, data: fields.identifier };
      if (!named.ok) return this.#app.connection.showFailure(named);
      // What its filter is to be called, not all servers say.
      const { text = "" } = this.tree.findBranch(keyId, dimId ?? -1) ?? {};
      chosen.push(filterOfCollection({ keyDimText: text, ...fields }, named.data, context));
    }
    // Only with its members, a collection tells whether it leaves them out.
    for (const filter of chosen) void add(filter, origin).picker.load();
    panel.backToStart();
    showTab("available");
  }

  /** The server's name for what is chosen; without one, the ids tell. */
  async #askForIdentifier(of: object): Promise<Answer<unknown>> {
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
