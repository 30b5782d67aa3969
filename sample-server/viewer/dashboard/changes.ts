import type { DashboardContent } from "../../dashboards/definition.ts";
import type { Fields } from "../../widgets/json.ts";
import type { ColumnSettings } from "../columns/ColumnSettings.ts";

/** What a user has made of one widget. */
export interface WidgetChanges {
  /** The way through its members, each step as the phone client writes it. */
  readonly downLevels: readonly Fields[];
  /** By one field, or by several. */
  readonly sort?: Fields | readonly Fields[];
  /** Of its grid, the first is 1. */
  readonly page?: number;
  /** Display properties that differ from those of the dashboard. */
  readonly properties?: Fields;
  readonly columns?: ColumnSettings;
  readonly selected?: SelectedMember | undefined;
  /** The codes of the members whose figures are added up. */
  readonly checked?: readonly string[];
  /** The rows that stand open in its grid, by their paths. */
  readonly expanded?: readonly string[];
}

interface SelectedMember {
  readonly index: number;
  readonly hostCode: string;
  readonly name: string;
  /** Its levels from the first one down, as the page has sent them. */
  readonly path: readonly unknown[];
}

/** What those who get to see the dashboard are limited to. */
export interface RecipientFilters {
  /** As the page has sent them. */
  readonly items: readonly unknown[];
  /**
   * The members that each of them comes to while the dashboard is filtered so, in the form of the
   * phone client's requests. Rules may be about the dates on show.
   */
  readonly select: (filters: Fields) => readonly Fields[];
}

export const UNCHANGED: WidgetChanges = { downLevels: [] };

/** All that makes a difference to what is shown. */
export interface Now {
  readonly content: DashboardContent;
  /** What the whole dashboard is filtered by, in the form of the phone client's requests. */
  readonly filters?: Fields | undefined;
  readonly recipientFilters?: RecipientFilters;
  readonly changes: ReadonlyMap<number, WidgetChanges>;
}
