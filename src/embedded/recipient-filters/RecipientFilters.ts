import { compareStructural } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import { createFilterUpdateProxy } from "../dynamic-filters/createFilterUpdateProxy.ts";
import type { FilterUpdateProxy } from "../dynamic-filters/FilterHost.ts";
import { type FilterItem, referToSameFilter } from "../dynamic-filters/filterItems.ts";
import { openChildDialog } from "../host/dialogs.ts";
import type { WidgetId } from "../host/HostApi.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { getMainPanel, isPageInMode } from "../host/page.ts";
import { buildServerAddress, requestObject } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { removeEmphasisTags } from "../text/removeEmphasisTags.ts";
import { DialogExchange } from "../window/DialogExchange.ts";

/** What the host page provides for the dialog. */
export interface RecipientFiltersHost {
  readonly hostContainer: HostWindow;
  readonly initialFilterItemsArray?: readonly FilterItem[] | null;
  /**
   * Called with all filters when the user applies them. May return a promise. If that rejects, the dialog
   * stays open and shows the reason.
   */
  readonly filterItemsCallback: (items: readonly FilterItem[]) => unknown;
  readonly widgetId?: WidgetId | null;
  readonly dashboardId?: unknown;
  readonly hideApplyAfterSave?: boolean;
  readonly hidePrivatesInCollectionTree?: boolean;
}

/**
 * The filters of a recipient: members, saved collections and dynamic filters. The page gets them when the
 * user applies them.
 */
export class RecipientFilters {
  host: RecipientFiltersHost;
  readonly exchange = new DialogExchange();
  items: readonly FilterItem[];
  /** The filters that the user has just added or changed in a dialog of the page. */
  lastChangedItems: readonly FilterItem[] = [];

  constructor(host: RecipientFiltersHost) {
    this.host = host;
    this.items = host.initialFilterItemsArray ?? [];
    observeFields(this);
  }

  /** Sorted by dimension, and then by name. */
  get sortedItems(): readonly FilterItem[] {
    const compare = (one: unknown, other: unknown) =>
      String(one ?? "").localeCompare(String(other ?? ""));
    return this.items.toSorted(
      (one, other) =>
        compare(one.keyDimensionGroupText, other.keyDimensionGroupText) ||
        compare(filterNameOf(one), filterNameOf(other)),
    );
  }

  /** Keeps the filter, but lets all members pass. */
  clearMembers(item: FilterItem): void {
    this.#replaceItem(item, { ...item, members: [], memberHostCodes: [], isExclude: false });
  }

  remove(item: FilterItem): void {
    this.#replaceItem(item);
  }

  async apply(): Promise<boolean> {
    return this.exchange.save(async () => this.host.filterItemsCallback([...this.items]));
  }

  /** Opens a dynamic filter in its builder, and any other filter in the dialog for members. */
  async openFilterDialog(item: FilterItem): Promise<void> {
    const { filterTreeFilter: rules, dateSetupId } = item;
    if (!rules) return this.#openMembersDialog(item);
    if (!rules.filterId) {
      const unsaved = { ...rules, dateSetupId, criteria: rules.criteriaFormula };
      return this.#openFilterBuilder(unsaved);
    }
    const stored = await this.exchange.loadMoreWhenReady((signal) =>
      fetchDynamicFilter(rules, signal),
    );
    if (stored) this.#openFilterBuilder(stored);
  }

  openNewFilterDialog(): void {
    this.#openMembersDialog();
  }

