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
  /** Asks about the members of the filter. */
  readonly ask: (...question: [...Parameters<AskServer>, FilterChoice]) => ReturnType<AskServer>;
  readonly findPlace: () => FilterPlace;
}

/**
 * One filter in the panel: as it was when the panel opened, and what the user makes of it. Its
 * members are a further page of the panel.
 */
export class FilterChoice implements PanelPage {
  readonly #setting: Setting;
  readonly name = "filterCollection";
  /** As it was found. */
  readonly filter: Filter;
  readonly picker: MemberPicker;
  /** The server has yet to learn of it. */
  readonly isNew: boolean;
  /** It goes from the dashboard. */
  isRemoved = false;
  /** A new collection leaves its members out by itself, as its server knows. */
  #leavesOut = false;

  constructor(filter: Filter, setting: Setting, isNew = false) {
    const { features, texts } = setting;
    const { collection, isOfMembers, isOld } = filter;
    // Without keys for filters, no request can tell it.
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

  /** Parts of it may stand between the marks <em> and </em>. */
  get title(): string {
    const { name, title, widgetLinkingSourceWidgetTitle } = this.filter;
    return widgetLinkingSourceWidgetTitle || name || title;
  }

  get plainTitle(): string {
    return this.title.replace("<em>", "").replace("</em>", "");
  }

  get isReadOnly(): boolean {
    // What a linked widget selects is changed there.
    return this.#setting.isReadOnly || this.filter.group === "widgetLinking";
  }

  get isExcluded(): boolean {
    return this.picker.isExcluded ?? this.filter.isExcluded;
  }

  /** The user wants the members in that a new collection leaves out by itself. */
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

  /** More members may be chosen than the server has listed. */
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

  /** What it says beside its members. */
  get #rule(): Omit<Chosen, "members" | "isWhole"> {
    return { isExcluded: this.isExcluded };
  }

  /** What the row of the filter says of it; empty for all members, undefined for nothing at all. */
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

  /** Who is in a collection can be looked at, unless the server works that out anew each time. */
  get canOpen(): boolean {
    const { collection, isDynamic, isOfDates, isOfMembers, isOfPrices } = this.filter;
    const isOpen = isOfMembers || collection || isOfDates || isOfPrices;
    const isFixed = collection ? this.#setting.isReadOnly : this.isReadOnly;
    return Boolean(isOpen) && (this.#hasMembers || !(isFixed || isDynamic));
  }

  /** Those of a collection are not the user's choice. */
  get #hasMembers(): boolean {
    return !this.filter.collection && this.picker.selection.members.length > 0;
  }

  get canClear(): boolean {
    const { isOfMembers, isOld, permissions } = this.filter;
    const isAllowed = permissions?.edit !== false && !this.isReadOnly;
    return isOfMembers && !isOld && this.#hasMembers && isAllowed;
  }

  /** It can go from the dashboard, whoever is chosen. */
  get isRemovable(): boolean {
    const { isOfDates, isOfPrices, permissions } = this.filter;
    const isChoice = isOfDates || isOfPrices;
    return permissions?.remove === true && !isChoice && !this.#setting.isReadOnly;
  }

  /** In the list, members have to be cleared first. */
  get canRemove(): boolean {
    return this.isRemovable && !this.#hasMembers;
  }

  /** Lists the members anew: those of one filter can depend on what is chosen in another. */
  open(): void {
    const { header, list, load, show } = this.picker;
    show("available");
    // Somebody may have saved others since.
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

  /** Back to how it was found. */
  drop(): void {
    this.picker.selection.drop();
    this.turn(this.filter.isExcluded);
  }

  /** Says whether the members are left out, where the server can be told. */
  turn(isExcluded: boolean): void {
    if (this.picker.isExcluded !== undefined) this.picker.exclude(isExcluded);
  }

  remove(): void {
    this.isRemoved = true;
  }

  /** What becomes of the filter, as the server describes it by now. */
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
    // The tree of collections doesn't tell who is left out; a filter in force does.
    const isUnknown = this.isNew && filter.collection !== undefined;
    const learn = isUnknown ? learnExclusion(ask, () => this.#showLeftOut()) : ask;
    return askByPages(learn, filter, findPlace);
  }

  /** Only once: the user may have turned it by the next answer. */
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

/** Figures can always be compared at no prices but their own. */
function withoutPrices(texts: Texts): Member {
  return { hostCode: "", name: texts.EQUIV_NONE_VALUE };
}

function nameAll(count: unknown, texts: Texts): string {
  const isKnown = typeof count === "number" || typeof count === "string";
  return isKnown ? format(texts.ALL_MEMBERS, count) : texts.ALL_MEMBERS_NAME;
}
