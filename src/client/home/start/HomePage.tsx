import { observer } from "mobx-react-lite";
import type { App } from "../../app/App.ts";
import { LookSwitch } from "../../catalogue/entries/LookSwitch.tsx";
import { TopDashboardsSwitch } from "../../catalogue/own/TopDashboardsSwitch.tsx";
import { TopDashboardsView } from "../../catalogue/own/TopDashboardsView.tsx";
import { SearchBox } from "../../catalogue/SearchBox.tsx";
import { GlobalFilterSummary } from "../../filters/global/GlobalFilterSummary.tsx";
import { LocationButtons } from "../../location/LocationButtons.tsx";
import { Page } from "../../shell/Page.tsx";
import { InformationBoxes } from "./InformationBoxes.tsx";

export const HomePage = observer(function HomePage({ app }: { app: App }) {
  const { home, pages, routes, texts } = app;
  const { topDashboards: top } = home;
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
          <TopDashboardsSwitch top={top} />
          <SearchBox field={home.search} />
          <LookSwitch
            gridId="dashboardGrid"
            listId="dashboardList"
            look={top.look}
            onChange={top.setLook}
          />
        </>
      }
    >
      <TopDashboardsView app={app} top={top}>
        {home.information.isAllowed && <InformationBoxes app={app} />}
        <GlobalFilterSummary global={app.filters.global} />
      </TopDashboardsView>
    </Page>
  );
});
