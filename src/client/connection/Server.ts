import { Events } from "../../shared/core/Events.ts";
import { parseJson, renameEntry } from "../../shared/core/json.ts";
import { Latest } from "../../shared/core/Latest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { addressBelow } from "./addresses.ts";
import type { Connection } from "./Connection.ts";
import type { Features } from "./Features.ts";
import type { HelpSite } from "./HelpSite.ts";
import type { ServerTheme } from "./ServerTheme.ts";
import { readStyleSettings, type StyleSettings } from "./StyleSettings.ts";
import type { ServerSettingsEntry, User, UserStore } from "./User.ts";
import { writeRequest } from "./writeRequest.ts";

const SETTINGS_TIMEOUT_MS = 10_000;
/** Without a mask, so that the user can go on typing. Callers that need the answer first show their own. */
const SETTINGS_REQUEST = {
  timeoutMs: SETTINGS_TIMEOUT_MS,
  disallowReconnect: true,
  isRepeatable: true,
  mask: false,
} as const;

const LIST_FIELDS = { resource: "authentication", action: "servers" };

type ServerStatus =
  /** No address is set. */
  | "unset"
  | "asking"
  /** The data sets are known. */
  | "ready"
  /** Something answered, but not with data sets. */
  | "failed"
  | "silent";

/** The dashboard server in use, its data sets, and the settings of the chosen data set. */
export class Server {
  readonly events = new Events<{
    settingsloaded: [StyleSettings];
    /** The client has switched to another data set, possibly at another server. */
    left: [{ isOtherServer: boolean }];
    /** The data set has another position in the server's list. These are its old and new keys. */
    moved: [{ from: string; to: string }];
  }>();
  readonly theme: ServerTheme;
  readonly help: HelpSite;
  status: ServerStatus = "unset";
  dataSets: readonly string[] = [];
  settings: StyleSettings | undefined;
  /** The settings are those of the data set, not the fallback. */
  hasOwnSettings = false;
  /** Settles when the user can sign in to the server, or it has failed. */
  connected = Promise.resolve();
  readonly #connection: Connection;
  readonly #store: UserStore;
  readonly #features: Features;
  /** The name of the data set to choose first, for example from a link. */
  #wantedDataSet: string | undefined;
  readonly #asking = new Latest();
  readonly #choosing = new Latest();

  constructor(
    connection: Connection,
    store: UserStore,
    features: Features,
    theme: ServerTheme,
    help: HelpSite,
  ) {
    this.#connection = connection;
    this.#store = store;
    this.#features = features;
    this.theme = theme;
    this.help = help;
    observeFields(this, { connected: false });
  }

  get hasFailed(): boolean {
    return this.status === "failed" || this.status === "silent";
  }

  get address(): string {
    return this.#store.user.serverURL;
  }

  /** The position of the chosen data set in the server's list. */
  get dataSetIndex(): number | undefined {
    return this.#store.user.serverIndex;
  }

  /** Identifies the chosen data set among those of all servers. */
  get key(): string {
    return this.keyOf(this.address, this.dataSetIndex);
  }

  keyOf(address: string, index: number | undefined): string {
    return `${index} ${this.#nameOf(address)}`;
  }

