import { compareNames } from "../../shared/core/fold.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { isTextOf } from "../../shared/text/comparedTexts.ts";
import { format, type Texts } from "../../shared/text/texts.ts";
import type { PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { Features } from "../connection/Features.ts";
import type { AskForMembers, Member } from "../member-picker/MemberList.ts";
import { MemberPicker } from "../member-picker/MemberPicker.ts";
import { ALL_MEMBERS, type Chosen, type Filter } from "../widgets/Filter.ts";
import {
  type AskServer,
  askByPages,
  askFromStart,
  type FilterPlace,
  learnExclusion,
  offerOptions,
  toFilterMember,
  toMembers,
} from "./askForMembers.ts";

export interface Setting {
  readonly texts: Texts;
  readonly features: Features;
  readonly isReadOnly: boolean;
  /** Sends a request about the members of a filter, together with the choices in the other filters. */
  readonly ask: (...question: [...Parameters<AskServer>, FilterChoice]) => ReturnType<AskServer>;
  readonly findPlace: () => FilterPlace;
}

/**
 * One filter in the panel, with the user's changes until they are applied. Its members have their own page in
 * the panel.
 */
export class FilterChoice implements PanelPage {
  readonly #setting: Setting;
  readonly name = "filterCollection";
  /** The filter without the user's changes. */
  readonly filter: Filter;
  readonly picker: MemberPicker;
  /** The user has added the filter in this panel, so the server doesn't know it yet. */
  readonly isNew: boolean;
  /** The user has removed the filter. It disappears from the dashboard when the changes are applied. */
  isRemoved = false;
  /**
   * The filter is new, and its collection was saved as one that excludes its members. The client must not
   * request the exclusion again, because a server could take that for the opposite.
   */
  #leavesOut = false;

  constructor(filter: Filter, setting: Setting, isNew = false) {
    const { features, texts } = setting;
    const { collection, isOfMembers, isOld } = filter;
    // Without `globalFilterSets`, requests have no field for excluded members.
    const canExclude =
      (isOfMembers || collection !== undefined) &&
      features.hasFeature("excludeFilters") &&
      features.hasFeature("globalFilterSets");
    this.#setting = setting;
    this.filter = filter;
    this.isNew = isNew;
    this.picker = new MemberPicker(() => texts, {
      title: (collection && filter.displayText) || this.plainTitle,
      ask: this.#makeQuestion(),
      selected: collection ? undefined : readChosen(filter, texts),
      isSelectedPartial: collection !== undefined || (isOfMembers && !isOld && !filter.knowsAll),
      unnamedCount: Math.max(0, (filter.memberCount ?? 0) - filter.chosen.length),
      selectedFormat: texts.IDS_ST_SELECTED_LINE,
      allName:
        isOld && isOfMembers ? nameAll(filter.properties?.availableMembers, texts) : undefined,
      isExcluded: canExclude ? filter.isExcluded : undefined,
      isReadOnly: this.isReadOnly || collection !== undefined,
      canTurn: !this.isReadOnly,
      isSingle: !isOfMembers,
      canClear: isOld && isOfMembers,
    });
    this.picker.header.allowSearch =
      isOfMembers && !this.isReadOnly && features.hasFeature("filterMemberSearch");
    observeFields(this);
  }

  /** The name of the filter, in which the server can mark a part with `<em>` and `</em>`. */
  get title(): string {
    const { name, title, widgetLinkingSourceWidgetTitle } = this.filter;
    return widgetLinkingSourceWidgetTitle || name || title;
  }

  get plainTitle(): string {
    return this.title.replace("<em>", "").replace("</em>", "");
  }

  get isReadOnly(): boolean {
    // This filter follows the focused member of another widget, so it can only be changed there.
    return this.#setting.isReadOnly || this.filter.group === "widgetLinking";
  }

  get isExcluded(): boolean {
    return this.picker.isExcluded ?? this.filter.isExcluded;
  }

  /** The collection of a new filter excludes its members, but the user wants to include them. */
  get isLetIn(): boolean {
    return this.#leavesOut && !this.isExcluded && !this.isRemoved;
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

  /** The user may have chosen more members than the server has listed so far. */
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

  get passing(): Chosen {
    const { isPartial, members } = this;
    return { members: members.map(toFilterMember), ...this.#rule, isWhole: !isPartial };
  }

  get #rule(): Omit<Chosen, "members" | "isWhole"> {
    return { isExcluded: this.isExcluded };
  }

  /**
   * The texts below the name of the filter: the chosen members, or a description. Empty if all members pass,
   * and undefined if there is nothing to show.
   */
  get pills(): readonly string[] | undefined {
    const { collection, displayText, displayValue, filterTreeFilter, isOfMembers, isOld } =
      this.filter;
    const names = this.members.map(({ name }) => name);
    if (names.length > 0 && !collection) return names;
    if (isOld && isTextOf("NA_MEMBER_NAME", displayValue)) return [displayValue];
    const described = filterTreeFilter?.formulaString || displayText;
    if ((collection || filterTreeFilter) && described) return [described];
    return isOfMembers ? [] : undefined;
  }

  /**
   * Whether a tap opens the page of the filter. Dynamic collections have no such page, because the server
   * determines their members again each time.
   */
  get canOpen(): boolean {
    const { collection, isDynamic, isOfDates, isOfMembers, isOfPrices } = this.filter;
    const isOpen = isOfMembers || collection || isOfDates || isOfPrices;
    const isFixed = collection ? this.#setting.isReadOnly : this.isReadOnly;
    return Boolean(isOpen) && (this.#hasMembers || !(isFixed || isDynamic));
  }

  /** Whether the user has chosen members. Those of a collection don't count. */
  get #hasMembers(): boolean {
    return !this.filter.collection && this.picker.selection.members.length > 0;
  }

  get canClear(): boolean {
    const { isOfMembers, isOld, permissions } = this.filter;
    const isAllowed = permissions?.edit !== false && !this.isReadOnly;
    return isOfMembers && !isOld && this.#hasMembers && isAllowed;
  }

  /** Whether the user may remove the filter from the dashboard, even while members are chosen. */
  get isRemovable(): boolean {
    const { isOfDates, isOfPrices, permissions } = this.filter;
    const isChoice = isOfDates || isOfPrices;
    return permissions?.remove === true && !isChoice && !this.#setting.isReadOnly;
  }

  /** The list of filters only offers to remove a filter when no members are chosen. */
  get canRemove(): boolean {
    return this.isRemovable && !this.#hasMembers;
  }

  /** Loads the members again, because they can depend on the choices in other filters. */
  open(): void {
    const { header, list, load, show } = this.picker;
    show("available");
    // The collection may have been saved with other members since.
    if (this.filter.collection) this.picker.selection.forget();
    const wasSearched = list.text !== "";
    if (header.showSearchResults) header.clearSearch();
    const isKnown = this.isReadOnly && !this.filter.collection;
    if (!isKnown && !wasSearched) void load();
  }

  clear(): void {
    this.picker.selection.clear();
    this.picker.show("available");
  }

  /** Reverts the user's choice of members. */
  drop(): void {
    this.picker.selection.drop();
    this.turn(this.filter.isExcluded);
  }

  /** Excludes or includes the chosen members, if the server supports that. */
  turn(isExcluded: boolean): void {
    if (this.picker.isExcluded !== undefined) this.picker.exclude(isExcluded);
  }

  remove(): void {
    this.isRemoved = true;
  }

  /**
   * Returns the filter with the user's changes, or an empty list if the user has removed it. `filter` is its
   * latest state from the server.
   */
  applyTo(filter: Filter): readonly Filter[] {
    if (this.isRemoved) return [];
    if (filter.collection) {
      const isExcluded = this.isExcluded && !this.#leavesOut;
      return [filter.selecting({ ...filter.passing, ...this.#rule, isExcluded })];
    }
    const { texts } = this.#setting;
    const { passing } = this;
    const isAll = passing.members.length === 0 && filter.isOld && filter.isOfMembers;
    const all = { name: texts.ALL_MEMBERS_NAME, value: ALL_MEMBERS };
    return [filter.selecting(isAll ? { ...passing, members: [all] } : passing)];
  }

  #makeQuestion(): AskForMembers {
    const { findPlace, texts } = this.#setting;
    const { filter } = this;
    const ask: AskServer = (...question) => this.#setting.ask(...question, this);
    if (filter.isOld) {
      return askFromStart(ask, filter, {
        first: filter.isOfPrices ? [withoutPrices(texts)] : [],
        onAllNamed: (name) => {
          this.picker.allName = nameAll(name.match(/\d+/)?.[0], texts);
        },
      });
    }
    if (!filter.isOfMembers && !filter.collection) return offerOptions(filter);
    // The tree of collections doesn't say whether a collection excludes its members. The list of members
    // does.
    const isUnknown = this.isNew && filter.collection !== undefined;
    const learn = isUnknown ? learnExclusion(ask, () => this.#showLeftOut()) : ask;
    return askByPages(learn, filter, findPlace);
  }

  /**
   * Shows what the first answer says about excluded members. Later answers are ignored, because the user may
   * have changed the setting by then.
   */
  #showLeftOut(): void {
    if (this.#leavesOut) return;
    this.#leavesOut = true;
    this.turn(true);
  }
}

function readChosen({ chosen, isOfMembers, isOfPrices, isOld }: Filter, texts: Texts) {
  const members = toMembers(chosen);
  if (isOfMembers) return members;
  const [first] = members;
  if (isOld && isOfPrices && !first?.hostCode) return [withoutPrices(texts)];
  return first?.name ? [first] : [];
}

/** The option to compare no prices, which is always available. */
function withoutPrices(texts: Texts): Member {
  return { hostCode: "", name: texts.EQUIV_NONE_VALUE };
}

function nameAll(count: unknown, texts: Texts): string {
  const isKnown = typeof count === "number" || typeof count === "string";
  return isKnown ? format(texts.ALL_MEMBERS, count) : texts.ALL_MEMBERS_NAME;
}
