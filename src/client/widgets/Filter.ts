import { isObject, type JsonObject } from "../../shared/core/json.ts";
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
import { addExcludedLabel } from "./addExcludedLabel.ts";
import { keyDimensionIdOf } from "./keyDimension.ts";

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

export const readFilterMembers = readList(readMember);

/**
 * What the user has selected in a filter. All fields are required, so that the compiler finds code that
 * doesn't send or store one of them.
 */
export interface FilterSelection {
  readonly members: readonly FilterMember[];
  /** All members except the listed ones pass the filter. */
  readonly isExcluded: boolean;
  /**
   * Whether `members` is complete. Servers list only some members of a long selection. They know the others
   * as long as the dashboard's handle is valid.
   */
  readonly isComplete: boolean;
}

/** A selection that lists all its members. Therefore, it can be sent without the dashboard's handle. */
export interface CompleteSelection extends FilterSelection {
  readonly isComplete: true;
}

export const EMPTY_SELECTION: CompleteSelection = {
  members: [],
  isExcluded: false,
  isComplete: true,
};

/** An option in a filter for dates or prices. Dates are plain texts, such as "Last 30 days". */
export type FilterOption = string | FilterMember;

const readOption = readEither(readTextOrNumber, readMember);

/** What the user may do with the filter, beside selecting members. */
interface FilterPermissions {
  /** Whether the user may clear the filter with one tap. True by default. */
  readonly edit?: boolean;
  readonly remove?: boolean;
}

/** Stands for all members in fields that usually contain a host code. */
export const ALL_MEMBERS = "*****ALL MEMBERS*****";

/**
 * The type of member filters at servers without `privateCollections`. These servers use an older format of
 * filters.
 */
const OLD_MEMBER_FILTER = "dimensionFilter";

/**
 * The field of `Filter` that stores each part of a selection. Filters in the older format use other fields.
 */
const SELECTION_FIELDS: { readonly [Part in keyof FilterSelection]: keyof Filter } = {
  members: "members",
  isExcluded: "isExclude",
  isComplete: "knowsAll",
};

/**
 * Whether the filter only applies to the figures of this date setup. Some servers send the id as a number.
 */
export function belongsToDateSetup(
  { group, dateSetupId }: { readonly group?: unknown; readonly dateSetupId?: unknown },
  wantedId: string | undefined,
): boolean {
  return group === "date" && readTextOrNumber(dateSetupId) === wantedId;
}

