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
  type AskServer,
  createCumulativeLoader,
  createOptionLoader,
  createPagedLoader,
  detectExclusion,
  type FilterOwner,
  toFilterMember,
  toMembers,
} from "./askForMembers.ts";

export interface FilterChoiceContext {
  readonly texts: Texts;
  readonly features: Features;
  readonly isReadOnly: boolean;
  /** Sends a request about the members of a filter. Adds the selections in the other filters. */
  readonly ask: (...question: [...Parameters<AskServer>, FilterChoice]) => ReturnType<AskServer>;
  readonly findOwner: () => FilterOwner;
}

/**
 * A filter in the panel, with the user's changes until they are applied. It is also the page of the panel
 * that shows its members.
 */
export class FilterChoice implements PanelPage {
  readonly #context: FilterChoiceContext;
  readonly name = "filterCollection";
  /** The filter without the user's changes. */
  readonly filter: Filter;
  readonly picker: MemberPicker;
  /** The user has added the filter in this panel, so the server doesn't know it yet. */
  readonly isNew: boolean;
  /** The user has removed the filter. It disappears from the dashboard when the changes are applied. */
  isRemoved = false;
  /**
   * The filter is new, and its collection was saved as one that excludes its members. Requests must not ask
   * for the exclusion again, because a server could then include the members.
   */
  #isSavedAsExcluding = false;

  constructor(filter: Filter, setting: FilterChoiceContext, isNew = false) {
    const { features, texts } = setting;
    const { collection, isMemberFilter, hasOldFormat } = filter;
    // Requests to servers without `globalFilterSets` have no field for excluded members.
    const canExclude =
      (isMemberFilter || collection !== undefined) &&
      features.hasFeature("excludeFilters") &&
      features.hasFeature("globalFilterSets");
    this.#context = setting;
    this.filter = filter;
    this.isNew = isNew;
    this.picker = new MemberPicker(() => texts, {
      title: (collection && filter.displayText) || this.plainTitle,
      loadMembers: this.#createMemberLoader(),
      selected: collection ? undefined : initialMembersOf(filter, texts),
      isSelectedPartial:
        collection !== undefined || (isMemberFilter && !hasOldFormat && !filter.knowsAll),
      unnamedCount: Math.max(0, (filter.memberCount ?? 0) - filter.chosenMembers.length),
      selectedFormat: texts.IDS_ST_SELECTED_LINE,
      allName:
        hasOldFormat && isMemberFilter
          ? allMembersLabel(filter.properties?.availableMembers, texts)
          : undefined,
      isExcluded: canExclude ? filter.isExcluded : undefined,
      isReadOnly: this.isReadOnly || collection !== undefined,
      canChangeExclusion: !this.isReadOnly,
      isSingle: !isMemberFilter,
      canClear: hasOldFormat && isMemberFilter,
    });
    this.picker.header.allowSearch =
      isMemberFilter && !this.isReadOnly && features.hasFeature("filterMemberSearch");
    observeFields(this);
  }

  /** The server can mark a part of the name with `<em>` and `</em>`. */
  get title(): string {
    const { name, title, widgetLinkingSourceWidgetTitle } = this.filter;
    return widgetLinkingSourceWidgetTitle || name || title;
  }

