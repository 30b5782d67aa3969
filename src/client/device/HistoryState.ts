import type { ListState } from "../catalogue/Catalogue.ts";
import type { StoredLocation } from "../connection/User.ts";
import type { DashboardState } from "../dashboard/DashboardState.ts";

/** The part of a history entry that is the same for all pages. */
interface EntryState {
  /**
   * The position of the entry, counted from the client's first page. Undefined if the user has typed the
   * address.
   */
  readonly page?: number;
  /** The name of the visit to which the entry belongs. */
  readonly owner?: string;
  /** The location from a link that was opened before the sign-in. */
  readonly location?: StoredLocation;
}

/** The state in which the user left a page. */
export interface PageState extends ListState, DashboardState {}

/** Everything that a history entry contains. It may have been written by an older version of the client. */
export interface HistoryState extends EntryState, PageState {}

/** Returns only the state in which the user left the page. */
export function pageStateOf(state: HistoryState): PageState {
  const { page: _page, owner: _owner, location: _location, ...pageState } = state;
  return pageState satisfies PageState & { readonly [Field in keyof EntryState]?: never };
}
