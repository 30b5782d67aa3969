import { observeFields } from "../../shared/core/observeFields.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { Panel, type PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { PlacesInFilters } from "../location/filters/PlacesInFilters.ts";
import { loadAllChosenMembers } from "../member-picker/loadAllChosenMembers.ts";
import { type Filter, isOfDateSetup, type WholeFilter } from "../widgets/Filter.ts";
import type { Widget } from "../widgets/Widget.ts";
import { APPLY_FILTERS_FIELDS, applyFilters } from "./applyFilters.ts";
import type { FilterOwner } from "./askForMembers.ts";
import { CollectionPages } from "./collections/CollectionPages.ts";
import { FilterChoice, type FilterChoiceContext } from "./FilterChoice.ts";
import { FilterLocks } from "./global/FilterLocks.ts";
import { applySelectionSet } from "./saved/applySelectionSet.ts";
import { SavedSetsTab } from "./saved/SavedSetsTab.ts";
import {
  areFiltersReadOnly,
  isDashboardFilter,
  isWidgetFilter,
  writeSelections,
} from "./selections.ts";
import {
  filterOwnerOf,
  filtersOfWidget,
  loadWholeFilters,
  otherFilterFields,
} from "./wholeChoices.ts";

/** Defines which filters the panel shows. By default, these are the filters of the whole dashboard. */
export interface FilterContext {
  readonly widget?: Widget;
  /** Shows only the filters of this date setup of the widget. */
  readonly dateSetupId?: string;
  /** A title above the filters, such as the name of the date setup. */
  readonly title?: string;
}

export type FilterTab = "collections" | "saved" | "available";

interface Group {
  readonly name: string;
  readonly label: string;
  readonly choices: readonly FilterChoice[];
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
  readonly #setting: FilterChoiceContext;
  readonly collections: CollectionPages;
  readonly saved: SavedSetsTab;
  /** Undefined if the user can't lock filters here, for example in the panel of a widget. */
  readonly locks: FilterLocks | undefined;
  /**
   * The locations that the user has selected for all dashboards. Undefined in the panel of a widget, or if
   * the server doesn't support locations.
   */
  readonly places: PlacesInFilters | undefined;
  choices: readonly FilterChoice[];
  tab: FilterTab = "available";