  get plainTitle(): string {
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
   * The collection of this new filter excludes its members, but the user has chosen to include them. This
   * needs a second request.
   */
  get needsInclusion(): boolean {
    return this.#isSavedAsExcluding && !this.isExcluded && !this.isRemoved;
  }

  get isChanged(): boolean {
    const { isChanged, members } = this.picker.selection;
    const hasMembers = members.length > 0 || this.filter.collection !== undefined;
    const rule = this.#rule;
    const parts = Object.keys(rule) as (keyof typeof rule)[];
    const hasTurned = hasMembers && parts.some((part) => rule[part] !== this.filter[part]);
    if (this.isNew) return !this.isRemoved;
    return this.isRemoved || isChanged || hasTurned;
  }

  /** More members may be selected than the server has listed so far. */
  get isPartial(): boolean {
    const { isPartial, members } = this.picker.selection;
    const isAsked = isPartial && !this.filter.collection && !this.isRemoved;
    return isAsked && (members.length > 0 || this.isChanged);
  }

  get members(): readonly Member[] {
    const { isChanged, members } = this.picker.selection;
    return isChanged
      ? members.toSorted((one, other) => compareNames(one.name, other.name))
      : members;
  }

  get passing(): FilterSelection {
    const { isPartial, members } = this;
    return { members: members.map(toFilterMember), ...this.#rule, isWhole: !isPartial };
  }

  get #rule(): Omit<FilterSelection, "members" | "isWhole"> {
    return { isExcluded: this.isExcluded };
  }

  /**
   * The texts below the name of the filter: the selected members, or a description. Empty if all members are
   * allowed, and undefined if there is nothing to show.
   */
  get pills(): readonly string[] | undefined {
    const {
      collection,
      displayText,
      displayValue,
      filterTreeFilter,
      isMemberFilter,
      hasOldFormat,
    } = this.filter;
    const names = this.members.map(({ name }) => name);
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
  get canOpen(): boolean {
    const { collection, isDynamic, isDateFilter, isMemberFilter, isPriceFilter } = this.filter;
    const isOpen = isMemberFilter || collection || isDateFilter || isPriceFilter;
    const isFixed = collection ? this.#context.isReadOnly : this.isReadOnly;
    return Boolean(isOpen) && (this.#hasMembers || !(isFixed || isDynamic));
  }

  /** Members of a collection don't count, because the user has not selected them here. */
  get #hasMembers(): boolean {
    return !this.filter.collection && this.picker.selection.members.length > 0;
  }

  get canClear(): boolean {
    const { isMemberFilter, hasOldFormat, permissions } = this.filter;
    const isAllowed = permissions?.edit !== false && !this.isReadOnly;
    return isMemberFilter && !hasOldFormat && this.#hasMembers && isAllowed;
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
  get canRemove(): boolean {
    return this.isRemovable && !this.#hasMembers;
  }

  /**
   * Call when the user opens the page. Loads the available members again, because they can depend on the
   * selections in other filters.
   */
  open(): void {
    const { header, list, load, showTab } = this.picker;
    showTab("available");
    // The collection may have been saved with other members since the last time.
    if (this.filter.collection) this.picker.selection.invalidate();
    const wasSearched = list.text !== "";
    if (header.isSearchActive) header.clearSearch();
    const isKnown = this.isReadOnly && !this.filter.collection;
    if (!isKnown && !wasSearched) void load();
  }

  clear(): void {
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

  remove(): void {
    this.isRemoved = true;
  }

  /**
   * Adds the user's changes to `filter`, which is the latest state from the server. Returns an empty list if
   * the user has removed the filter.
   */
  applyTo(filter: Filter): readonly Filter[] {
    if (this.isRemoved) return [];
    if (filter.collection) {
      const isExcluded = this.isExcluded && !this.#isSavedAsExcluding;
      return [filter.withSelection({ ...filter.passing, ...this.#rule, isExcluded })];
    }
    const { texts } = this.#context;
    const { passing } = this;
    const isAll = passing.members.length === 0 && filter.hasOldFormat && filter.isMemberFilter;
    const all = { name: texts.ALL_MEMBERS_NAME, value: ALL_MEMBERS };
    return [filter.withSelection(isAll ? { ...passing, members: [all] } : passing)];
  }

  #createMemberLoader(): LoadMembers {
    const { findOwner, texts } = this.#context;
    const { filter } = this;
    const ask: AskServer = (...question) => this.#context.ask(...question, this);
    if (filter.hasOldFormat) {
      return createCumulativeLoader(ask, filter, {
        first: filter.isPriceFilter ? [noPricesOption(texts)] : [],
        onAllNamed: (name) => {
          this.picker.allName = allMembersLabel(name.match(/\d+/)?.[0], texts);
        },
      });
    }
    if (!filter.isMemberFilter && !filter.collection) return createOptionLoader(filter);
    // Only the answer with the members says whether the collection excludes them. The tree of collections
    // doesn't.
    const isUnknown = this.isNew && filter.collection !== undefined;
    const learn = isUnknown ? detectExclusion(ask, () => this.#showExclusion()) : ask;
    return createPagedLoader(learn, filter, findOwner);
  }

  /**
   * Shows that the collection excludes its members. Only the first answer counts, because the user may have
   * changed the setting by the next one.
   */
  #showExclusion(): void {
    if (this.#isSavedAsExcluding) return;
    this.#isSavedAsExcluding = true;
    this.setExcluded(true);
  }
}

function initialMembersOf(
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
