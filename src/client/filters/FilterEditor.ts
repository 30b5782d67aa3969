import { compareNames } from "../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import { format, type Texts } from "../../shared/text/texts.ts";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { Features } from "../connection/Features.ts";
import type { LoadMembers, Member } from "../member-picker/MemberList.ts";
import { MemberPicker } from "../member-picker/MemberPicker.ts";
import { ALL_MEMBERS, type Filter, type FilterSelection } from "../widgets/Filter.ts";
import {
  createCumulativeLoader,
  createOptionLoader,
  createPagedLoader,
  type FilterOwner,
  type SendFilterRequest,
  toFilterMember,
  toMembers,
  withExclusionListener,
} from "./memberLoaders.ts";

export interface FilterEditorContext {
  readonly texts: Texts;
  readonly features: Features;
  readonly isReadOnly: boolean;
  /** Sends a request about the members of a filter, together with the selections in the other filters. */
  readonly sendRequest: (
    ...args: [...Parameters<SendFilterRequest>, FilterEditor]
  ) => ReturnType<SendFilterRequest>;
  readonly findOwner: () => FilterOwner;
}

/**
 * A filter in the panel, with the user's changes until they are applied. It is also the page of the panel
 * that shows its members.
 */
export class FilterEditor implements PanelPage {
  readonly #context: FilterEditorContext;
  readonly name = "filterCollection";
  /** The filter without the user's changes. */
  readonly filter: Filter;
  readonly picker: MemberPicker;
  /** The user has added the filter in this panel, so the server doesn't know it yet. */
  readonly isNew: boolean;
  /** The user has removed the filter. It disappears from the dashboard when the changes are applied. */
  isRemoved = false;
  /**
   * Whether this is a new filter whose collection was saved as excluding its members. Requests must not
   * repeat this, because the server could then include the members.
   */
  #isSavedAsExcluding = false;

  constructor(filter: Filter, context: FilterEditorContext, isNew = false) {
    const { features, texts } = context;
    const { collection, isMemberFilter, hasOldFormat } = filter;
    // Requests to servers without `globalFilterSets` have no field for excluded members.
    const canExclude =
      (isMemberFilter || collection !== undefined) &&
      features.hasFeature("excludeFilters") &&
      features.hasFeature("globalFilterSets");
    this.#context = context;
    this.filter = filter;
    this.isNew = isNew;
    this.picker = new MemberPicker(() => texts, {
      title: (collection && filter.displayText) || this.titleWithoutMarkup,
      loadMembers: this.#createMemberLoader(),
      selected: collection ? undefined : initialSelectionOf(filter, texts),
      isSelectionPartial:
        collection !== undefined || (isMemberFilter && !hasOldFormat && !filter.knowsAll),
      missingSelectedCount: Math.max(0, (filter.memberCount ?? 0) - filter.chosenMembers.length),
      selectedLabelFormat: texts.IDS_ST_SELECTED_LINE,
      allMembersLabel:
        hasOldFormat && isMemberFilter
          ? allMembersLabel(filter.properties?.availableMembers, texts)
          : undefined,
      isExcluded: canExclude ? filter.isExcluded : undefined,
      isReadOnly: this.isReadOnly || collection !== undefined,
      canChangeExclusion: !this.isReadOnly,
      isSingleChoice: !isMemberFilter,
      canClearSelection: hasOldFormat && isMemberFilter,
    });
    this.picker.header.canSearch =
      isMemberFilter && !this.isReadOnly && features.hasFeature("filterMemberSearch");
    observeFields(this);
  }

  /** The server can mark a part of the name with `<em>` and `</em>`. */
  get title(): string {
    const { name, title, widgetLinkingSourceWidgetTitle } = this.filter;
    return widgetLinkingSourceWidgetTitle || name || title;
  }

  get titleWithoutMarkup(): string {
    return this.title.replace("<em>", "").replace("</em>", "");
  }

  get isReadOnly(): boolean {
    // This filter follows the focused member of another widget, so it can only be changed there.
    return this.#context.isReadOnly || this.filter.group === "widgetLinking";
  }

  get isExcluded(): boolean {
    return this.picker.isExcluded ?? this.filter.isExcluded;
  }

