import { observer } from "mobx-react-lite";
import type { App } from "../../app/App.ts";
import { ViewModeSwitch } from "../../catalogue/entries/ViewModeSwitch.tsx";
import { FavoritesOrRecentSwitch } from "../../catalogue/own/FavoritesOrRecentSwitch.tsx";
import { FavoritesOrRecentView } from "../../catalogue/own/FavoritesOrRecentView.tsx";
import { SearchBox } from "../../catalogue/SearchBox.tsx";
import { GlobalFilterSummary } from "../../filters/global/GlobalFilterSummary.tsx";
import { LocationButtons } from "../../location/LocationButtons.tsx";
import { Page } from "../../shell/Page.tsx";
import { InformationBoxes } from "./InformationBoxes.tsx";

export const HomePage = observer(function HomePage({ app }: { app: App }) {
  const { home, pages, routes, texts } = app;
  const { homePageList: list } = home;
  return (
    <Page
      app={app}
      tab="homeTab"
      itemId="homeToolbar"
      backId={pages.offersBack && routes.canGoBack && "homeBackBtn"}
      title={texts.HOME}
      actions={<LocationButtons locations={app.locations} />}
      tools={
        <>
          <FavoritesOrRecentSwitch list={list} />
          <SearchBox field={home.searchField} />
          <ViewModeSwitch
            gridId="dashboardGrid"
            listId="dashboardList"
            viewMode={list.viewMode}
            onChange={list.setViewMode}
          />
        </>
      }
    >
      <FavoritesOrRecentView app={app} list={list}>
        {home.information.canUserView && <InformationBoxes app={app} />}
        <GlobalFilterSummary global={app.filters.global} />
      </FavoritesOrRecentView>
    </Page>
  );
});
