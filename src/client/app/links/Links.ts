import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import { log } from "../../../shared/core/log.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { Entrance } from "../../connection/Entrance.ts";
import type { StoredLocation } from "../../connection/User.ts";
import { type DashboardReference, encodeReference } from "../../dashboard/DashboardReference.ts";
import { redactLinkSecrets } from "../../logging/secrets.ts";
import type { App } from "../App.ts";
import { type ParsedLink, parseLink, readLocation } from "./parseLink.ts";

const SCHEME = /^orvane:\/\//i;

/** The data that an Android app can pass when it opens the client. */
export type IntentExtras = { readonly [name: string]: unknown };

const INTENT_KEYS = [
  "dashboard",
  "id",
  "categoryId",
  "filterValues",
  "filters",
  "filterSelections",
  "ds",
  "locationSelectionHostCode",
  "locationSelectionName",
];

function hasDashboard({ id, dashboard, categoryId }: IntentExtras): boolean {
  const isInCategory = Number.isInteger(Number.parseInt(String(categoryId), 10));
  return Boolean(id || (dashboard && isInCategory));
}

/** Whether the client can do what the Android app requests. */
export function isSupportedIntent(extras: IntentExtras | null | undefined): extras is IntentExtras {
  if (!extras) return false;
  return hasDashboard(extras) || Boolean(extras.locationSelectionHostCode);
}

interface LinkOptions {
  /** Whether links may start with `http:` or `https:`. Only for callers that trust the link. */
  readonly allowsWebSchemes?: boolean | undefined;
  /** Whether the location in the link is selected. True by default. */
  readonly selectsLocation?: boolean | undefined;
  /** Fields to add to the `DashboardReference` in the link. */
  readonly dashboardOptions?: DashboardReference;
}

/** Where a link leads: to the current data set, to another one, or to another server. */
type LinkTarget = "here" | "dataSet" | "server" | "unknown";

/** Opens links from outside the client: from other people, other apps or the system. */
export class Links {
  readonly #entrance: Entrance;
  readonly #getApp: () => App | undefined;

  constructor(entrance: Entrance, getApp: () => App | undefined) {
    this.#entrance = entrance;
    this.#getApp = getApp;
  }

  /** Opens the dashboard in a link. If it belongs to another data set, the user must sign in there first. */
  readonly openUrl = async (link: string, options: LinkOptions = {}): Promise<void> => {
    const { allowsWebSchemes = false, selectsLocation = true, dashboardOptions } = options;
    log.trace(`Attempting to open URL: ${redactLinkSecrets(link)}`);
    if (!SCHEME.test(link) && !allowsWebSchemes) return;
    const parsed = parseLink(link.replace(SCHEME, ""), this.#entrance.connection.scheme);
    if (!parsed) return;
    const route = routeTo(parsed.dashboard && { ...parsed.dashboard, ...dashboardOptions });
    const target = this.#findTarget(parsed);
    if (target === "unknown") return this.#showNotFound();
    if (target !== "here" && !(await this.#confirmLeaving(parsed, target))) return;
    // The link leads to another server or data set, which must not get anything from this session.
    if (target !== "here") this.#entrance.session.endVisit();
    this.#openRoute(route, selectsLocation ? parsed.location : undefined);
    if (target === "here") return;
    const { server, mainPage } = this.#entrance;
    const connected = server.connect(parsed.address || server.address, parsed.dataSetName);
    // Call this even if the sign-in page is already open, because it may still be asking for a server.
    mainPage.show("login");
    await connected;
  };

  #openRoute(route: string, location: StoredLocation | undefined): void {
    const { session, mainPage } = this.#entrance;
    const app = session.isLoggedIn ? this.#getApp() : undefined;
    if (!app) this.#storeRouteInAddress(route);
    const go = () => {
      this.#selectLocation(location);
      app?.closeOverlays();
      app?.routes.go(route);
    };
    // If the user keeps unfinished work, the location doesn't change either.
    if (app) app.pages.leaveIfConfirmed(go);
    else go();
    // A user who works offline must sign in first.
    if (!session.isLoggedIn && mainPage.active === "home") mainPage.show("login");
  }

  /** Stores the route in the address. It is opened after the sign-in, or when `App` has loaded. */
  #storeRouteInAddress(route: string): void {
    const { page } = this.#entrance.device;
    const { owner, page: position = 0 } = page.state ?? {};
    // The current history entry belongs to a user who may return to unfinished work. So add another entry
    // instead of replacing it.
    if (owner !== undefined) page.push({ page: position + 1 }, `#${route}`);
    else page.replace({ page: position }, `#${route}`);
  }

  /** Does what an Android app requests: opens a dashboard or selects a location. */
  readonly openIntent = (extras: IntentExtras): void => {
    const presentKeys = INTENT_KEYS.filter(
      (key) => extras[key] !== undefined && extras[key] !== null,
    );
    const query = new URLSearchParams(presentKeys.map((key) => [key, String(extras[key])]));
    if (hasDashboard(extras)) void this.openUrl(`orvane://?${query}`);
    else this.#selectLocation(readLocation(query));
  };

  /**
   * Whether a link leads to the current server. Links may still start with `http:` after the server has
   * changed to HTTPS.
   */
  #isCurrentServer(address: string): boolean {
    const { connection, server } = this.#entrance;
    const here = normalizeAddress(connection.toBaseUrl(server.address));
    const named = [address, address.replace("http:", "https:")].map(normalizeAddress);
    return address === "" || named.includes(here);
  }