  openCollectionsDialog(): void {
    const { widgetId, hideApplyAfterSave, hidePrivatesInCollectionTree } = this.host;
    this.#openChildDialog({
      type: "collectionsdialog",
      allowLocalCollections: false,
      filterItem: null,
      hideApplyAfterSave,
      hidePrivatesInCollectionTree,
      giveMeSimple: true,
      setIncludeInDynamicFilters: this.#createUpdateProxy().setFilters,
      disableServerDynamicFilters: false,
      selectedNodes: [...this.items],
      useSelectedBys: false,
      widgetId,
      copyWidgetSelections: false,
      returnAllKeyDims: true,
    });
  }

  #openMembersDialog(item?: FilterItem): void {
    this.#openChildDialog({
      type: "membersdialog",
      filterItem: item ?? null,
      hideApplyAfterSave: this.host.hideApplyAfterSave,
      disableApply: Boolean(item?.collection),
      allowLocalCollections: false,
      applyToWorkspaceByDefault: false,
      isNewCollection: true,
      readOnly: false,
      useFilterItemSelections: true,
      disableSave: !isPageInMode("isBuilder") && !isPageInMode("isAdvancedViewer"),
      includeEquivOption: false,
      includeDateOption: false,
      widgetId: null,
      showSingleApplyButton: true,
      applyButtonText: getResourceText("IDS_BTN_APPLY_A"),
      useSelectedBys: false,
      filterItems: [...this.items],
      addEquivAndDate: false,
      applyNewCollectionOnCreation: false,
      isCollectionSelected: false,
      isPortalWidget: false,
      filterUpdateProxy: this.#createUpdateProxy(item),
    });
  }

  #openChildDialog(configuration: Parameters<typeof openChildDialog>[1]): void {
    const { hostContainer } = this.host;
    openChildDialog(hostContainer, configuration, hostContainer.getEl?.(), null, "body");
  }

  #openFilterBuilder(existingDynamicFilter: object): void {
    const { widgetId, dashboardId } = this.host;
    const type = "dynamicfilterbuilderdialog";
    const about = { hideApplyAfterSave: true, widgetId, dashboardId, existingDynamicFilter };
    openChildDialog(getMainPanel(), { type, ...about }, null, "tl-tr?");
  }

  /**
   * Creates the object to which the page's dialogs pass the user's choices. A dialog that was opened for one
   * filter always changes this filter.
   */
  #createUpdateProxy(opened?: FilterItem): FilterUpdateProxy {
    let edited = opened;
    return createFilterUpdateProxy({
      setFilters: (returnedItems) => {
        const others = this.items.filter((item) => item !== edited);
        const isKnown = (item: FilterItem) =>
          others.some((other) => compareStructural(other, item));
        // Some pages pass all filters, including unchanged ones. The strict sample viewer does so, too.
        const changes =
          returnedItems.length > 1 ? returnedItems.filter((item) => !isKnown(item)) : returnedItems;
        const isNew = (item: FilterItem) => !others.some((other) => referToSameFilter(other, item));
        const changed = changes.find(isNew) ?? changes[0];
        for (const item of changes) this.#updateFilter(item, item === changed ? edited : undefined);
        if (edited) edited = changed ?? edited;
        this.lastChangedItems = changes.filter((item) => this.items.includes(item));
      },
      setDynamicDateSetup: () => undefined,
    });
  }

  /**
   * Adds a filter, or replaces its previous version. If the user has deselected the filter, it is removed.
   */
  #updateFilter(changed: FilterItem, editedItem?: FilterItem): void {
    const previous =
      this.items.find((item) => item === editedItem) ??
      this.items.find((item) => referToSameFilter(item, changed));
    const replacement = changed.selected === false ? [] : [changed];
    if (previous) this.#replaceItem(previous, ...replacement);
    else this.items = [...this.items, ...replacement];
  }

  #replaceItem(item: FilterItem, ...replacements: readonly FilterItem[]): void {
    this.items = this.items.flatMap((each) => (each === item ? replacements : each));
    this.lastChangedItems = [];
  }
}

/** Returns the name for the user, without markup. */
export function filterNameOf({ name, collection }: FilterItem): string {
  return removeEmphasisTags(String(name || collection?.name || ""));
}

function fetchDynamicFilter(
  { categoryId, filterId }: { categoryId?: unknown; filterId?: unknown },
  signal: AbortSignal,
) {
  const path = ["api", "filters", "get", "dynamic", String(categoryId), String(filterId)];
  return requestObject(`${buildServerAddress(...path)}/`, { signal });
}
