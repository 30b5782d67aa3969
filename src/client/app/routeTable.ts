import { readReference } from "../dashboard/DashboardReference.ts";
import type { RouteHandler } from "../shell/Routes.ts";
import type { App } from "./App.ts";

type OpenPage = (argument: string) => void;

/** Returns the function that opens each page, by the first part of its route. `argument` is the rest. */
export function routeTable(app: App): { readonly [name: string]: RouteHandler } {
  /**
   * Wraps a page that needs a session. Without one, the sign-in page opens, and the route stays in the
   * address until the user has signed in.
   */
  const inOnlineMode =
    (openPage: OpenPage): RouteHandler =>
    (argument, isBackAfterCancel) => {
      const { guard } = app.entrance;
      if (!app.session.isLoggedIn) {
        app.pages.cancelLoading();
        return guard.isLostConnectionShown ? undefined : app.mainPage.show("login");
      }
      app.mainPage.isOfflineMode = false;
      if (!isBackAfterCancel || !app.dashboards.tryReturnToCurrent()) openPage(argument);
    };
  const inOfflineMode =
    (openPage: OpenPage): RouteHandler =>
    (argument) => {
      if (app.session.isLocked) return app.mainPage.show("login");
      app.mainPage.isOfflineMode = true;
      // The browser's back button may have led here from the sign-in page. If so, leave that page.
      app.mainPage.show("home");
      openPage(argument);
    };
  return {
    home: inOnlineMode(() => app.home.showHomePage()),
    favorites: inOnlineMode(() => app.home.showFavoritesPage()),
    settings: inOnlineMode(() => app.pages.show("settingsTab")),
    help: inOnlineMode(() => app.home.help.openSite()),
    offline: inOfflineMode(() => {
      app.pages.show("offlineTab");
      void app.offline.copies.loadFolders();
    }),
    "offline-dashboard": inOfflineMode((internalId) => void app.offline.openCopy(internalId)),
    alerts: inOnlineMode((run) => app.alerts.openFromRoute(run)),
    dashboards: inOnlineMode((reference) => {
      if (readReference(reference)) void app.dashboards.showDashboard(reference);
      else void app.catalogue.showFolder(reference);
    }),
    spawndashboard: inOnlineMode((route) => void app.dashboards.openExploreRoute(route)),
    search: inOnlineMode((text) => void app.catalogue.showSearchResults(text)),
  };
}