  constructor(app: App, dashboard: Dashboard, context: FilterContext = {}) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.context = context;
    const { features, texts } = dashboard;
    const { isReadOnly } = this;
    const findOwner = () => this.place;
    this.#setting = { texts, features, isReadOnly, ask: this.ask, findOwner };
    this.choices = this.#filters.map((filter) => new FilterChoice(filter, this.#setting));
    this.collections = new CollectionPages(app, dashboard, this);
    this.saved = new SavedSetsTab(app, this.findWhole);
    const { global } = app.filters;
    const canLock = global.isOffered && !isReadOnly && !context.widget;
    this.locks = canLock ? new FilterLocks(global, this) : undefined;
    // The user may have locked other filters on another device. Applying the changes here must not unlock
    // them.
    if (canLock) void global.load();
    this.places = context.widget ? undefined : app.locations.createPlacesInFilters(dashboard);
    observeFields(this, { ask: false, findWhole: false });
  }

  get isReadOnly(): boolean {
    return areFiltersReadOnly(this.#dashboard);
  }

  get tabs(): readonly FilterTab[] {
    const canLoad = !this.isReadOnly && !this.context.widget;
    return [
      ...(this.collections.isOffered ? ["collections" as const] : []),
      ...(canLoad ? ["saved" as const] : []),
      "available",
    ];
  }

  get isChanged(): boolean {
    return this.#hasChanges || this.saved.chosen !== undefined;
  }

  /** If the user has only selected a saved set, a tap beside the panel doesn't load it. Only "Apply" does. */
  get onDismiss(): NonNullable<PanelPage["onDismiss"]> {
    if (this.saved.newName !== undefined) return this.#finishRenaming;
    return this.#hasChanges ? "apply" : "drop";
  }

  /** While the user is renaming a saved set, a tap beside the panel only finishes the renaming. */
  readonly #finishRenaming = async (): Promise<boolean> => {
    this.saved.choose();
    return false;
  };

  closeInnerPart(cause: "apply" | "cancel"): boolean {
    if (cause === "apply" || this.saved.newName === undefined) return false;
    this.saved.setNewName(undefined);
    return true;
  }

  get backAction(): (() => void) | undefined {
    if (this.tab !== "collections") return undefined;
    const { header, searchResults, backAction } = this.collections.browser;
    return searchResults ? header.clearSearch : backAction;
  }

  get canSave(): boolean {
    const hasFilters = this.choices.length > 0 && this.context.dateSetupId === undefined;
    return hasFilters && this.tab === "available" && !this.isReadOnly;
  }

  get groups(): readonly Group[] {
    const shown = this.choices.filter(({ isRemoved }) => !isRemoved);
    const names = [...new Set(shown.map(({ filter }) => filter.group))].sort();
    return names.map((name) => ({
      name,
      label: resolveGroupLabel(name, this.#dashboard.texts),
      choices: shown.filter(({ filter }) => filter.group === name),
    }));
  }

  showTab(tab: FilterTab): void {
    this.tab = tab;
    this.saved.choose();
    if (tab === "collections") void this.collections.browser.onTabOpened();
  }

  open(choice: FilterChoice): void {
    choice.open();
    this.panel.show(choice);
  }

  removeOpenFilter(choice: FilterChoice): void {
    choice.remove();
    this.panel.showPreviousPage();
  }

  /**
   * Adds a filter to the list, but doesn't apply it yet. `origin` is the filter whose members were saved as
   * the new one. If `origin` was only created for these members, it is removed. Otherwise, it stays without
   * the user's changes.
   */
  add(filter: Filter, origin?: FilterChoice): FilterChoice {
    const isKnown = (choice: FilterChoice) => choice.filter.isSameAs(filter);
    const known = filter.collection && this.choices.find(isKnown);
    if (known) known.isRemoved = false;
    const added = known ?? new FilterChoice(filter, this.#setting, true);
    const isReplaced = origin?.filter.type === "tempCollection";
    if (isReplaced) origin.remove();
    // If `origin` is a collection, the user can only have excluded or included its members. Keep that change.
    else if (!origin?.filter.collection) origin?.discardChanges();
    if (known) return known;
    const place = isReplaced ? this.choices.indexOf(origin) : this.choices.length;
    this.choices = this.choices.toSpliced(place, 0, added);
    return added;
  }

  /**
   * Reverts `addFilter` for a filter that could not be applied. If `origin` was removed, it is listed again.
   */
  undoAdd(choice: FilterChoice, origin?: FilterChoice): void {
    this.choices = this.choices.filter((each) => each !== choice);
    if (origin) origin.isRemoved = false;
  }

  async apply(): Promise<boolean> {
    if (!(await this.saved.finishRenaming())) return false;
    const letIn = this.choices
      .filter(({ needsInclusion }) => needsInclusion)
      .map(({ filter }) => filter);
    if (letIn.length === 0) return this.#applyAll();
    const { mask, texts } = this.#app;
    const applied = this.#applyAll().then((isDone) => isDone && this.#includeMembers(letIn));
    return mask.showUntil(applied, texts.LOADING);
  }

  /**
   * Includes the members of new collections that were saved as excluding them. This needs a second request,
   * because servers ignore the setting in the request that adds the collection.
   */
  async #includeMembers(collections: readonly Filter[]): Promise<boolean> {
    if (this.#dashboard.closed.aborted) return false;
    this.choices = this.#filters.map((filter) => new FilterChoice(filter, this.#setting));
    for (const choice of this.choices) {
      if (collections.some((filter) => filter.isSameAs(choice.filter))) choice.setExcluded(false);
    }
    this.saved.choose();
    this.panel.backToStart();
    return this.#applyAll();
  }

  async #applyAll(): Promise<boolean> {
    const { widget } = this.context;
    if (widget) return this.#applyToWidget(widget);
    const filters = await this.#loadEditedFilters(this.#filters);
    if (!filters) return false;
    const { chosen } = this.saved;
    if (!chosen) return this.#apply(filters);
    const set = await this.#app.filters.saved.load(chosen);
    if (!set || this.#dashboard.closed.aborted) return false;
    return this.#apply(applySelectionSet(filters, set, this.#dashboard.features));
  }

  /**
   * Returns the filters with the user's changes and all selected members, so that they can be saved.
   * `predicate` selects some of the filters. Returns undefined if the server doesn't list all members.
   */
  readonly findWhole = async (
    isMeant: (filter: Filter) => boolean = () => true,
  ): Promise<readonly WholeFilter[] | undefined> => {
    const filters = await this.#loadEditedFilters(this.#filters.filter(isMeant), isMeant);
    return filters && loadWholeFilters(this.#app, this.#dashboard, filters, this.context.widget);
  };

  /**
   * Returns the filters with the user's changes. First loads members that are missing in a changed selection,
   * and returns undefined if that fails.
   */
  async #loadEditedFilters(
    filters: readonly Filter[],
    isMeant: (filter: Filter) => boolean = () => true,
  ): Promise<readonly Filter[] | undefined> {
    const changed = this.choices.filter(({ filter, isChanged }) => isChanged && isMeant(filter));
    const partial = changed.filter(({ isPartial }) => isPartial);
    const isComplete = await loadAllChosenMembers(
      this.#app,
      partial.map(({ picker }) => picker),
    );
    return isComplete ? this.#withChanges(filters, changed) : undefined;
  }

  #apply(filters: readonly Filter[]): Promise<boolean> {
    const request = () => applyFilters(this.#app.filters.global, this.#dashboard, filters);
    return this.places?.apply(request) ?? request();
  }

  async #applyToWidget(widget: Widget): Promise<boolean> {
    const { dateSetupId = null } = this.context;
    // The step replaces all filters of the widget, so it must also contain those that the panel doesn't list.
    const own = await this.#loadEditedFilters(this.#filtersOf(widget).filter(isWidgetFilter));
    const filters = own && (await loadWholeFilters(this.#app, this.#dashboard, own, widget));
    if (!filters || this.#dashboard.closed.aborted) return false;
    const widgetFilters = writeSelections(filters, this.#dashboard.features);
    return this.#dashboard.update(widget, {
      downLevel: { widgetFilters, dateSetupId },
      fields: APPLY_FILTERS_FIELDS,
    });
  }

  get #hasChanges(): boolean {
    return this.places?.isChanged || this.choices.some(({ isChanged }) => isChanged);
  }

  /** The filters with the user's changes, which may not be applied yet. */
  get edited(): readonly Filter[] {
    return this.#withChanges(this.#filters, this.choices);
  }

  /**
   * Read from the dashboard each time, because an answer may have changed the filters since the panel opened.
   */
  get #filters(): readonly Filter[] {
    const { widget, dateSetupId } = this.context;
    if (!widget) return this.#dashboard.filters.filter(isDashboardFilter);
    const own = this.#filtersOf(widget);
    if (dateSetupId === undefined) return own.filter(({ group }) => WIDGET_GROUPS.includes(group));
    return own.filter((each) => isOfDateSetup(each, dateSetupId));
  }

  #filtersOf(widget: Widget): readonly Filter[] {
    return filtersOfWidget(this.#dashboard, this.#dashboard.findCurrentWidget(widget));
  }

  get place(): FilterOwner {
    return filterOwnerOf(this.#dashboard, this.context.widget);
  }

  #withChanges(filters: readonly Filter[], choices: readonly FilterChoice[]): readonly Filter[] {
    const changed = choices.filter(({ isChanged }) => isChanged);
    const edited = filters.flatMap((filter) => {
      const choice = changed.find((each) => !each.isNew && each.filter.isSameAs(filter));
      return choice ? choice.applyTo(filter) : [filter];
    });
    const added = changed.filter(({ isNew }) => isNew);
    return [...edited, ...added.flatMap((choice) => choice.applyTo(choice.filter))];
  }

  /**
   * Sends a request about the members of a filter. Adds the current selections in all filters, because the
   * members of one can depend on the others.
   */
  readonly ask = (
    fields: RequestFields,
    signal: AbortSignal,
    choice?: FilterChoice,
  ): Promise<Answer<unknown>> => {
    const { closed } = this.#dashboard;
    // Until the server has listed all members of this selection, leave out the user's changes to it. The
    // server then lists the members that were selected before. Always send a collection, because the server
    // only lists the members of collections in the request.
    const known = this.choices.filter(
      (each) => each !== choice || choice.filter.collection || !choice.picker.selection.isPartial,
    );
    const filters = this.#withChanges(this.#filters, known);
    const others = otherFilterFields(this.#dashboard, choice?.filter, this.context.widget, filters);
    return this.#app.dashboards.requestData(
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
