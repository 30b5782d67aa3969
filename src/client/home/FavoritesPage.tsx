import { observer } from "mobx-react-lite";
import type { App } from "../app/App.ts";
import { LookSwitch } from "../catalogue/entries/LookSwitch.tsx";
import { TopDashboardsSwitch } from "../catalogue/own/TopDashboardsSwitch.tsx";
import { TopDashboardsView } from "../catalogue/own/TopDashboardsView.tsx";
import { Page } from "../shell/Page.tsx";

export const FavoritesPage = observer(function FavoritesPage({ app }: { app: App }) {
  const { favorites: top } = app.home;
  return (
    <Page
      app={app}
      tab="favoritesTab"
      itemId="favoritesToolbar"
      backId="favoritesBackBtn"
      title={app.texts.FAVORITES}
      tools={
        <>
          <TopDashboardsSwitch top={top} />
          <LookSwitch
            gridId="dashboardGrid"
            listId="dashboardList"
            look={top.look}
            onChange={top.setLook}
          />
        </>
      }
    >
      <TopDashboardsView app={app} top={top} />
    </Page>
  );
});
