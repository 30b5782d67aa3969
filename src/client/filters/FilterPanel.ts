import { observeFields } from "../../shared/core/observeFields.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { Panel, type PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { FilterPanelLocations } from "../location/filters/FilterPanelLocations.ts";
import { loadAllSelectedMembers } from "../member-picker/loadAllSelectedMembers.ts";
import { belongsToDateSetup, type CompleteFilter, type Filter } from "../widgets/Filter.ts";
import type { Widget } from "../widgets/Widget.ts";
import { APPLY_FILTERS_FIELDS, applyFilters } from "./applyFilters.ts";
import { CollectionPages } from "./collections/CollectionPages.ts";
import {
  filterOwnerOf,
  filtersOfWidget,
  loadCompleteFilters,
  otherSelectionFields,
} from "./completeSelections.ts";
import { FilterEditor, type FilterEditorContext } from "./FilterEditor.ts";
import { FilterLocks } from "./global/FilterLocks.ts";
import type { FilterOwner } from "./memberLoaders.ts";
import { applySelectionSet } from "./saved/applySelectionSet.ts";
import { SavedSetsTab } from "./saved/SavedSetsTab.ts";
import {
  areFiltersReadOnly,
  isDashboardFilter,
  isWidgetFilter,
  selectionsToJson,
} from "./selections.ts";

/** Defines which filters the panel shows. By default, these are the filters of the whole dashboard. */
export interface FilterContext {
  readonly widget?: Widget;
  /** Shows only the filters of this date setup of the widget. */
  readonly dateSetupId?: string;
  /** A title above the filters, such as the name of the date setup. */
  readonly title?: string;
}

export type FilterTab = "collections" | "saved" | "available";

interface FilterGroup {
  readonly name: string;
  readonly label: string;
  readonly editors: readonly FilterEditor[];
}

/**
 * The panel in which the user changes filters. The dashboard keeps its own filters until the changes are
 * applied.
 */
