import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import type { Fields } from "../../widgets/json.ts";
import type { ColumnSettings } from "../columns/ColumnSettings.ts";

/** What a user has changed in one widget. */
export interface WidgetChanges {
  /** The steps, in the format of the phone client. */
  readonly downLevels: readonly Fields[];
  /** Sorts by one field, or by several. */
  readonly sort?: Fields | readonly Fields[];
  /** The page of the grid. The first is 1. */
  readonly page?: number;
  /** Display properties that differ from those of the dashboard. */
  readonly properties?: Fields;
  readonly columns?: ColumnSettings;
  readonly selected?: SelectedMember | undefined;
  /** The host codes of the members whose figures are added up. */
  readonly checked?: readonly string[];
  /** The paths of the expanded rows in the grid. */
  readonly expanded?: readonly string[];
}

interface SelectedMember {
  readonly index: number;
  readonly hostCode: string;
  readonly name: string;
  /** The levels from the first down to the member, as the page has sent them. */
  readonly path: readonly unknown[];
}

/** Filters that limit what the recipients of a dashboard can see. */
export interface RecipientFilters {
  /** The members, collections and rules, as the page has sent them. */
  readonly items: readonly unknown[];
  /**
   * Returns the members that each filter selects, in the format of the phone client's requests. They depend
   * on the filters of the dashboard, because rules may refer to its dates.
   */
  readonly select: (filters: Fields) => readonly Fields[];
}

export const UNCHANGED: WidgetChanges = { downLevels: [] };

/** The state of an open dashboard. */
export interface Now {
  readonly content: DashboardContent;
  /** The filters of the whole dashboard, in the format of the phone client's requests. */
  readonly filters?: Fields | undefined;
  readonly recipientFilters?: RecipientFilters;
  readonly changes: ReadonlyMap<number, WidgetChanges>;
}
