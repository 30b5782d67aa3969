import { observer } from "mobx-react-lite";
import { type ReactNode, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import type { App } from "../../app/App.ts";
import { EntryList } from "../entries/EntryList.tsx";
import type { FavoritesOrRecent } from "./FavoritesOrRecent.ts";

type Props = { app: App; list: FavoritesOrRecent; children?: ReactNode };

export const FavoritesOrRecentView = observer(function FavoritesOrRecentView(props: Props) {
  const { app, list, children } = props;
  const { texts } = app;
  const { userDashboards } = app.catalogue;
  const [wasRefreshed, setRefreshed] = useState(false);
  const refresh = () => {
    setRefreshed(true);
    void userDashboards.load();
  };
  const empty = {
    loading: <LoadingDots />,
    ready: <EmptyState icon="favb.svg" text={texts.EMPTY} />,
    failed: (
      <EmptyState icon="dashboardsb.svg" text={userDashboards.failure}>
        <Button onPress={refresh}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    ),
  };
  return (
    <EntryList
      key={list.kind}
      itemId={list.kind}
      label={list.kind === "favorites" ? texts.FAVORITES : texts.RECENT}
      takesLostFocus={wasRefreshed}
      entries={list.entries}
      viewMode={list.viewMode}
      emptyState={empty[userDashboards.status]}
      onOpen={app.catalogue.open}
      onLongPress={app.catalogue.entryActions.tryOpenMenu}
    >
      {children}
    </EntryList>
  );
});
