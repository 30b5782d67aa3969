import type { JsonObject } from "../../shared/core/json.ts";
import {
  readBoolean,
  readEither,
  readList,
  readLooseObject,
  readObject,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import {
  defineRecord,
  field,
  flag,
  json,
  number,
  object,
  text,
} from "../../shared/core/records.ts";
import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { keyDimensionIdOf } from "./keyDimension.ts";
import { markExcluded } from "./markExcluded.ts";

export interface FilterMember {
  readonly name?: string;
  readonly value?: string;
  readonly selected?: boolean;
}

const readMember = readLooseObject<FilterMember>({
  name: readTextOrNumber,
  value: readTextOrNumber,
  selected: readBoolean,
});

export const readMembers = readList(readMember);

/**
 * The choice in a filter. All parts are required, so that the compiler finds all code that sends or stores
 * it.
 */
export interface FilterSelection {
  readonly members: readonly FilterMember[];
  /** The members are excluded, and all others pass. */
  readonly isExcluded: boolean;
  /**
   * `members` is complete. Of a long choice, servers list only some members, and know the others only as long
   * as the dashboard's handle is valid.
   */
  readonly isWhole: boolean;
}

/** A complete choice, which can be sent without the dashboard's handle. */
export interface WholeSelection extends FilterSelection {
  readonly isWhole: true;
}

export const EMPTY_SELECTION: WholeSelection = { members: [], isExcluded: false, isWhole: true };

/** An option of a filter for dates or prices. Dates are plain texts. */
export type FilterOption = string | FilterMember;

const readOption = readEither(readTextOrNumber, readMember);

/** What the user may do with a filter. Choosing members is always allowed. */
interface FilterPermissions {
  /** Clear the filter with one tap. Allowed by default. */
  readonly edit?: boolean;
  readonly remove?: boolean;
}

/** Sent in place of a member's code to mean all members. */
export const ALL_MEMBERS = "*****ALL MEMBERS*****";

/** The type of member filters in the older format, which servers without `privateCollections` use. */
const OLD_MEMBER_FILTER = "dimensionFilter";

/** The field that holds each part of the choice. The older format has others. */
const FIELDS: { readonly [Part in keyof FilterSelection]: keyof Filter } = {
  members: "members",
  isExcluded: "isExclude",
  isWhole: "knowsAll",
};

/** Whether the filter only applies to the figures of this date setup, whose id may be a number. */
export function isOfDateSetup(
  { group, dateSetupId }: { readonly group?: unknown; readonly dateSetupId?: unknown },
  wanted: string | undefined,
): boolean {
  return group === "date" && readTextOrNumber(dateSetupId) === wanted;
}

/** A filter of the open dashboard, or of one of its widgets. */
export class Filter extends defineRecord({
  id: json<number | string>(),
  identifier: json<string | number>(),
  type: text(),
  group: text(),
  name: text(),
  title: text(),
  displayText: text(),
  /** A description of the choice, in the older format. */
  displayValue: text(),
  collectionName: text(),
  /** The title of the widget whose focused member sets this filter. */
  widgetLinkingSourceWidgetTitle: text(),
  keyId: number(),
  dimId: number(),
  widgetId: number(),
  dateSetupId: json<string>(),
  isExclude: flag(),
  /** "exclude" or "include", in the older format. */
  dimFilterType: text(),
  filterType: text(),
  members: field(readMembers),
  /** The number of chosen members, even if only some are listed. */
  memberCount: number(),
  /** The client knows that `members` is complete. Servers never send this. */
  knowsAll: flag(),
  options: field(readList(readOption)),
  /** The chosen members, in the older format. */
  selectedOptions: field(readMembers),
  /** The same members with their names. */
  selectedMembers: field(
    readList(readObject({ hostCode: readTextOrNumber, name: readTextOrNumber })),
  ),
  properties: object<JsonObject>(),
  collection: object<JsonObject>(),
  /** The server determines the members again each time. */
  isDynamic: flag(),
  filterTreeFilter: object<{ readonly formulaString?: string }>(),
  permissions: object<FilterPermissions>(),
  isVisibleToAdvancedViewers: json<boolean>(),
  benchmarkingOptions: json<unknown>(),
}) {
  /** The text for this filter below the dashboard's title. Empty if all members pass. */
  summarize(texts: Texts): string {
    if (this.isDateFilter || this.isPriceFilter) return this.valueForAllWidgets;
    const names = this.#summary;
    return this.isExcluded ? markExcluded(names, texts) : names;
  }

  /** The dates or prices that apply to all widgets. Empty if each widget uses its own. */
  get valueForAllWidgets(): string {
    const [{ name = "", value = name } = {}] = this.chosenMembers;
    return value === "" || isTranslationOf("IDS_MOD_EQUIV_NONE", name) ? "" : name || value;
  }

  /** Whether the filter has the older format. */
  get hasOldFormat(): boolean {
    return [OLD_MEMBER_FILTER, "dateFilter", "equivFilter"].includes(this.type);
  }

  /** The members are chosen one by one. Saved collections have a type of their own. */
  get isMemberFilter(): boolean {
    return [OLD_MEMBER_FILTER, "filterWidget", "tempCollection"].includes(this.type);
  }

  get isDateFilter(): boolean {
    return this.type === "dateFilter" || this.type === "dateWidget";
  }

  /** Chooses the prices with which figures are compared. */
  get isPriceFilter(): boolean {
    return this.type === "equivFilter" || this.type === "equivWidget";
  }

  get isExcluded(): boolean {
    return this.isExclude || this.dimFilterType === "exclude";
  }

  /** The key and dimension of the members, even if they are from a collection. */
  get keyDimensionId(): string {
    const { type, keyId, dimId, properties } = this;
    return keyDimensionIdOf(type === OLD_MEMBER_FILTER ? (properties ?? {}) : { keyId, dimId });
  }

  /** Identifies what is filtered: its ids in one text. */
  get keyText(): string {
    const { identifier, type } = this;
    if (type === OLD_MEMBER_FILTER) return this.keyDimensionId;
    return typeof identifier === "string" ? identifier : this.#idsText;
  }

  get #idsText(): string {
    const { collection, keyId, dimId = -1 } = this;
    const parts = collection
      ? [keyId, dimId, collection.id, collection.categoryId]
      : [keyId, dimId];
    return parts.join(" ");
  }

  get passing(): FilterSelection {
    const { chosenMembers: members, isExcluded } = this;
    return { members, isExcluded, isWhole: this.#isWhole };
  }

  get #isWhole(): boolean {
    const isListed = this.isMemberFilter && !this.hasOldFormat && !this.collection;
    return !isListed || this.knowsAll || this.chosenMembers.length === 0;
  }

  /** The chosen members, as the server sent them. */
  get chosenMembers(): readonly FilterMember[] {
    if (this.type === OLD_MEMBER_FILTER) return this.#namedMembers;
    if (this.members) return this.members;
    return (this.options ?? []).flatMap((option) =>
      typeof option === "object" && option.selected
        ? [{ name: option.name ?? "", value: option.value ?? "" }]
        : [],
    );
  }

  /** Whether the other object is the same filter, from an earlier or later answer. */
  isSameAs(other: Filter): boolean {
    if (this.type !== other.type || this.group !== other.group) return false;
    if (this.hasOldFormat) return this.id === other.id;
    // Requests can't tell filters apart that have the same key.
    if (this.keyText === other.keyText) return true;
    // The server may have given the collection its name only after it was applied. One collection can filter
    // several date setups.
    const isOfSameDates =
      readTextOrNumber(this.dateSetupId) === readTextOrNumber(other.dateSetupId);
    const areCollections = this.collection !== undefined && other.collection !== undefined;
    return areCollections && isOfSameDates && this.#idsText === other.#idsText;
  }

  /** Returns a copy that lets all members pass. */
  withoutMembers(): Filter {
    return this.withMembers([]);
  }

  /** Returns a copy with exactly these members. */
  withMembers(members: readonly FilterMember[]): Filter {
    return this.withSelection({ ...this.passing, members, isWhole: true });
  }

  /** Returns a copy with this choice. */
  withSelection(chosen: FilterSelection): Filter {
    // Until the server describes the new choice, keep the previous description, if there was a choice.
    const displayText = this.#summary && this.displayText;
    return new Filter({ ...this.toSaved(), displayText, ...this.#toFields(chosen) });
  }

  /** Adds the chosen members that the server had not listed. */
  completeMembers(members: readonly FilterMember[]): void {
    this.merge({ members, knowsAll: true });
  }

  #toFields(choice: FilterSelection): object {
    if (!this.hasOldFormat) {
      const parts = Object.keys(FIELDS) as (keyof FilterSelection)[];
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

  /**
   * The older format has the names of members in one of three places. A member without a name is shown by its
   * code.
   */
  get #namedMembers(): readonly FilterMember[] {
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

  get #summary(): string {
    if (this.selectedOptions) return this.#summaryOfOptions(this.#namedMembers);
    const { displayText, filterTreeFilter, members, type } = this;
    // Collections and formulas choose members that the server need not list.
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

export type WholeFilter = Filter & { readonly passing: WholeSelection };

export function isWhole(filter: Filter): filter is WholeFilter {
  return filter.passing.isWhole;
}
