import { readReference } from "../dashboard/references.ts";
import type { RouteHandler } from "../shell/Routes.ts";
import type { App } from "./App.ts";

type Show = (argument: string) => void;

/** Returns the function that opens each page, by the first part of its route. `argument` is the rest. */
export function routeTable(app: App): { readonly [name: string]: RouteHandler } {
  /**
   * Wraps a page that needs a session. Without one, the sign-in page opens, and the route stays in the
   * address until the user has signed in.
   */
  const online =
    (show: Show): RouteHandler =>
    (argument, hasTurnedBack) => {
      const { guard } = app.entrance;
      if (!app.session.isLoggedIn) {
        app.pages.cancelLoading();
        return guard.isAskingUser ? undefined : app.mainPage.show("login");
      }
      app.mainPage.isOfflineMode = false;
      if (!hasTurnedBack || !app.dashboards.tryReturnToCurrent()) show(argument);
    };
  const offline =
    (show: Show): RouteHandler =>
    (argument) => {
      if (app.session.isLocked) return app.mainPage.show("login");
      app.mainPage.isOfflineMode = true;
      // The browser's back button may lead here from the sign-in page.
      app.mainPage.show("home");
      show(argument);
    };
  return {
    home: online(() => app.home.viewHome()),
    favorites: online(() => app.home.viewFavorites()),
    settings: online(() => app.pages.show("settingsTab")),
    help: online(() => app.home.help.open()),
    offline: offline(() => {
      app.pages.show("offlineTab");
      void app.offline.saved.load();
    }),
    "offline-dashboard": offline((internalId) => void app.offline.openCopy(internalId)),
    alerts: online((run) => app.alerts.openFromRoute(run)),
    dashboards: online((reference) => {
      if (readReference(reference)) void app.dashboards.showDashboard(reference);
      else void app.catalogue.showFolder(reference);
    }),
    spawndashboard: online((route) => void app.dashboards.openExploreRoute(route)),
    search: online((text) => void app.catalogue.viewSearchResults(text)),
  };
}
