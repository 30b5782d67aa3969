import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import { log } from "../../../shared/core/log.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { Entrance } from "../../connection/Entrance.ts";
import type { StoredLocation } from "../../connection/User.ts";
import { type DashboardToOpen, writeReference } from "../../dashboard/references.ts";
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
export function isIntent(extras: IntentExtras | null | undefined): extras is IntentExtras {
  if (!extras) return false;
  return namesDashboard(extras) || Boolean(extras.locationSelectionHostCode);
}

interface LinkOptions {
  /** Callers that vouch for the link may bring one with the web's own schemes. */
  readonly allowsWebSchemes?: boolean | undefined;
  /** False: the place that the link names is passed over. */
  readonly choosesPlace?: boolean | undefined;
  /** What the caller knows beyond the link of how the dashboard is to show. */
  readonly more?: DashboardToOpen;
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

  /** Opens the dashboard that a link names, once the user is signed in where it lies. */
  readonly openUrl = async (link: string, options: LinkOptions = {}): Promise<void> => {
    const { allowsWebSchemes = false, choosesPlace = true, more } = options;
    log.trace(`Attempting to open URL: ${redactLinks(link)}`);
    if (!SCHEME.test(link) && !allowsWebSchemes) return;
    const parsed = parseLink(link.replace(SCHEME, ""), this.#entrance.connection.scheme);
    if (!parsed) return;
    const route = routeTo(parsed.dashboard && { ...parsed.dashboard, ...more });
    const target = this.#targetOf(parsed);
    if (target === "unknown") return this.#tellUnknown();
    if (target !== "here" && !(await this.#askToLeave(parsed, target))) return;
    // Nothing of the old session goes to the link's server.
    if (target !== "here") this.#entrance.session.leave();
    this.#show(route, choosesPlace ? parsed.location : undefined);
    if (target === "here") return;
    const { server, viewport } = this.#entrance;
    const connected = server.connect(parsed.address || server.address, parsed.dataSetName);
    // The sign-in may still be asking for a server.
    viewport.show("login");
    await connected;
  };

  #show(route: string, location: StoredLocation | undefined): void {
    const { session, viewport } = this.#entrance;
    const app = session.isLoggedIn ? this.#getApp() : undefined;
    if (!app) this.#letWait(route);
    const go = () => {
      this.#applyLocation(location);
      app?.leavePage();
      app?.routes.go(route);
    };
    // Who stays with unfinished work keeps the places, too.
    if (app) app.pages.leave(go);
    else go();
    // Whoever works offline has to sign in first.
    if (!session.isLoggedIn && viewport.active === "home") viewport.show("login");
  }

  /** It is opened after the sign-in, or as soon as the rest of the client has loaded. */
  #letWait(route: string): void {
    const { page } = this.#entrance.device;
    const { owner, page: position = 0 } = page.state ?? {};
    // Whose entry it is may come back, and finds there what he or she had begun.
    if (owner !== undefined) page.push({ page: position + 1 }, `#${route}`);
    else page.replace({ page: position }, `#${route}`);
  }

  /** Does what an Android app asks for: to open a dashboard or to choose a place. */
  readonly openIntent = (extras: IntentExtras): void => {
    const given = INTENT_KEYS.filter((key) => extras[key] !== undefined && extras[key] !== null);
    const query = new URLSearchParams(given.map((key) => [key, String(extras[key])]));
    if (namesDashboard(extras)) void this.openUrl(`orvane://?${query}`);
    else this.#applyLocation(readLocation(query));
  };

  /** The address is the server's at which the user is; one known as secure needs no mention of it. */
  #isHere(address: string): boolean {
    const { connection, server } = this.#entrance;
    const here = comparedAddress(connection.baseUrlOf(server.address));
    const named = [address, address.replace("http:", "https:")].map(comparedAddress);
    return address === "" || named.includes(here);
  }

  #targetOf({ address, dataSetName }: ParsedLink): Target {
    const { server, user } = this.#entrance;
    if (!this.#isHere(address)) return "server";
    if (dataSetName === undefined || dataSetName === user.dataSetName) return "here";
    // The server has not told its data sets: it has to be asked again.
    if (server.dataSets.length === 0) return "dataSet";
    const named = server.dataSetNamed(dataSetName);
    // Where there is but one, that may have been renamed since.
    if (named === undefined) return server.dataSets.length === 1 ? "here" : "unknown";
    return named === server.dataSetIndex ? "here" : "dataSet";
  }

  /**
   * A place that came before the sign-in waits for it beside the address of its dashboard, and is
   * then the choice of whoever has signed in.
   */
  readonly takeWaitingLocation = (): void => {
    const { page } = this.#entrance.device;
    const { location, ...state } = { ...page.state };
    if (!location) return;
    page.replace(state, page.hash);
    this.#applyLocation(location);
  };

  /** The place holds for all dashboards until the user clears it. */
  #applyLocation(location: StoredLocation | undefined): void {
    if (!location) return;
    const { device, session, store } = this.#entrance;
    if (!session.isLoggedIn) {
      const { hash, state } = device.page;
      device.page.replace({ ...state, location }, hash);
      return;
    }
    void store.keep({ enableLocationService: true, selectedLocations: [location] });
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
      `${texts.IDS_ST_USERDATA_SERVER}: ${escapeMarkup(place ?? "")}`,
      [
        { id: "cancel", text: texts.IDS_BTN_CANCEL_L },
        { id: "login", text: texts.LOGIN, className: "applyBtn" },
      ],
    );
    if (answer !== "login") return false;
    if (target === "server" && !(await this.#isThere(address))) {
      void messages.alert("", texts.SERVER_UNABLE_TO_RESPOND);
      return false;
    }
    const { current } = this.#getApp()?.dashboards ?? {};
    return !current?.isUnfinished || messages.askToDiscard(current.unfinishedPlaces);
  }

  /**
   * Links outlive the move of their server. Who had left the present one for its old address could come back
   * only by heart. Without a present one, there is nothing to lose.
   */
  async #isThere(address: string): Promise<boolean> {
    const { mask, server, texts } = this.#entrance;
    return server.status !== "ready" || mask.until(server.isAt(address), texts.LOADING);
  }
}

/** The same for an address with or without its usual port, with letters as typed or encoded. */
function comparedAddress(address: string): string {
  const url = toUrl(address);
  if (!url) return address;
  const { origin, pathname } = url;
  return `${origin}${decodeUri(pathname) ?? pathname}`.toLowerCase().replace(/\/+$/, "");
}

/** The route that opens a dashboard; without one, the first page. */
export function routeTo(dashboard: DashboardToOpen | undefined): string {
  return dashboard ? `dashboards/${writeReference(dashboard)}` : "home";
}
