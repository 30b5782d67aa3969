import type { App } from "../../app/App.ts";
import type { TabName } from "../Pages.ts";

interface MenuEntry {
  /** The name of the page that the entry opens, or of its action. */
  readonly id: TabName | "exploreMode" | "notificationTab" | "login" | "reconnect";
  readonly text: string;
  readonly icon: string;
  readonly className: string;
  readonly badge?: string | undefined;
  readonly isShown: boolean;
  readonly open: () => void;
}

/** The server creates a new dashboard for this id, in which the user can explore. */
const EMPTY_GUID = "00000000-0000-0000-0000-000000000000";

export function listMenuEntries(app: App): readonly MenuEntry[] {
  return createAllEntries(app).filter(({ isShown }) => isShown);
}

function createAllEntries(app: App): readonly MenuEntry[] {
  const { alerts, entrance, features, pages, routes, session, texts, user, mainPage } = app;
  const { isLoggedIn } = session;
  const canExplore = features.hasFeature("exploreMode") && session.response?.isExplorer === true;
  return [
    {
      id: "homeTab",
      text: texts.HOME,
      icon: "orvane-homeb.svg",
      className: "home-img",
      isShown: isLoggedIn,
      open: () => {
        pages.offersBack = true;
        routes.go("home");
      },
    },
    {
      id: "dashboardsTab",
      text: texts.DASHBOARDS,
      icon: "dashboardsb.svg",
      className: "dashboards-img",
      isShown: isLoggedIn,
      open: () => routes.go("dashboards"),
    },
    {
      id: "exploreMode",
      text: texts.EXPLORE,
      icon: "exploreg.svg",
      className: "explore-img",
      isShown: isLoggedIn && canExplore,
      open: () => routes.go(`spawndashboard/${EMPTY_GUID}`),
    },
    {
      id: "favoritesTab",
      text: texts.FAVORITES,
      icon: "favb.svg",
      className: "favorites-img",
      isShown: isLoggedIn,
      open: () => routes.go("favorites"),
    },
    {
      id: "notificationTab",
      text: texts.NOTIFICATIONS,
      icon: "bellg.svg",
      className: "push-alerts-img",
      badge: alerts.badgeText,
      isShown: features.hasFeature("notify"),
      open: () => routes.go("alerts"),
    },
    {
      id: "settingsTab",
      text: texts.SETTINGS,
      icon: "settingsb.svg",
      className: "settings-img",
      isShown: isLoggedIn,
      open: () => routes.go("settings"),
    },
    {
      id: "login",
      text: texts.LOGIN,
      icon: "loginb.svg",
      className: "login-img",
      isShown: !isLoggedIn,
      open: pages.openSignInPage,
    },
    {
      id: "reconnect",
      text: texts.RECONNECT,
      icon: "reconnectb.svg",
      className: "reconnect-img",
      // Hidden after a logout, because the next person at the device must not be able to sign in as the
      // previous user.
      isShown:
        !isLoggedIn &&
        mainPage.isOfflineMode &&
        user.userCredentialsStored &&
        !entrance.server.savedSettings.isLeft,
      open: () => void entrance.guard.reconnect(),
    },
    {
      id: "offlineTab",
      text: texts.OFFLINE,
      icon: "offlineb.svg",
      className: "offline-img",
      isShown: true,
      open: () => {
        app.offline.copies.openedFolderId = undefined;
        routes.go("offline");
      },
    },
    {
      id: "helpPage",
      text: texts.IDS_BTN_HELP_H,
      icon: "helpb.svg",
      className: "help-img",
      isShown: !mainPage.isOfflineMode,
      open: () => routes.go("help"),
    },
  ];
}
