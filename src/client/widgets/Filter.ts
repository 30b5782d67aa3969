import type { JsonObject } from "../../shared/core/json.ts";
import {
  readEither,
  readFlag,
  readList,
  readObject,
  readWithin,
  readWord,
} from "../../shared/core/readers.ts";
import { field, flag, json, number, object, recordOf, text } from "../../shared/core/records.ts";
import { isTextOf } from "../../shared/text/comparedTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { keyTextOf } from "./keyDimension.ts";
import { markExcluded } from "./markExcluded.ts";

export interface FilterMember {
  readonly name?: string;
  readonly value?: string;
  readonly selected?: boolean;
}

const readMember = readWithin<FilterMember>({
  name: readWord,
  value: readWord,
  selected: readFlag,
});

export const readMembers = readList(readMember);

/** What a filter lets pass. Whoever sends or keeps it has to name each part. */
export interface Chosen {
  readonly members: readonly FilterMember[];
  /** All others pass. */
  readonly isExcluded: boolean;
  /**
   * These are all members that are chosen. Of a long choice, servers list only some, and know the
   * others for as long as they know the handle of the dashboard.
   */
  readonly isWhole: boolean;
}

/** What can be told to somebody who has not listed the members before. */
export interface WholeChoice extends Chosen {
  readonly isWhole: true;
}

export const ALL_PASS: WholeChoice = { members: [], isExcluded: false, isWhole: true };

/** What a filter for dates or price bases offers. Dates are plain texts. */
export type FilterOption = string | FilterMember;

const readOption = readEither(readWord, readMember);

/** What the server lets the user do with a filter. Members can always be chosen. */
interface FilterPermissions {
  /** Clear it with one tap. Without a word of it, that is allowed. */
  readonly edit?: boolean;
  readonly remove?: boolean;
}

/** Stands for all members wherever a member's code is expected. */
export const ALL_MEMBERS = "*****ALL MEMBERS*****";

/** The kind of filter for members in the older form: that of servers without `privateCollections`. */
const OLD_MEMBER_FILTER = "dimensionFilter";

/** Where a filter holds each part of its choice, unless it has the older form. */
const FIELDS: { readonly [Part in keyof Chosen]: keyof Filter } = {
  members: "members",
  isExcluded: "isExclude",
  isWhole: "knowsAll",
};

/** It narrows nothing but the figures of these dates. Their ids may be numbers. */
export function isOfDateSetup(
  { group, dateSetupId }: { readonly group?: unknown; readonly dateSetupId?: unknown },
  wanted: string | undefined,
): boolean {
  return group === "date" && readWord(dateSetupId) === wanted;
}

