import { log } from "../../../shared/core/log.ts";
import { applyBaseUrl } from "../../connection/addresses.ts";
import type { Entrance } from "../../connection/Entrance.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { DashboardToOpen } from "../../dashboard/references.ts";
import { redactLinks } from "../../logging/secrets.ts";
import type { App } from "../App.ts";
import { type ParsedLink, parseLink, readLocation } from "./parseLink.ts";

const SCHEME = /^orvane:\/\//i;

/** What an Android app may hand over together with its wish to open the client. */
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

function namesDashboard({ id, dashboard, categoryId }: IntentExtras): boolean {
  const isInCategory = Number.isInteger(Number.parseInt(String(categoryId), 10));
  return Boolean(id || (dashboard && isInCategory));
}

/** An Android app asks for something that the client can do. */
export function isIntent(extras: IntentExtras): boolean {
  return namesDashboard(extras) || Boolean(extras.locationSelectionHostCode);
}

/** Where a link leads, seen from where the user is. */
type Target = "here" | "dataSet" | "server" | "unknown";

/** Links that reach the client from outside: from other people, other apps or the system. */
export class Links {
  readonly #entrance: Entrance;
  readonly #getApp: () => App | undefined;

  constructor(entrance: Entrance, getApp: () => App | undefined) {
    this.#entrance = entrance;
    this.#getApp = getApp;
  }

  /**
   * Opens the dashboard that a link names, once the user is signed in where it lies. A link with
   * the web's own schemes is taken only from callers that vouch for it. They may know more of how
   * the dashboard is to show than the link says.
   */
  readonly openUrl = async (
    link: string,
    allowsWebSchemes = false,
    more: DashboardToOpen = {},
  ): Promise<void> => {
    log.trace(`Attempting to open URL: ${redactLinks(link)}`);
    if (!SCHEME.test(link) && !allowsWebSchemes) return;
    const parsed = parseLink(link.replace(SCHEME, ""));
    if (!parsed) return;
    const route = routeTo(parsed.dashboard && { ...parsed.dashboard, ...more });
    const target = this.#targetOf(parsed);
    if (target === "unknown") return this.#tellUnknown();
    if (target !== "here" && !(await this.#askToLeave(parsed, target))) return;
    // The client's own callers name dashboards only.
    if (!allowsWebSchemes) this.#applyLocation(parsed.location);
    if (target !== "here") return this.#move(parsed, route);
    const { device, session, viewport } = this.#entrance;
    const app = this.#getApp();
    if (session.isLoggedIn && app) return app.routes.go(route);
    // It is opened after the sign-in, or as soon as the rest of the client has loaded.
    device.page.replace({ page: 0 }, `#${route}`);
    // Whoever works offline has to sign in first.
    if (!session.isLoggedIn && viewport.active === "home") viewport.show("login");
  };

  /** Does what an Android app asks for: to open a dashboard or to choose a place. */
  readonly openIntent = (extras: IntentExtras): void => {
    const given = INTENT_KEYS.filter((key) => extras[key] !== undefined && extras[key] !== null);
    const query = new URLSearchParams(given.map((key) => [key, String(extras[key])]));
    if (namesDashboard(extras)) void this.openUrl(`orvane://?${query}`);
    else this.#applyLocation(readLocation(query));
  };

  /** The address is the server's at which the user is; one known as secure needs no mention of it. */
  #isHere(address: string): boolean {
    const here = applyBaseUrl(this.#entrance.server.address).toLowerCase();
    return address === "" || address === here || address.replace("http:", "https:") === here;
  }

  #targetOf({ address, dataSetName }: ParsedLink): Target {
    const { server, user } = this.#entrance;
    if (!this.#isHere(address)) return "server";
    if (dataSetName === undefined || dataSetName === user.dataSetName) return "here";
    // The server has not told its data sets: it has to be asked again.
    if (server.dataSets.length === 0) return "dataSet";
    const named = server.dataSetNamed(dataSetName);
    if (named === undefined) return "unknown";
    return named === server.index ? "here" : "dataSet";
  }

  /** The place holds for all dashboards until the user clears it. */
  #applyLocation(location: StoredLocation | undefined): void {
    if (!location) return;
    const { store, user } = this.#entrance;
    user.enableLocationService = true;
    user.selectedLocations = [location];
    void store.save();
  }

  #tellUnknown(): void {
    const { messages, texts } = this.#entrance;
    void messages.alert("", texts.DASHBOARD_NOT_FOUND);
  }

  /**
   * A link may come from anybody. Nobody is to type a password into a server that he or she never
   * meant to go to, or to be signed out unasked.
   */
  async #askToLeave({ address, dataSetName }: ParsedLink, target: Target): Promise<boolean> {
    const { messages, session, texts } = this.#entrance;
    if (target === "dataSet" && !session.visit) return true;
    const { dataSetNamed, dataSets } = this.#entrance.server;
    const named = dataSets[dataSetNamed(dataSetName ?? "") ?? -1];
    const place = target === "server" ? address : named;
    const answer = await messages.ask(
      texts.OPEN_DASHBOARD,
      `${texts.IDS_ST_USERDATA_SERVER}: ${place}`,
      [
        { id: "cancel", text: texts.IDS_BTN_CANCEL_L },
        { id: "login", text: texts.LOGIN, className: "applyBtn" },
      ],
    );
    return answer === "login";
  }

  /** Lets the user sign in at the link's server. Nothing of the old session goes there. */
  async #move({ address, dataSetName }: ParsedLink, route: string): Promise<void> {
    const { device, server, session } = this.#entrance;
    session.leave();
    device.page.replace({ page: 0 }, `#${route}`);
    await server.connect(address || server.address, dataSetName);
  }
}

/** The route that opens a dashboard; without one, the first page. */
export function routeTo(dashboard: DashboardToOpen | undefined): string {
  return dashboard ? `dashboards/${encodeURIComponent(JSON.stringify(dashboard))}` : "home";
}