  /**
   * Whether the user wants to include the members of a new collection, although it was saved as excluding
   * them. This needs a second request.
   */
  get needsInclusionRequest(): boolean {
    return this.#isSavedAsExcluding && !this.isExcluded && !this.isRemoved;
  }

  get isChanged(): boolean {
    const { isChanged, members } = this.picker.selection;
    const hasMembers = members.length > 0 || this.filter.collection !== undefined;
    const selectionParts = this.#selectionWithoutMembers;
    const parts = Object.keys(selectionParts) as (keyof typeof selectionParts)[];
    const hasRuleChanged =
      hasMembers && parts.some((part) => selectionParts[part] !== this.filter[part]);
    if (this.isNew) return !this.isRemoved;
    return this.isRemoved || isChanged || hasRuleChanged;
  }

  /** Whether more members may be selected than the server has listed so far. */
  get isSelectionPartial(): boolean {
    const { isPartial, members } = this.picker.selection;
    const isAsked = isPartial && !this.filter.collection && !this.isRemoved;
    return isAsked && (members.length > 0 || this.isChanged);
  }

  get selectedMembers(): readonly Member[] {
    const { isChanged, members } = this.picker.selection;
    return isChanged
      ? members.toSorted((one, other) => compareNames(one.name, other.name))
      : members;
  }

  get selection(): FilterSelection {
    const { isSelectionPartial, selectedMembers } = this;
    return {
      members: selectedMembers.map(toFilterMember),
      ...this.#selectionWithoutMembers,
      isComplete: !isSelectionPartial,
    };
  }

