import { compareStructural } from "mobx";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { FilterUpdateProxy } from "../dynamic-filters/FilterHost.ts";
import { type FilterItem, isSameFilter } from "../dynamic-filters/filterItems.ts";
import { makeFilterUpdateProxy } from "../dynamic-filters/makeFilterUpdateProxy.ts";
import { openChildDialog } from "../host/dialogs.ts";
import type { WidgetId } from "../host/HostApi.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { isInMode, mainPanel } from "../host/page.ts";
import { addressOf, requestObject } from "../host/request.ts";
import { getResourceText } from "../text/pageTexts.ts";
import { removeEmphasisTags } from "../text/removeEmphasisTags.ts";
import { Exchange } from "../window/Exchange.ts";

/** What the host page provides for the dialog. */
export interface RecipientFiltersHost {
  readonly hostContainer: HostWindow;
  readonly initialFilterItemsArray?: readonly FilterItem[] | null;
  /** Gets all filters. May return a promise. If that rejects, the dialog stays open and shows the reason. */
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
  readonly exchange = new Exchange();
  items: readonly FilterItem[];
  /** The filters that the user has just added or changed in a dialog of the page. */
  lastChanged: readonly FilterItem[] = [];

  constructor(host: RecipientFiltersHost) {
    this.host = host;
    this.items = host.initialFilterItemsArray ?? [];
    observeFields(this);
  }

  /** Sorted by dimension, and then by name. */
  get sorted(): readonly FilterItem[] {
    const compare = (one: unknown, other: unknown) =>
      String(one ?? "").localeCompare(String(other ?? ""));
    return this.items.toSorted(
      (one, other) =>
        compare(one.keyDimensionGroupText, other.keyDimensionGroupText) ||
        compare(nameOf(one), nameOf(other)),
    );
  }

  /** Keeps the filter, but lets all members pass. */
  clear(item: FilterItem): void {
    this.#replace(item, { ...item, members: [], memberHostCodes: [], isExclude: false });
  }

  remove(item: FilterItem): void {
    this.#replace(item);
  }

  async apply(): Promise<boolean> {
    return this.exchange.save(async () => this.host.filterItemsCallback([...this.items]));
  }

  /** Opens a dynamic filter in its builder, and any other filter in the dialog for members. */
  async open(item: FilterItem): Promise<void> {
    const { filterTreeFilter: rules, dateSetupId } = item;
    if (!rules) return this.#openMembers(item);
    if (!rules.filterId) {
      const unsaved = { ...rules, dateSetupId, criteria: rules.criteriaFormula };
      return this.#openBuilder(unsaved);
    }
    const stored = await this.exchange.readWhenReady((signal) => fetchRules(rules, signal));
    if (stored) this.#openBuilder(stored);
  }

  createFilter(): void {
    this.#openMembers();
  }

  loadCollection(): void {
    const { widgetId, hideApplyAfterSave, hidePrivatesInCollectionTree } = this.host;
    this.#openChildDialog({
      type: "collectionsdialog",
      allowLocalCollections: false,
      filterItem: null,
      hideApplyAfterSave,
      hidePrivatesInCollectionTree,
      giveMeSimple: true,
      setIncludeInDynamicFilters: this.#makeUpdateProxy().setFilters,
      disableServerDynamicFilters: false,
      selectedNodes: [...this.items],
      useSelectedBys: false,
      widgetId,
      copyWidgetSelections: false,
      returnAllKeyDims: true,
    });
  }

  #openMembers(item?: FilterItem): void {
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
      disableSave: !isInMode("isBuilder") && !isInMode("isAdvancedViewer"),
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
      filterUpdateProxy: this.#makeUpdateProxy(item),
    });
  }

  #openChildDialog(configuration: Parameters<typeof openChildDialog>[1]): void {
    const { hostContainer } = this.host;
    openChildDialog(hostContainer, configuration, hostContainer.getEl?.(), null, "body");
  }

  #openBuilder(existingDynamicFilter: object): void {
    const { widgetId, dashboardId } = this.host;
    const type = "dynamicfilterbuilderdialog";
    const about = { hideApplyAfterSave: true, widgetId, dashboardId, existingDynamicFilter };
    openChildDialog(mainPanel(), { type, ...about }, null, "tl-tr?");
  }

  /**
   * Creates the object to which the page's dialogs pass the user's choices. A dialog that was opened for one
   * filter always changes this filter.
   */
  #makeUpdateProxy(opened?: FilterItem): FilterUpdateProxy {
    let edited = opened;
    return makeFilterUpdateProxy({
      setFilters: (given) => {
        const others = this.items.filter((item) => item !== edited);
        const isKnown = (item: FilterItem) =>
          others.some((other) => compareStructural(other, item));
        // Some pages pass all filters, including unchanged ones. The strict sample viewer does so, too.
        const changes = given.length > 1 ? given.filter((item) => !isKnown(item)) : given;
        const isNew = (item: FilterItem) => !others.some((other) => isSameFilter(other, item));
        const changed = changes.find(isNew) ?? changes[0];
        for (const item of changes) this.#applyFilter(item, item === changed ? edited : undefined);
        if (edited) edited = changed ?? edited;
        this.lastChanged = changes.filter((item) => this.items.includes(item));
      },
      setDynamicDateSetup: () => undefined,
    });
  }

  /**
   * Adds a filter, or replaces its previous version. If the user has deselected the filter, it is removed.
   */
  #applyFilter(given: FilterItem, edited?: FilterItem): void {
    const before =
      this.items.find((item) => item === edited) ??
      this.items.find((item) => isSameFilter(item, given));
    const taken = given.selected === false ? [] : [given];
    if (before) this.#replace(before, ...taken);
    else this.items = [...this.items, ...taken];
  }

  #replace(item: FilterItem, ...others: readonly FilterItem[]): void {
    this.items = this.items.flatMap((each) => (each === item ? others : each));
    this.lastChanged = [];
  }
}

/** Returns the name for the user, without markup. */
export function nameOf({ name, collection }: FilterItem): string {
  return removeEmphasisTags(String(name || collection?.name || ""));
}

function fetchRules(
  { categoryId, filterId }: { categoryId?: unknown; filterId?: unknown },
  signal: AbortSignal,
) {
  const path = ["api", "filters", "get", "dynamic", String(categoryId), String(filterId)];
  return requestObject(`${addressOf(...path)}/`, { signal });
}
