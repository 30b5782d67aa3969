import type { ListState } from "../catalogue/Catalogue.ts";
import type { StoredLocation } from "../connection/User.ts";
import type { DashboardState } from "../dashboard/DashboardState.ts";

/** What the client notes of each entry of the history, whatever page it is of. */
interface EntryState {
  /** Its position, counted from the client's first page. An address that was typed has none yet. */
  readonly page?: number;
  /** Who has made it. */
  readonly owner?: string;
  /** The place that a link has named, until somebody has signed in. */
  readonly location?: StoredLocation;
}

/** How the user left a page. */
export interface PageState extends ListState, DashboardState {}

/** All that an entry of the history remembers. It outlives a reload, and so the client's version. */
export interface HistoryState extends EntryState, PageState {}

/** How the user left the page of this entry, apart from where that stands. */
export function pageStateOf(state: HistoryState): PageState {
  const { page: _page, owner: _owner, location: _location, ...left } = state;
  return left satisfies PageState & { readonly [Field in keyof EntryState]?: never };
}
