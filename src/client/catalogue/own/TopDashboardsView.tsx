import { observer } from "mobx-react-lite";
import { type ReactNode, useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import type { App } from "../../app/App.ts";
import { EntryList } from "../entries/EntryList.tsx";
import type { TopDashboards } from "./TopDashboards.ts";

type Props = { app: App; top: TopDashboards; children?: ReactNode };

export const TopDashboardsView = observer(function TopDashboardsView(props: Props) {
  const { app, top, children } = props;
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
      key={top.list}
      itemId={top.list}
      label={top.list === "favorites" ? texts.FAVORITES : texts.RECENT}
      takesFocus={wasRefreshed}
      entries={top.entries}
      look={top.look}
      empty={empty[userDashboards.status]}
      onOpen={app.catalogue.open}
      onHold={app.catalogue.options.open}
    >
      {children}
    </EntryList>
  );
});