export class FilterPanel implements PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly name = "filtersDialog";
  readonly context: FilterContext;
  readonly panel = new Panel(this);
  readonly #editorContext: FilterEditorContext;
  readonly collections: CollectionPages;
  readonly savedSetsTab: SavedSetsTab;
  /** Undefined if the user can't lock filters here, for example in the panel of a widget. */
  readonly locks: FilterLocks | undefined;
  /**
   * The locations that the user has selected for all dashboards. Undefined in the panel of a widget, or if
   * the server doesn't support locations.
   */
  readonly locations: FilterPanelLocations | undefined;
  editors: readonly FilterEditor[];
  tab: FilterTab = "available";

  constructor(app: App, dashboard: Dashboard, context: FilterContext = {}) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.context = context;
    const { features, texts } = dashboard;
    const { isReadOnly } = this;
    const findOwner = () => this.filterOwner;
    this.#editorContext = { texts, features, isReadOnly, sendRequest: this.sendRequest, findOwner };
    this.editors = this.#appliedFilters.map(
      (filter) => new FilterEditor(filter, this.#editorContext),
    );
    this.collections = new CollectionPages(app, dashboard, this);
    this.savedSetsTab = new SavedSetsTab(app, this.loadFiltersToSave);
    const { global } = app.filters;
    const canLock = global.isSupported && !isReadOnly && !context.widget;
    this.locks = canLock ? new FilterLocks(global, this) : undefined;
    // Load the locked filters, because the user may have locked others on another device. Applying the
    // changes here must not unlock them.
    if (canLock) void global.load();
    this.locations = context.widget
      ? undefined
      : app.locations.createFilterPanelLocations(dashboard);
    observeFields(this, { sendRequest: false, loadFiltersToSave: false });
  }

  get isReadOnly(): boolean {
    return areFiltersReadOnly(this.#dashboard);
  }

  get tabs(): readonly FilterTab[] {
    const canLoad = !this.isReadOnly && !this.context.widget;
    return [
      ...(this.collections.areCollectionsAvailable ? ["collections" as const] : []),
      ...(canLoad ? ["saved" as const] : []),
      "available",
    ];
  }

  get isChanged(): boolean {
    return this.#hasChanges || this.savedSetsTab.selectedSet !== undefined;
  }

  /** If the user has only selected a saved set, a tap beside the panel doesn't load it. Only "Apply" does. */
  get changesOnDismiss(): NonNullable<PanelPage["changesOnDismiss"]> {
    if (this.savedSetsTab.newName !== undefined) return this.#finishRenaming;
    return this.#hasChanges ? "apply" : "drop";
  }

  /** While the user is renaming a saved set, a tap beside the panel only finishes the renaming. */
  readonly #finishRenaming = async (): Promise<boolean> => {
    this.savedSetsTab.selectOrClear();
    return false;
  };

  closeInnerPart(cause: "apply" | "cancel"): boolean {
    if (cause === "apply" || this.savedSetsTab.newName === undefined) return false;
    this.savedSetsTab.setNewName(undefined);
    return true;
  }

  get backAction(): (() => void) | undefined {
    if (this.tab !== "collections") return undefined;
    const { header, searchResults, backAction } = this.collections.browser;
    return searchResults ? header.clearSearch : backAction;
  }

  get canSaveFilterSet(): boolean {
    const hasFilters = this.editors.length > 0 && this.context.dateSetupId === undefined;
    return hasFilters && this.tab === "available" && !this.isReadOnly;
  }

  get filterGroups(): readonly FilterGroup[] {
    const shown = this.editors.filter(({ isRemoved }) => !isRemoved);
    const names = [...new Set(shown.map(({ filter }) => filter.group))].sort();
    return names.map((name) => ({
      name,
      label: resolveGroupLabel(name, this.#dashboard.texts),
      editors: shown.filter(({ filter }) => filter.group === name),
    }));
  }

  showTab(tab: FilterTab): void {
    this.tab = tab;
    this.savedSetsTab.selectOrClear();
    if (tab === "collections") void this.collections.browser.resetTab();
  }

  openFilter(editor: FilterEditor): void {
    editor.resetAndLoadMembers();
    this.panel.openPage(editor);
  }

  removeOpenFilter(editor: FilterEditor): void {
    editor.removeFromDashboard();
    this.panel.showPreviousPage();
  }

  /**
   * Adds a filter to the list, but doesn't apply it yet. `origin` is the filter in which the user has
   * selected the members. If `origin` was only added for these members, the new filter replaces it.
   * Otherwise, the user's changes in `origin` are discarded.
   */
  addFilter(filter: Filter, origin?: FilterEditor): FilterEditor {
    const isKnown = (editor: FilterEditor) => editor.filter.isSameAs(filter);
    const known = filter.collection && this.editors.find(isKnown);
    if (known) known.isRemoved = false;
    const added = known ?? new FilterEditor(filter, this.#editorContext, true);
    const isReplaced = origin?.filter.type === "tempCollection";
    if (isReplaced) origin.removeFromDashboard();
    // In a filter for a saved collection, the user can only exclude or include all members. Keep that change.
    else if (!origin?.filter.collection) origin?.discardChanges();
    if (known) return known;
    const place = isReplaced ? this.editors.indexOf(origin) : this.editors.length;
    this.editors = this.editors.toSpliced(place, 0, added);
    return added;
  }

  /**
   * Reverts `addFilter` for a filter that could not be applied. If `addFilter` has removed `origin` from the
   * list, adds it again.
   */
  undoAddFilter(editor: FilterEditor, origin?: FilterEditor): void {
    this.editors = this.editors.filter((each) => each !== editor);
    if (origin) origin.isRemoved = false;
  }

  async apply(): Promise<boolean> {
    if (!(await this.savedSetsTab.finishRenaming())) return false;
    const collectionsToInclude = this.editors
      .filter(({ needsInclusionRequest }) => needsInclusionRequest)
      .map(({ filter }) => filter);
    if (collectionsToInclude.length === 0) return this.#applyChanges();
    const { mask, texts } = this.#app;
    const applied = this.#applyChanges().then(
      (isDone) => isDone && this.#requestMemberInclusion(collectionsToInclude),
    );
    return mask.showUntil(applied, texts.LOADING);
  }

  /**
   * Sends a second request for new collections that were saved as excluding their members, although the user
   * wants to include them. Servers ignore this setting in the request that adds the collection.
   */
  async #requestMemberInclusion(collections: readonly Filter[]): Promise<boolean> {
    if (this.#dashboard.closed.aborted) return false;
    this.editors = this.#appliedFilters.map(
      (filter) => new FilterEditor(filter, this.#editorContext),
    );
    for (const editor of this.editors) {
      if (collections.some((filter) => filter.isSameAs(editor.filter))) editor.setExcluded(false);
    }
    this.savedSetsTab.selectOrClear();
    this.panel.showFirstPage();
    return this.#applyChanges();
  }

  async #applyChanges(): Promise<boolean> {
    const { widget } = this.context;
    if (widget) return this.#applyToWidget(widget);
    const filters = await this.#loadEditedFilters(this.#appliedFilters);
    if (!filters) return false;
    const { selectedSet } = this.savedSetsTab;
    if (!selectedSet) return this.#applyToDashboard(filters);
    const set = await this.#app.filters.savedSets.load(selectedSet);
    if (!set || this.#dashboard.closed.aborted) return false;
    return this.#applyToDashboard(applySelectionSet(filters, set, this.#dashboard.features));
  }

  /**
   * Returns the filters with the user's changes and all selected members, so that they can be saved. With
   * `predicate`, returns only some of the filters. Returns undefined if the server doesn't list all members.
   */
  readonly loadFiltersToSave = async (
    predicate: (filter: Filter) => boolean = () => true,
  ): Promise<readonly CompleteFilter[] | undefined> => {
    const filters = await this.#loadEditedFilters(
      this.#appliedFilters.filter(predicate),
      predicate,
    );
    return filters && loadCompleteFilters(this.#app, this.#dashboard, filters, this.context.widget);
  };

  /**
   * Returns the filters with the user's changes. First loads members that are missing in a changed selection,
   * and returns undefined if that fails.
   */
  async #loadEditedFilters(
    filters: readonly Filter[],
    predicate: (filter: Filter) => boolean = () => true,
  ): Promise<readonly Filter[] | undefined> {
    const changed = this.editors.filter(({ filter, isChanged }) => isChanged && predicate(filter));
    const partial = changed.filter(({ isSelectionPartial }) => isSelectionPartial);
    const isComplete = await loadAllSelectedMembers(
      this.#app,
      partial.map(({ picker }) => picker),
    );
    return isComplete ? this.#withChanges(filters, changed) : undefined;
  }

  #applyToDashboard(filters: readonly Filter[]): Promise<boolean> {
    const request = () => applyFilters(this.#app.filters.global, this.#dashboard, filters);
    return this.locations?.applyWithFilters(request) ?? request();
  }

  async #applyToWidget(widget: Widget): Promise<boolean> {
    const { dateSetupId = null } = this.context;
    // The request replaces all filters of the widget, so it must also contain those that the panel doesn't
    // list.
    const own = await this.#loadEditedFilters(this.#filtersOf(widget).filter(isWidgetFilter));
    const filters = own && (await loadCompleteFilters(this.#app, this.#dashboard, own, widget));
    if (!filters || this.#dashboard.closed.aborted) return false;
    const widgetFilters = selectionsToJson(filters, this.#dashboard.features);
    return this.#dashboard.update(widget, {
      downLevel: { widgetFilters, dateSetupId },
      fields: APPLY_FILTERS_FIELDS,
      affectsOtherWidgets: true,
    });
  }

  get #hasChanges(): boolean {
    return this.locations?.isChanged || this.editors.some(({ isChanged }) => isChanged);
  }

  /** The filters with the user's changes, which may not be applied yet. */
  get editedFilters(): readonly Filter[] {
    return this.#withChanges(this.#appliedFilters, this.editors);
  }

  /**
   * Read the filters from the dashboard each time, because an answer may have changed them since the panel
   * opened.
   */
  get #appliedFilters(): readonly Filter[] {
    const { widget, dateSetupId } = this.context;
    if (!widget) return this.#dashboard.filters.filter(isDashboardFilter);
    const own = this.#filtersOf(widget);
    if (dateSetupId === undefined) return own.filter(({ group }) => WIDGET_GROUPS.includes(group));
    return own.filter((each) => belongsToDateSetup(each, dateSetupId));
  }

  #filtersOf(widget: Widget): readonly Filter[] {
    return filtersOfWidget(this.#dashboard, this.#dashboard.findCurrentWidget(widget));
  }

  get filterOwner(): FilterOwner {
    return filterOwnerOf(this.#dashboard, this.context.widget);
  }

  #withChanges(filters: readonly Filter[], editors: readonly FilterEditor[]): readonly Filter[] {
    const changed = editors.filter(({ isChanged }) => isChanged);
    const edited = filters.flatMap((filter) => {
      const editor = changed.find((each) => !each.isNew && each.filter.isSameAs(filter));
      return editor ? editor.editedVersionOf(filter) : [filter];
    });
    const added = changed.filter(({ isNew }) => isNew);
    return [
      ...edited,
      ...added.flatMap((addedEditor) => addedEditor.editedVersionOf(addedEditor.filter)),
    ];
  }

  /**
   * Sends a request about the members of a filter. Adds the current selections in all filters, because the
   * members of one can depend on the others.
   */
  readonly sendRequest = (
    fields: RequestFields,
    signal: AbortSignal,
    currentEditor?: FilterEditor,
  ): Promise<Answer<unknown>> => {
    const { closed } = this.#dashboard;
    // Leave out the user's changes to the current filter until the server has listed its selected members.
    // Otherwise, the server would list the changed selection. But always send a collection, because the
    // server only lists the members of collections in the request.
    const known = this.editors.filter(
      (each) =>
        each !== currentEditor ||
        currentEditor.filter.collection ||
        !currentEditor.picker.selection.isPartial,
    );
    const filters = this.#withChanges(this.#appliedFilters, known);
    const others = otherSelectionFields(
      this.#dashboard,
      currentEditor?.filter,
      this.context.widget,
      filters,
    );
    return this.#dashboard.requests.send(
      { resource: "dashboard", ...fields, ...others },
      { mask: false, isRepeatable: true, signal: AbortSignal.any([signal, closed]) },
    );
  };
}

/** The groups of filters that the panel of a widget lists. */
const WIDGET_GROUPS = ["widget", "widgetLinking"];

function resolveGroupLabel(group: string, texts: Texts): string {
  const labels: { readonly [group: string]: string } = {
    breadcrumb: texts.DOWNLEVELS,
    widget: texts.WIDGET_FILTERS,
    workspace: texts.WORKSPACE_FILTERS,
    includedFilters: texts.INCLUDED_FILTERS,
    widgetLinking: texts.WIDGET_LINK_FILTERS,
    date: texts.IDS_ST_DATE_RANGE,
  };
  return labels[group] ?? group;
}