  get #selectionWithoutMembers(): Omit<FilterSelection, "members" | "isComplete"> {
    return { isExcluded: this.isExcluded };
  }

  /**
   * The texts below the name of the filter: the selected members, or a description. Empty if all members are
   * allowed, and undefined if there is nothing to show.
   */
  get pillTexts(): readonly string[] | undefined {
    const {
      collection,
      displayText,
      displayValue,
      filterTreeFilter,
      isMemberFilter,
      hasOldFormat,
    } = this.filter;
    const names = this.selectedMembers.map(({ name }) => name);
    if (names.length > 0 && !collection) return names;
    if (hasOldFormat && isTranslationOf("NA_MEMBER_NAME", displayValue)) return [displayValue];
    const described = filterTreeFilter?.formulaString || displayText;
    if ((collection || filterTreeFilter) && described) return [described];
    return isMemberFilter ? [] : undefined;
  }

  /**
   * Whether a tap opens the page with the members. Dynamic collections have no such page, because the server
   * determines their members again each time.
   */
  get canOpenMembersPage(): boolean {
    const { collection, isDynamic, isDateFilter, isMemberFilter, isPriceFilter } = this.filter;
    const hasPage = isMemberFilter || collection || isDateFilter || isPriceFilter;
    const isReadOnly = collection ? this.#context.isReadOnly : this.isReadOnly;
    return Boolean(hasPage) && (this.#hasSelectedMembers || !(isReadOnly || isDynamic));
  }

  /** Members of a collection don't count, because the user has not selected them here. */
  get #hasSelectedMembers(): boolean {
    return !this.filter.collection && this.picker.selection.members.length > 0;
  }

  get canClearSelection(): boolean {
    const { isMemberFilter, hasOldFormat, permissions } = this.filter;
    const isAllowed = permissions?.edit !== false && !this.isReadOnly;
    return isMemberFilter && !hasOldFormat && this.#hasSelectedMembers && isAllowed;
  }

  /** Whether the user may remove the filter from the dashboard, even while members are selected. */
  get isRemovable(): boolean {
    const { isDateFilter, isPriceFilter, permissions } = this.filter;
    const isChoice = isDateFilter || isPriceFilter;
    return permissions?.remove === true && !isChoice && !this.#context.isReadOnly;
  }

  /**
   * Whether the list of filters has a button to remove this one. There is none while members are selected.
   */
  get hasRemoveButton(): boolean {
    return this.isRemovable && !this.#hasSelectedMembers;
  }

  /**
   * Call when the user opens the page. Loads the available members again, because they can depend on the
   * selections in other filters.
   */
  resetAndLoadMembers(): void {
    const { header, list, load, showTab } = this.picker;
    showTab("available");
    // The collection may have been saved with other members since the last time.
    if (this.filter.collection) this.picker.selection.clearUntilLoaded();
    const wasSearched = list.searchText !== "";
    if (header.isSearchActive) header.clearSearch();
    const isKnown = this.isReadOnly && !this.filter.collection;
    if (!isKnown && !wasSearched) void load();
  }

  clearSelection(): void {
    this.picker.selection.clear();
    this.picker.showTab("available");
  }

  /** Reverts the selection of members, but not the removal of the filter. */
  discardChanges(): void {
    this.picker.selection.revertChanges();
    this.setExcluded(this.filter.isExcluded);
  }

  /** Does nothing if the server can't exclude members. */
  setExcluded(isExcluded: boolean): void {
    if (this.picker.isExcluded !== undefined) this.picker.setExcluded(isExcluded);
  }

  removeFromDashboard(): void {
    this.isRemoved = true;
  }

  /**
   * Returns `filter`, which is the latest state from the server, with the user's changes. The list is empty
   * if the user has removed the filter.
   */
  editedVersionOf(filter: Filter): readonly Filter[] {
    if (this.isRemoved) return [];
    if (filter.collection) {
      const isExcluded = this.isExcluded && !this.#isSavedAsExcluding;
      return [
        filter.withSelection({ ...filter.selection, ...this.#selectionWithoutMembers, isExcluded }),
      ];
    }
    const { texts } = this.#context;
    const { selection } = this;
    const isAll = selection.members.length === 0 && filter.hasOldFormat && filter.isMemberFilter;
    const all = { name: texts.ALL_MEMBERS_NAME, value: ALL_MEMBERS };
    return [filter.withSelection(isAll ? { ...selection, members: [all] } : selection)];
  }

  #createMemberLoader(): LoadMembers {
    const { findOwner, texts } = this.#context;
    const { filter } = this;
    const sendRequest: SendFilterRequest = (...args) => this.#context.sendRequest(...args, this);
    if (filter.hasOldFormat) {
      return createCumulativeLoader(sendRequest, filter, {
        firstMembers: filter.isPriceFilter ? [noPricesOption(texts)] : [],
        onAllMembersLabel: (name) => {
          this.picker.allMembersLabel = allMembersLabel(name.match(/\d+/)?.[0], texts);
        },
      });
    }
    if (!filter.isMemberFilter && !filter.collection) return createOptionLoader(filter);
    // Only the answer with the members says whether the collection excludes them. The tree of collections
    // doesn't.
    const isExclusionUnknown = this.isNew && filter.collection !== undefined;
    const sendAndDetectExclusion = isExclusionUnknown
      ? withExclusionListener(sendRequest, () => this.#markMembersAsExcluded())
      : sendRequest;
    return createPagedLoader(sendAndDetectExclusion, filter, findOwner);
  }

  /**
   * Shows that the collection excludes its members. Only the first answer counts, because the user may have
   * changed the setting by the next one.
   */
  #markMembersAsExcluded(): void {
    if (this.#isSavedAsExcluding) return;
    this.#isSavedAsExcluding = true;
    this.setExcluded(true);
  }
}

function initialSelectionOf(
  { chosenMembers, isMemberFilter, isPriceFilter, hasOldFormat }: Filter,
  texts: Texts,
) {
  const members = toMembers(chosenMembers);
  if (isMemberFilter) return members;
  const [first] = members;
  if (hasOldFormat && isPriceFilter && !first?.hostCode) return [noPricesOption(texts)];
  return first?.name ? [first] : [];
}

/** The option "None" in a filter for prices. */
function noPricesOption(texts: Texts): Member {
  return { hostCode: "", name: texts.EQUIV_NONE_VALUE };
}

function allMembersLabel(count: unknown, texts: Texts): string {
  const isKnown = typeof count === "number" || typeof count === "string";
  return isKnown ? format(texts.ALL_MEMBERS, count) : texts.ALL_MEMBERS_NAME;
}