  #findTarget({ address, dataSetName }: ParsedLink): LinkTarget {
    const { server, user } = this.#entrance;
    if (!this.#isCurrentServer(address)) return "server";
    if (dataSetName === undefined || dataSetName === user.dataSetName) return "here";
    // The data sets could not be loaded. Treat this like a link to another data set, so that the client
    // connects again.
    if (server.dataSets.length === 0) return "dataSet";
    const named = server.findDataSetIndex(dataSetName);
    // If the server has only one data set, the link must mean that one. It may have been renamed since the
    // link was written.
    if (named === undefined) return server.dataSets.length === 1 ? "here" : "unknown";
    return named === server.dataSetIndex ? "here" : "dataSet";
  }

  /**
   * Selects the location of a link that was opened before the sign-in. Until then, the history entry stores
   * it.
   */
  readonly applyPendingLocation = (): void => {
    const { page } = this.#entrance.device;
    const { location, ...state } = { ...page.state };
    if (!location) return;
    page.replace(state, page.hash);
    this.#selectLocation(location);
  };

  /** The location applies to all dashboards until the user clears it. */
  #selectLocation(location: StoredLocation | undefined): void {
    if (!location) return;
    const { device, session, userStore } = this.#entrance;
    if (!session.isLoggedIn) {
      const { hash, state } = device.page;
      device.page.replace({ ...state, location }, hash);
      return;
    }
    void userStore.update({ enableLocationService: true, selectedLocations: [location] });
  }

  #showNotFound(): void {
    const { messages, texts } = this.#entrance;
    void messages.alert("", texts.DASHBOARD_NOT_FOUND);
  }

  /**
   * Asks the user before a link opens another server, or signs them out. Links may come from anyone, and the
   * user might type their password at a fake server.
   */
  async #confirmLeaving(
    { address, dataSetName }: ParsedLink,
    target: LinkTarget,
  ): Promise<boolean> {
    const { messages, session, texts } = this.#entrance;
    if (target === "dataSet" && !session.visit) return true;
    const { findDataSetIndex, dataSets } = this.#entrance.server;
    const named = dataSets[findDataSetIndex(dataSetName ?? "") ?? -1];
    const targetName = target === "server" ? address : named;
    const answer = await messages.ask(
      texts.OPEN_DASHBOARD,
      `${texts.IDS_ST_USERDATA_SERVER}: ${escapeMarkup(targetName ?? "")}`,
      [
        { id: "cancel", text: texts.IDS_BTN_CANCEL_L },
        { id: "login", text: texts.LOGIN, className: "applyBtn" },
      ],
    );
    if (answer !== "login") return false;
    if (target === "server" && !(await this.#isReachable(address))) {
      void messages.alert("", texts.SERVER_UNABLE_TO_RESPOND);
      return false;
    }
    const { current } = this.#getApp()?.dashboards ?? {};
    return !current?.hasUnfinishedWork || messages.confirmDiscard(current.unfinishedWorkSummary);
  }

  /**
   * Whether a server answers at the link's address. Old links may lead to a server that has moved. If the
   * client followed them, the user would have to type the current address again. If there is no current
   * server, this isn't checked.
   */
  async #isReachable(address: string): Promise<boolean> {
    const { mask, server, texts } = this.#entrance;
    return (
      server.status !== "ready" || mask.showUntil(server.isDashboardServer(address), texts.LOADING)
    );
  }
}

/**
 * Returns the same text for all spellings of an address: with or without the default port, encoded or not.
 */
function normalizeAddress(address: string): string {
  const url = toUrl(address);
  if (!url) return address;
  const { origin, pathname } = url;
  return `${origin}${decodeUri(pathname) ?? pathname}`.toLowerCase().replace(/\/+$/, "");
}

/** Returns the route that opens a dashboard. Without a dashboard, it is that of the home page. */
export function routeTo(dashboard: DashboardReference | undefined): string {
  return dashboard ? `dashboards/${encodeReference(dashboard)}` : "home";
}