  /** Doesn't depend on how the address was typed. */
  #nameOf(address: string): string {
    return this.#connection.baseUrlOf(address).toLowerCase();
  }

  get entry(): ServerSettingsEntry {
    return this.#store.user.serverSettings?.[this.key] ?? {};
  }

  /** Finds a data set by its name or the beginning of its name. Ignores case. */
  dataSetNamed(wanted: string): number | undefined {
    const name = wanted.toLowerCase();
    const known = this.dataSets.map((each) => each.toLowerCase());
    const places = [
      // Another name may differ only in case.
      this.dataSets.indexOf(wanted),
      known.indexOf(name),
      known.findIndex((each) => each.startsWith(name)),
    ];
    return places.find((place) => place >= 0);
  }

  remember(changes: ServerSettingsEntry): void {
    const { user } = this.#store;
    user.serverSettings = { ...user.serverSettings, [this.key]: { ...this.entry, ...changes } };
  }

  /** Connects to a server, loads its data sets, and chooses the one that was used last. */
  connect(address: string, dataSetName?: string): Promise<void> {
    if (address !== "") this.connected = this.#connect(address, dataSetName);
    return this.connected;
  }

  /** Whether a dashboard server answers at this address. Doesn't switch to it. */
  async isAt(address: string): Promise<boolean> {
    const asked = { baseUrl: this.#connection.baseUrlOf(address), headers: { instanceId: "" } };
    const request = writeRequest(asked, LIST_FIELDS, SETTINGS_REQUEST);
    // The host may require a sign-in of its own, which it recognises by its cookies.
    const answer = await this.#connection.http.send({ ...request, takesCookies: true });
    return answer.isOk && isNameList(parseJson(answer.text));
  }

  /** Repeats the request to a server that has failed. Nothing changes until it answers. */
  tryAgain(): Promise<void> {
    this.connected = this.#ask();
    return this.connected;
  }

  /**
   * Reloads the data sets and their sign-in settings. A sign-in sends only a position in their list, where
   * another data set may be by now.
   */
  renewDataSets(): Promise<void> {
    if (this.status === "ready") this.connected = this.#renewDataSets();
    return this.connected;
  }

  /** Chooses a data set and applies its settings. */
  async choose(index: number): Promise<void> {
    const signal = this.#choosing.next();
    const dataSetName = this.dataSets[index] ?? "";
    const isSame = index === this.dataSetIndex && dataSetName === this.#store.user.dataSetName;
    this.hasOwnSettings &&= isSame;
    const dataSet = { serverIndex: index, dataSetName };
    const dataSets = { ...this.#store.user.dataSets, [this.#nameOf(this.address)]: dataSet };
    this.#goTo({ ...dataSet, dataSets });
    const answer = await this.#connection.requestData(
      { resource: "authentication", action: "styleSettings", serverIndex: index },
      { ...SETTINGS_REQUEST, signal },
    );
    // A restarting server may not answer. The settings that it sent before stay valid.
    if (signal.aborted || (!answer.ok && this.hasOwnSettings)) return;
    this.hasOwnSettings = answer.ok;
    // If the settings name no way to sign in, it is by password. If they could not be loaded, it may be any.
    const settings = answer.ok
      ? { loginFederationSupport: "disabled", ...readStyleSettings(answer.data) }
      : await this.#findStandIn(signal);
    if (!signal.aborted) await this.#apply(settings);
  }

  async #connect(address: string, dataSetName: string | undefined): Promise<void> {
    this.#choosing.end();
    const isOther = address !== this.address;
    this.hasOwnSettings &&= !isOther;
    // At another server, a data set with the same name may be a different one.
    const last = this.#store.user.dataSets?.[this.#nameOf(address)] ?? { dataSetName: "" };
    this.#goTo({ serverURL: address, ...(isOther && last) });
    this.#connection.baseUrl = address;
    this.#wantedDataSet = dataSetName;
    this.dataSets = [];
    this.status = "asking";
    // The data set will most likely look as it did last time.
    if (this.entry.cssPath) void this.theme.apply(this.entry.cssPath);
    await this.#ask();
  }

  async #renewDataSets(): Promise<void> {
    const { dataSets } = this;
    const answer = await this.#connection.requestData<unknown>(LIST_FIELDS, SETTINGS_REQUEST);
    // The user may have switched to another server meanwhile.
    if (!answer.ok || !isNameList(answer.data) || this.dataSets !== dataSets) return;
    this.dataSets = answer.data;
    this.#wantedDataSet = undefined;
    // A single data set with another name was only renamed.
    if (dataSets.length === 1 && answer.data.length === 1) return this.choose(0);
    await this.#chooseInitial();
  }

  async #ask(): Promise<void> {
    const signal = this.#asking.next();
    const answer = await this.#connection.requestData<unknown>(LIST_FIELDS, {
      ...SETTINGS_REQUEST,
      signal,
      isRetry: this.hasFailed,
    });
    if (signal.aborted) return;
    if (!answer.ok || !isNameList(answer.data)) {
      this.status = !answer.ok && answer.reason === "network" ? "silent" : "failed";
      // The style sheet may lie at another host. Nothing waits for it.
      void this.theme.apply(this.entry.cssPath);
      return;
    }
    this.status = "ready";
    this.dataSets = answer.data;
    void this.help.find(signal);
    await this.#chooseInitial();
  }

  #goTo(
    place: Partial<Pick<User, "serverURL" | "serverIndex" | "dataSetName" | "dataSets">>,
  ): void {
    const { address, key } = this;
    void this.#store.keep(place);
    if (this.key !== key)
      this.events.fireEvent("left", { isOtherServer: this.address !== address });
  }

  async #chooseInitial(): Promise<void> {
    const { dataSets } = this;
    const named = this.#wantedDataSet ? this.dataSetNamed(this.#wantedDataSet) : undefined;
    if (named !== undefined) return this.choose(named);
    const { dataSetName, serverIndex = 0 } = this.#store.user;
    // The server may have added data sets before the one that was used last.
    if (dataSets[serverIndex] !== dataSetName && dataSets.includes(dataSetName))
      return this.#follow(dataSets.indexOf(dataSetName));
    const index = dataSets[serverIndex] === undefined ? 0 : serverIndex;
    // The data set is gone. The one at its position may contain anything, so the client doesn't sign in there
    // automatically.
    const isGone = !["", dataSets[index]].includes(dataSetName);
    if (isGone) this.events.fireEvent("left", { isOtherServer: false });
    const chosen = this.choose(index);
    if (isGone) this.remember({ isLeft: true });
    await chosen;
  }

  /**
   * Moves all stored settings to the data set's new key, so that none remain for the one at its old position.
   */
  #follow(index: number): Promise<void> {
    const { user } = this.#store;
    const from = this.key;
    user.serverIndex = index;
    user.serverSettings = renameEntry(user.serverSettings ?? {}, from, this.key);
    this.events.fireEvent("moved", { from, to: this.key });
    return this.choose(index);
  }

  async #apply(settings: StyleSettings): Promise<void> {
    this.settings = settings;
    this.#features.overrides = settings.features ?? {};
    this.events.fireEvent("settingsloaded", settings);
    const cssPath = settings.cssPath
      ? addressBelow(this.#connection.baseUrl, settings.cssPath)
      : undefined;
    const { biometricLogin, loginFederationSupport, preventRootedDevices } = settings;
    this.remember({ biometricLogin, cssPath, loginFederationSupport, preventRootedDevices });
    void this.#store.save();
    await this.theme.apply(cssPath);
  }

  /** The fallback if the settings of a data set can't be loaded: one file for all data sets. */
  async #findStandIn(signal: AbortSignal): Promise<StyleSettings> {
    const { biometricLogin, cssPath, loginFederationSupport, preventRootedDevices } = this.entry;
    const address = `${this.#connection.baseUrl}/MobileConfig.json`;
    const request = { address, timeoutMs: SETTINGS_TIMEOUT_MS, signals: [signal] };
    const answer = await this.#connection.http.send(request);
    return {
      ...readStyleSettings({ cssPath }),
      ...readStyleSettings(answer.isOk ? parseJson(answer.text) : undefined),
      // The ways to sign in and the rules for devices stay as they were last known.
      ...readStyleSettings({ biometricLogin, loginFederationSupport, preventRootedDevices }),
    };
  }
}

function isNameList(data: unknown): data is readonly string[] {
  return Array.isArray(data) && data.length > 0 && data.every((name) => typeof name === "string");
}
