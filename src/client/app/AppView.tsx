import { observer } from "mobx-react-lite";
import type { ComponentType } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { FloatingLayersProvider } from "../../shared/ui/floating/FloatingLayer.tsx";
import { PageStack, StackedPage } from "../../shared/ui/PageStack.tsx";
import { AlertsPage } from "../alerts/history/AlertsPage.tsx";
import { EntryActionsView } from "../catalogue/changes/EntryActionsView.tsx";
import { DashboardsPage } from "../home/DashboardsPage.tsx";
import { FavoritesPage } from "../home/FavoritesPage.tsx";
import { HelpPage } from "../home/help/HelpPage.tsx";
import { PasswordExpirationDialogView } from "../home/settings/PasswordExpirationDialogView.tsx";
import { SettingsPage } from "../home/settings/SettingsPage.tsx";
import { HomePage } from "../home/start/HomePage.tsx";
import { LocationPanelView } from "../location/panel/LocationPanelView.tsx";
import { OfflinePage } from "../offline/page/OfflinePage.tsx";
import { FailedPage } from "../shell/FailedPage.tsx";
import { MainMenu } from "../shell/menu/MainMenu.tsx";
import type { TabName } from "../shell/Pages.ts";
import { SandboxedPagesProvider } from "../widgets/panes/SandboxedPage.tsx";
import type { App } from "./App.ts";
import { cardViews } from "./cardViews.tsx";
import { widgetViews } from "./widgetViews.tsx";

const pageViews: { readonly [Tab in Exclude<TabName, "dummy">]: ComponentType<{ app: App }> } = {
  homeTab: HomePage,
  dashboardsTab: ({ app }) => (
    <DashboardsPage app={app} cardViews={cardViews} widgetViews={widgetViews} />
  ),
  favoritesTab: FavoritesPage,
  alertHistoryCard: AlertsPage,
  settingsTab: SettingsPage,
  offlineTab: OfflinePage,
  helpPage: HelpPage,
  failedPage: FailedPage,
};

/** All pages that are available after the sign-in or offline. */
const AppView = observer(function AppView({ app }: { app: App }) {
  const { home, locations, pages, mainPage } = app;
  const isSeen = mainPage.active === "home";
  // Don't show the dialog for a new password before the first page has loaded, because the loading mask would
  // cover it.
  const isUsable = isSeen && home.shownTab !== "dummy" && !mainPage.isOfflineMode;
  const expiration = isUsable ? home.settings.passwordExpiration : undefined;
  return (
    <FloatingLayersProvider value={app.layers}>
      <PageStack
        shownPage={home.shownTab}
        className={classNames("home", pages.isMenuOpen && "menu-opened")}
      >
        {Object.entries(pageViews).map(([name, PageView]) => (
          <StackedPage key={name} name={name} className="page">
            <SandboxedPagesProvider value={isSeen && !expiration}>
              <PageView app={app} />
            </SandboxedPagesProvider>
          </StackedPage>
        ))}
      </PageStack>
      <MainMenu app={app} />
      {locations.visiblePanel && <LocationPanelView locationPanel={locations.visiblePanel} />}
      <EntryActionsView actions={app.catalogue.entryActions} />
      {expiration && <PasswordExpirationDialogView expiration={expiration} />}
    </FloatingLayersProvider>
  );
});

export default AppView;
