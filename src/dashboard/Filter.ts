import { flag, json, number, recordOf, text } from "../core/records.ts";
import type { JsonObject } from "../widgets/Widget.ts";

export interface FilterMember {
  readonly name?: string;
  readonly value?: string;
  readonly selected?: boolean;
}

/** What a filter for dates or price bases offers. Dates are plain texts. */
export type FilterOption =
  | string
  | {
      readonly name?: string;
      readonly value?: string | null;
      readonly description?: string;
      readonly selected?: boolean;
    };

/** One filter of the open dashboard. */
export class Filter extends recordOf({
  id: json<number | string>(),
  identifier: json<string | number>(),
  type: text(),
  group: text(),
  title: text(),
  displayText: text(),
  keyId: number(),
  dimId: number(),
  isExclude: flag(),
  /** What `isExclude` is to an older server: "exclude" or "include". */
  dimFilterType: text(),
  members: json<readonly FilterMember[]>(),
  options: json<readonly FilterOption[]>(),
  /** The chosen members, where an older server describes the filter. */
  selectedOptions: json<readonly FilterMember[]>(),
  properties: json<JsonObject>(),
  collection: json<JsonObject>(),
}) {
  /** What the line under the dashboard's title says of this filter; empty when it lets all pass. */
  get summary(): string {
    if (this.selectedOptions) return this.#summaryOfOptions(this.selectedOptions);
    if (this.type === "dateWidget" || this.type === "equivWidget") return "";
    const isEmpty = !this.members?.length && this.type !== "collection";
    return isEmpty ? "" : this.displayText;
  }

  /** The same filter, which lets all members pass. */
  cleared(): Filter {
    return this.selecting([]);
  }

  /** The same filter with other members. */
  selecting(members: readonly FilterMember[]): Filter {
    const chosen = this.selectedOptions ? { selectedOptions: members } : { members };
    return new Filter({ ...this.toSaved(), ...chosen });
  }

  #summaryOfOptions(selected: readonly FilterMember[]): string {
    const [first] = selected;
    if (!first) return "";
    if (selected.length > 1) return `${this.title} (${selected.length})`;
    return this.properties?.isAllMembers ? "" : (first.name ?? "");
  }
}