export class Filter extends defineRecord({
  id: json<number | string>(),
  identifier: json<string | number>(),
  type: text(),
  group: text(),
  name: text(),
  title: text(),
  displayText: text(),
  /** The selection as a text for the user. Only sent by older servers. */
  displayValue: text(),
  collectionName: text(),
  /** If the selection is the member that is focused in a widget, the title of this widget. */
  widgetLinkingSourceWidgetTitle: text(),
  keyId: number(),
  dimId: number(),
  widgetId: number(),
  dateSetupId: json<string>(),
  isExclude: flag(),
  /** "exclude" or "include". Only used by older servers. */
  dimFilterType: text(),
  filterType: text(),
  members: field(readFilterMembers),
  /** The number of selected members. It may be greater than the length of `members`. */
  memberCount: number(),
  /** Whether `members` lists the whole selection. Set by the client, never by the server. */
  knowsAll: flag(),
  options: field(readList(readOption)),
  /** The selected members. Only used by older servers. */
  selectedOptions: field(readFilterMembers),
  /** The names of the members in `selectedOptions`. Only sent by older servers. */
  selectedMembers: field(
    readList(readObject({ hostCode: readTextOrNumber, name: readTextOrNumber })),
  ),
  properties: object<JsonObject>(),
  collection: object<JsonObject>(),
  /** The filter uses a collection whose members the server determines again for each request. */
  isDynamic: flag(),
  filterTreeFilter: object<{ readonly formulaString?: string }>(),
  permissions: object<FilterPermissions>(),
  isVisibleToAdvancedViewers: json<boolean>(),
  benchmarkingOptions: json<unknown>(),
}) {
  /** Describes the selection for the line under the dashboard's title. Empty if all members pass. */
  summarize(texts: Texts): string {
    if (this.isDateFilter || this.isPriceFilter) return this.valueForAllWidgets;
    const names = this.#summary;
    return this.isExcluded ? addExcludedLabel(names, texts) : names;
  }

  /** The selected dates or prices. Empty if each widget uses its own. */
  get valueForAllWidgets(): string {
    const [{ name = "", value = name } = {}] = this.chosenMembers;
    return value === "" || isTranslationOf("IDS_MOD_EQUIV_NONE", name) ? "" : name || value;
  }

  get hasOldFormat(): boolean {
    return [OLD_MEMBER_FILTER, "dateFilter", "equivFilter"].includes(this.type);
  }

  /**
   * Whether the user selects single members in this filter. Filters for saved collections have another type.
   */
  get isMemberFilter(): boolean {
    return [OLD_MEMBER_FILTER, "filterWidget", "tempCollection"].includes(this.type);
  }

  get isDateFilter(): boolean {
    return this.type === "dateFilter" || this.type === "dateWidget";
  }

  /** Whether the filter sets the prices with which figures are calculated. */
  get isPriceFilter(): boolean {
    return this.type === "equivFilter" || this.type === "equivWidget";
  }

  get isExcluded(): boolean {
    return this.isExclude || this.dimFilterType === "exclude";
  }

  /**
   * The key and dimension of the filtered members, such as "1 3". If the filter uses a collection, these are
   * the key and dimension of its members.
   */
  get keyDimensionId(): string {
    const { type, keyId, dimId, properties } = this;
    return keyDimensionIdOf(type === OLD_MEMBER_FILTER ? (properties ?? {}) : { keyId, dimId });
  }

  /** Identifies what is filtered. Unlike `keyDimensionId`, this differs for each collection. */
  get filterKey(): string {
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

  get selection(): FilterSelection {
    const { chosenMembers: members, isExcluded } = this;
    return { members, isExcluded, isComplete: this.#isComplete };
  }

  get #isComplete(): boolean {
    const isListed = this.isMemberFilter && !this.hasOldFormat && !this.collection;
    return !isListed || this.knowsAll || this.chosenMembers.length === 0;
  }

  /** The selected members, in the order and the format in which the server has sent them. */
  get chosenMembers(): readonly FilterMember[] {
    if (this.type === OLD_MEMBER_FILTER) return this.#namedMembers;
    if (this.members) return this.members;
    return (this.options ?? []).flatMap((option) =>
      typeof option === "object" && option.selected
        ? [{ name: option.name ?? "", value: option.value ?? "" }]
        : [],
    );
  }

  /** Whether both objects describe the same filter, although they are from different answers. */
  isSameAs(other: Filter): boolean {
    if (this.type !== other.type || this.group !== other.group) return false;
    if (this.hasOldFormat) return this.id === other.id;
    // Requests identify filters by this key. So for the server, two filters with the same key are the same.
    if (this.filterKey === other.filterKey) return true;
    // The key of a collection may change when it is applied, so compare the ids instead. The same collection
    // can filter several date setups, so compare these, too.
    const isOfSameDates =
      readTextOrNumber(this.dateSetupId) === readTextOrNumber(other.dateSetupId);
    const areCollections = this.collection !== undefined && other.collection !== undefined;
    return areCollections && isOfSameDates && this.#idsText === other.#idsText;
  }

  /**
   * Whether an item in a widget's `filters`, or in one of its steps, stands for this filter. Unlike for
   * `isSameAs`, their identifiers may differ.
   */
  matchesFilterItem({ type, group, collection, ...by }: JsonObject): boolean {
    const hasSameType = this.hasOldFormat
      ? group === "workspace"
      : this.type === type && this.group === group;
    const idsOf = (value: unknown) =>
      isObject(value) ? [value.id, value.categoryId].join(" ") : undefined;
    return (
      hasSameType &&
      this.keyDimensionId === keyDimensionIdOf(by) &&
      idsOf(this.collection) === idsOf(collection)
    );
  }

  /** Returns a copy without a selection, so that all members pass. */
  withoutMembers(): Filter {
    return this.withMembers([]);
  }

  /** Returns a copy in which exactly these members are selected. */
  withMembers(members: readonly FilterMember[]): Filter {
    return this.withSelection({ ...this.selection, members, isComplete: true });
  }

  /** Returns a copy with another selection. */
  withSelection(selection: FilterSelection): Filter {
    // The server describes the selection in a text. Until it sends a new one, keep the old one.
    const displayText = this.#summary && this.displayText;
    return new Filter({ ...this.getSavedFields(), displayText, ...this.#toFields(selection) });
  }

  /** Call when the client has loaded the selected members that the server had not listed. */
  setCompleteMembers(members: readonly FilterMember[]): void {
    this.merge({ members, knowsAll: true });
  }

  #toFields(selection: FilterSelection): object {
    if (!this.hasOldFormat) {
      const parts = Object.keys(SELECTION_FIELDS) as (keyof FilterSelection)[];
      return Object.fromEntries(parts.map((part) => [SELECTION_FIELDS[part], selection[part]]));
    }
    const { members, isExcluded } = selection;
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
   * Returns the selected members with their names. Older servers send the names in one of three fields. A
   * member without a name is shown by its code.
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
    // If the filter uses a collection or a formula, the server need not list the members.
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

export type CompleteFilter = Filter & { readonly selection: CompleteSelection };

export function hasCompleteSelection(filter: Filter): filter is CompleteFilter {
  return filter.selection.isComplete;
}
