import type { App } from "./App.ts";
import type { RouteHandler } from "./Routes.ts";

/** What each route of the address shows, given what stands behind its name. */
export function routeTable(app: App): { readonly [name: string]: RouteHandler } {
  /** Without a session the route stays in the address, and runs after the sign-in. */
  const online =
    (show: RouteHandler): RouteHandler =>
    (argument) => {
      if (!app.session.isLoggedIn) return app.viewport.show("login");
      app.viewport.isOfflineMode = false;
      show(argument);
    };
  return {
    home: () => app.home.viewHome(),
    favorites: online(() => void app.home.viewFavorites()),
    settings: online(() => app.home.show("settingsTab")),
    help: online(() => app.home.help.open()),
    offline: () => app.home.viewOffline(),
    alerts: () => app.home.show("alertHistoryCard"),
    dashboards: online((reference) => {
      if (reference === "") void app.catalogue.showDashboards();
      else void app.dashboards.showDashboard(reference);
    }),
    spawndashboard: online((route) => void app.dashboards.spawnDashboard(route)),
    search: online((text) => void app.catalogue.viewSearchResults(text)),
  };
}
