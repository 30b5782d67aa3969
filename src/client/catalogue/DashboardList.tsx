import { observer } from "mobx-react-lite";
import { EmptyState } from "../../shared/ui/lists/EmptyState.tsx";
import type { App } from "../app/App.ts";
import { EntryList } from "./entries/EntryList.tsx";

/** Shows the current folder, or the results of a search. */
export const DashboardList = observer(function DashboardList({ app }: { app: App }) {
  const { catalogue } = app;
  const { listing, viewMode, emptyListText, setScrollTop, open, title } = catalogue;
  return (
    <EntryList
      key={listing.number}
      itemId="dashboards"
      label={listing.entries.length === 0 ? `${title}, ${emptyListText}` : title}
      takesLostFocus
      entries={listing.entries}
      viewMode={viewMode}
      emptyState={listing.number > 0 && <EmptyState icon="dashboardsb.svg" text={emptyListText} />}
      scrollTop={catalogue.scrollTop}
      onScroll={setScrollTop}
      onOpen={open}
      onLongPress={catalogue.entryActions.tryOpenMenu}
    />
  );
});