/** One filter of the open dashboard, or of one of its widgets. */
export class Filter extends recordOf({
  id: json<number | string>(),
  identifier: json<string | number>(),
  type: text(),
  group: text(),
  name: text(),
  title: text(),
  displayText: text(),
  /** The older form's word for what is chosen. */
  displayValue: text(),
  collectionName: text(),
  /** The title of the widget that sets this filter by what is in focus there. */
  widgetLinkingSourceWidgetTitle: text(),
  keyId: number(),
  dimId: number(),
  widgetId: number(),
  dateSetupId: json<string>(),
  isExclude: flag(),
  /** What `isExclude` is in the older form: "exclude" or "include". */
  dimFilterType: text(),
  filterType: text(),
  members: field(readMembers),
  /** How many are chosen, also where only some are listed. */
  memberCount: number(),
  /** The client knows that no other member is chosen. No server says so. */
  knowsAll: flag(),
  options: field(readList(readOption)),
  /** The chosen members in the older form. */
  selectedOptions: field(readMembers),
  /** The same once more, with names. */
  selectedMembers: field(readList(readObject({ hostCode: readWord, name: readWord }))),
  properties: object<JsonObject>(),
  collection: object<JsonObject>(),
  /** The server works out anew who is meant. */
  isDynamic: flag(),
  filterTreeFilter: object<{ readonly formulaString?: string }>(),
  permissions: object<FilterPermissions>(),
  isVisibleToAdvancedViewers: json<boolean>(),
  benchmarkingOptions: json<unknown>(),
}) {
  /** What the line under the dashboard's title says of this filter; empty when it lets all pass. */
  summarize(texts: Texts): string {
    if (this.isOfDates || this.isOfPrices) return this.chosenForAll;
    const names = this.#chosenMembers;
    return this.isExcluded ? markExcluded(names, texts) : names;
  }

  /** The dates or prices of all widgets; empty where each keeps its own. */
  get chosenForAll(): string {
    const [{ name = "", value = name } = {}] = this.chosen;
    return value === "" || isTextOf("IDS_MOD_EQUIV_NONE", name) ? "" : name || value;
  }

  /** It has the older form. */
  get isOld(): boolean {
    return [OLD_MEMBER_FILTER, "dateFilter", "equivFilter"].includes(this.type);
  }

  /** Its members are chosen one by one. Those of a saved collection are not: that has a type of its own. */
  get isOfMembers(): boolean {
    return [OLD_MEMBER_FILTER, "filterWidget", "tempCollection"].includes(this.type);
  }

  get isOfDates(): boolean {
    return this.type === "dateFilter" || this.type === "dateWidget";
  }

  /** It chooses the prices that figures are compared with. */
  get isOfPrices(): boolean {
    return this.type === "equivFilter" || this.type === "equivWidget";
  }

  get isExcluded(): boolean {
    return this.isExclude || this.dimFilterType === "exclude";
  }

  /** The key and the dimension of its members, without the collection that they may be of. */
  get keyDimension(): string {
    const { type, keyId, dimId, properties } = this;
    return keyTextOf(type === OLD_MEMBER_FILTER ? (properties ?? {}) : { keyId, dimId });
  }

  /** The ids of what the filter is about, in one text. */
  get keyText(): string {
    const { identifier, type } = this;
    if (type === OLD_MEMBER_FILTER) return this.keyDimension;
    return typeof identifier === "string" ? identifier : this.#idsText;
  }

  get #idsText(): string {
    const { collection, keyId, dimId = -1 } = this;
    const parts = collection
      ? [keyId, dimId, collection.id, collection.categoryId]
      : [keyId, dimId];
    return parts.join(" ");
  }

  get passing(): Chosen {
    const { chosen: members, isExcluded } = this;
    return { members, isExcluded, isWhole: this.#isWhole };
  }

  get #isWhole(): boolean {
    const isListed = this.isOfMembers && !this.isOld && !this.collection;
    return !isListed || this.knowsAll || this.chosen.length === 0;
  }

  /** What is chosen, as the server named it. */
  get chosen(): readonly FilterMember[] {
    if (this.type === OLD_MEMBER_FILTER) return this.#namedOptions;
    if (this.members) return this.members;
    return (this.options ?? []).flatMap((option) =>
      typeof option === "object" && option.selected
        ? [{ name: option.name ?? "", value: option.value ?? "" }]
        : [],
    );
  }

  /** Whether the other one is this filter too, from an earlier or later answer. */
  isSameAs(other: Filter): boolean {
    if (this.type !== other.type || this.group !== other.group) return false;
    if (this.isOld) return this.id === other.id;
    // No request tells apart what has the same name.
    if (this.keyText === other.keyText) return true;
    // The server may have named a collection only after it was applied. It can filter several dates.
    const isOfSameDates = readWord(this.dateSetupId) === readWord(other.dateSetupId);
    const areCollections = this.collection !== undefined && other.collection !== undefined;
    return areCollections && isOfSameDates && this.#idsText === other.#idsText;
  }

  /** The same filter, which lets all members pass. */
  cleared(): Filter {
    return this.choosing([]);
  }

  /** The same filter with these members and no others. */
  choosing(members: readonly FilterMember[]): Filter {
    return this.selecting({ ...this.passing, members, isWhole: true });
  }

  /** The same filter with another choice. */
  selecting(chosen: Chosen): Filter {
    // Until the server has words for the new choice, those for the one before go on, if it let not all pass.
    const displayText = this.#chosenMembers && this.displayText;
    return new Filter({ ...this.toSaved(), displayText, ...this.#write(chosen) });
  }

  /** Takes note of all members of a choice that is known in part. */
  complete(members: readonly FilterMember[]): void {
    this.merge({ members, knowsAll: true });
  }

  #write(choice: Chosen): object {
    if (!this.isOld) {
      const parts = Object.keys(FIELDS) as (keyof Chosen)[];
      return Object.fromEntries(parts.map((part) => [FIELDS[part], choice[part]]));
    }
    const { members, isExcluded } = choice;
    if (this.type === OLD_MEMBER_FILTER) {
      return { selectedOptions: members, dimFilterType: isExcluded ? "exclude" : "include" };
    }
    const [chosen] = members;
    const options = (this.options ?? []).map((option) => {
      const { name, value = name } = typeof option === "object" ? option : { name: option };
      return { name, value, selected: value === chosen?.value };
    });
    const isOffered = !chosen || options.some(({ selected }) => selected);
    return { options: isOffered ? options : [...options, { ...chosen, selected: true }] };
  }

  /** The older form names members in one of three places. One without a name is known by its code. */
  get #namedOptions(): readonly FilterMember[] {
    const { options = [], selectedMembers = [], selectedOptions = [] } = this;
    const listed = options.flatMap((option) => (typeof option === "object" ? [option] : []));
    const names = new Map(
      [
        ...selectedMembers.map(({ hostCode, name }) => [hostCode, name] as const),
        ...[...selectedOptions, ...listed].map(({ value, name }) => [value, name] as const),
      ].filter(([, name]) => name),
    );
    return selectedOptions.map((member) => {
      const name = names.get(member.value) ?? member.value;
      return name === undefined || name === ALL_MEMBERS ? member : { ...member, name };
    });
  }

  get #chosenMembers(): string {
    if (this.selectedOptions) return this.#summaryOfOptions(this.#namedOptions);
    const { displayText, filterTreeFilter, members, type } = this;
    // A collection and a formula choose members that the server need not list.
    const isEmpty = !members?.length && type !== "collection" && !filterTreeFilter;
    return isEmpty ? "" : displayText;
  }

  #summaryOfOptions(selected: readonly FilterMember[]): string {
    const [first] = selected;
    if (!first) return "";
    if (selected.length > 1) return `${this.title} (${selected.length})`;
    return this.properties?.isAllMembers ? "" : (first.name ?? "");
  }
}

/** A filter of which the client knows all that are chosen. */
export type WholeFilter = Filter & { readonly passing: WholeChoice };

export function isWhole(filter: Filter): filter is WholeFilter {
  return filter.passing.isWhole;
}
