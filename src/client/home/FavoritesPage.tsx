import { observer } from "mobx-react-lite";
import type { App } from "../app/App.ts";
import { ViewModeSwitch } from "../catalogue/entries/ViewModeSwitch.tsx";
import { FavoritesOrRecentSwitch } from "../catalogue/own/FavoritesOrRecentSwitch.tsx";
import { FavoritesOrRecentView } from "../catalogue/own/FavoritesOrRecentView.tsx";
import { Page } from "../shell/Page.tsx";

export const FavoritesPage = observer(function FavoritesPage({ app }: { app: App }) {
  const { favoritesPageList: list } = app.home;
  return (
    <Page
      app={app}
      tab="favoritesTab"
      itemId="favoritesToolbar"
      backId="favoritesBackBtn"
      title={app.texts.FAVORITES}
      tools={
        <>
          <FavoritesOrRecentSwitch list={list} />
          <ViewModeSwitch
            gridId="dashboardGrid"
            listId="dashboardList"
            viewMode={list.viewMode}
            onChange={list.setViewMode}
          />
        </>
      }
    >
      <FavoritesOrRecentView app={app} list={list} />
    </Page>
  );
});
