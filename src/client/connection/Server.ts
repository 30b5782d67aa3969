import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { parseJson, renameEntry } from "../../shared/core/json.ts";
import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { resolveAddress } from "./addresses.ts";
import { buildHttpRequest } from "./buildHttpRequest.ts";
import type { Connection } from "./Connection.ts";
import { type DataSetSettings, readDataSetSettings } from "./DataSetSettings.ts";
import type { Features } from "./Features.ts";
import type { HelpSite } from "./HelpSite.ts";
import type { ServerTheme } from "./ServerTheme.ts";
import type { SavedDataSetSettings, User, UserStore } from "./User.ts";

const SETTINGS_TIMEOUT_MS = 10_000;
/**
 * These requests show no mask, so that the user can continue typing. Callers that must wait for the answer
 * show a mask themselves.
 */
const SETTINGS_REQUEST = {
  timeoutMs: SETTINGS_TIMEOUT_MS,
  skipsSessionCheck: true,
  isRepeatable: true,
  mask: false,
} as const;

const DATA_SET_LIST_FIELDS = { resource: "authentication", action: "servers" };

type ServerStatus =
  /** No address is set. */
  | "unset"
  | "asking"
  /** The data sets are known. */
  | "ready"
  /** There was an answer, but it contained no data sets. */
  | "failed"
  | "silent";

/** The current dashboard server, its data sets, and the settings of the selected data set. */
export class Server {
  readonly events = new EventEmitter<{
    settingsloaded: [DataSetSettings];
    /** The client has switched to another data set, possibly at another server. */
    left: [{ isOtherServer: boolean }];
    /**
     * The server has moved the current data set to another position in its list. `from` and `to` are the old
     * and the new key.
     */
    moved: [{ from: string; to: string }];
  }>();
  readonly theme: ServerTheme;
  readonly help: HelpSite;
  status: ServerStatus = "unset";
  dataSets: readonly string[] = [];
  settings: DataSetSettings | undefined;
  /** Whether `settings` are those of the selected data set. Otherwise, they are the server's general ones. */
  hasOwnSettings = false;
  /** Settles when the last attempt to connect has succeeded or failed. */
  connected = Promise.resolve();
  readonly #connection: Connection;
  readonly #store: UserStore;
  readonly #features: Features;
  /** The name of the data set to select after connecting, for example from a link. */
  #preferredDataSet: string | undefined;
  readonly #dataSetsRequest = new LatestRequest();
  readonly #settingsRequest = new LatestRequest();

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

  get isUnavailable(): boolean {
    return this.status === "failed" || this.status === "silent";
  }

  get address(): string {
    return this.#store.user.serverURL;
  }

  /** The position of the selected data set in the server's list. */
  get dataSetIndex(): number | undefined {
    return this.#store.user.serverIndex;
  }

  /**
   * Identifies the selected data set among those of all servers, such as `"0
   * https://dashboards.example.com"`.
   */
  get dataSetKey(): string {
    return this.dataSetKeyOf(this.address, this.dataSetIndex);
  }

  dataSetKeyOf(address: string, index: number | undefined): string {
    return `${index} ${this.#normalizeAddress(address)}`;
  }

  /** Returns the same text for all spellings of an address. */
  #normalizeAddress(address: string): string {
    return this.#connection.toBaseUrl(address).toLowerCase();
  }

  get savedSettings(): SavedDataSetSettings {
    return this.#store.user.serverSettings?.[this.dataSetKey] ?? {};
  }

  /** Finds a data set by its name or the beginning of its name. Ignores case. */
  findDataSetIndex(nameOrPrefix: string): number | undefined {
    const name = nameOrPrefix.toLowerCase();
    const known = this.dataSets.map((each) => each.toLowerCase());
    const candidates = [
      // Prefer an exact match, because another name may differ only in case.
      this.dataSets.indexOf(nameOrPrefix),
      known.indexOf(name),
      known.findIndex((each) => each.startsWith(name)),
    ];
    return candidates.find((index) => index >= 0);
  }

  updateSavedSettings(changes: SavedDataSetSettings): void {
    const { user } = this.#store;
    user.serverSettings = {
      ...user.serverSettings,
      [this.dataSetKey]: { ...this.savedSettings, ...changes },
    };
  }

  /** Connects to a server, loads its data sets, and selects the named one or the one that was used last. */
  connect(address: string, dataSetName?: string): Promise<void> {
    if (address !== "") this.connected = this.#connect(address, dataSetName);
    return this.connected;
  }

  /** Whether a dashboard server answers at this address. Doesn't switch to it. */
  async isDashboardServer(address: string): Promise<boolean> {
    const target = { baseUrl: this.#connection.toBaseUrl(address), headers: { instanceId: "" } };
    const request = buildHttpRequest(target, DATA_SET_LIST_FIELDS, SETTINGS_REQUEST);
    // Send cookies, because a host that requires its own sign-in recognises the user by them.
    const answer = await this.#connection.http.send({ ...request, sendsCookies: true });
    return answer.isOk && isNameList(parseJson(answer.text));
  }

  /** Connects again after a failure. `status` doesn't change until there is an answer. */
  retryConnect(): Promise<void> {
    this.connected = this.#loadDataSets();
    return this.connected;
  }

  /**
   * Reloads the list of data sets. Call this before a sign-in, because that identifies the data set only by
   * its position in the list.
   */
  reloadDataSets(): Promise<void> {
    if (this.status === "ready") this.connected = this.#reloadDataSets();
    return this.connected;
  }

  /** Selects a data set, and then loads and applies its settings. */
  async chooseDataSet(index: number): Promise<void> {
    const signal = this.#settingsRequest.nextSignal();
    const dataSetName = this.dataSets[index] ?? "";
    const isSame = index === this.dataSetIndex && dataSetName === this.#store.user.dataSetName;
    this.hasOwnSettings &&= isSame;
    const dataSet = { serverIndex: index, dataSetName };
    const dataSets = {
      ...this.#store.user.dataSets,
      [this.#normalizeAddress(this.address)]: dataSet,
    };
    this.#switchDataSet({ ...dataSet, dataSets });
    const answer = await this.#connection.requestData(
      { resource: "authentication", action: "styleSettings", serverIndex: index },
      { ...SETTINGS_REQUEST, signal },
    );
    // If the request has failed, for example because the server is restarting, keep the settings that it sent
    // before.
    if (signal.aborted || (!answer.ok && this.hasOwnSettings)) return;
    this.hasOwnSettings = answer.ok;
    // Settings without `loginFederationSupport` allow only passwords. If no settings could be loaded, any way
    // to sign in may be allowed.
    const settings = answer.ok
      ? { loginFederationSupport: "disabled", ...readDataSetSettings(answer.data) }
      : await this.#loadFallbackSettings(signal);
    if (!signal.aborted) await this.#applySettings(settings);
  }

  async #connect(address: string, dataSetName: string | undefined): Promise<void> {
    this.#settingsRequest.abort();
    const isOtherServer = address !== this.address;
    this.hasOwnSettings &&= !isOtherServer;
    // At another server, select the data set that was used there last. One with the current name may be
    // different.
    const lastDataSet = this.#store.user.dataSets?.[this.#normalizeAddress(address)] ?? {
      dataSetName: "",
    };
    this.#switchDataSet({ serverURL: address, ...(isOtherServer && lastDataSet) });
    this.#connection.baseUrl = address;
    this.#preferredDataSet = dataSetName;
    this.dataSets = [];
    this.status = "asking";
    // Until the settings have loaded, use the style sheet from the last visit.
    if (this.savedSettings.cssPath) void this.theme.apply(this.savedSettings.cssPath);
    await this.#loadDataSets();
  }

  async #reloadDataSets(): Promise<void> {
    const { dataSets } = this;
    const answer = await this.#connection.requestData<unknown>(
      DATA_SET_LIST_FIELDS,
      SETTINGS_REQUEST,
    );
    // Ignore the answer if the user has switched to another server by now.
    if (!answer.ok || !isNameList(answer.data) || this.dataSets !== dataSets) return;
    this.dataSets = answer.data;
    this.#preferredDataSet = undefined;
    // If the server has only one data set, another name means that it was renamed.
    if (dataSets.length === 1 && answer.data.length === 1) return this.chooseDataSet(0);
    await this.#chooseInitialDataSet();
  }

  async #loadDataSets(): Promise<void> {
    const signal = this.#dataSetsRequest.nextSignal();
    const answer = await this.#connection.requestData<unknown>(DATA_SET_LIST_FIELDS, {
      ...SETTINGS_REQUEST,
      signal,
      isRetry: this.isUnavailable,
    });
    if (signal.aborted) return;
    if (!answer.ok || !isNameList(answer.data)) {
      this.status = !answer.ok && answer.reason === "network" ? "silent" : "failed";
      // Use the last known style sheet even if the server doesn't answer, because it may be on another host.
      // Don't wait for it.
      void this.theme.apply(this.savedSettings.cssPath);
      return;
    }
    this.status = "ready";
    this.dataSets = answer.data;
    void this.help.updateAvailability(signal);
    await this.#chooseInitialDataSet();
  }

  #switchDataSet(
    changes: Partial<Pick<User, "serverURL" | "serverIndex" | "dataSetName" | "dataSets">>,
  ): void {
    const { address, dataSetKey } = this;
    void this.#store.update(changes);
    if (this.dataSetKey !== dataSetKey)
      this.events.fireEvent("left", { isOtherServer: this.address !== address });
  }

  async #chooseInitialDataSet(): Promise<void> {
    const { dataSets } = this;
    const preferredIndex = this.#preferredDataSet
      ? this.findDataSetIndex(this.#preferredDataSet)
      : undefined;
    if (preferredIndex !== undefined) return this.chooseDataSet(preferredIndex);
    const { dataSetName, serverIndex = 0 } = this.#store.user;
    // The last data set may be at another position now, because the server has added others before it.
    if (dataSets[serverIndex] !== dataSetName && dataSets.includes(dataSetName))
      return this.#selectMovedDataSet(dataSets.indexOf(dataSetName));
    const index = dataSets[serverIndex] === undefined ? 0 : serverIndex;
    // The data set is gone, and another one is at its position. Don't sign in there automatically.
    const isGone = !["", dataSets[index]].includes(dataSetName);
    if (isGone) this.events.fireEvent("left", { isOtherServer: false });
    const chosen = this.chooseDataSet(index);
    if (isGone) this.updateSavedSettings({ isLeft: true });
    await chosen;
  }

  /**
   * Stores the settings of the data set under its new key. Otherwise, the data set that is now at its old
   * position would get them.
   */
  #selectMovedDataSet(index: number): Promise<void> {
    const { user } = this.#store;
    const from = this.dataSetKey;
    user.serverIndex = index;
    user.serverSettings = renameEntry(user.serverSettings ?? {}, from, this.dataSetKey);
    this.events.fireEvent("moved", { from, to: this.dataSetKey });
    return this.chooseDataSet(index);
  }

  async #applySettings(settings: DataSetSettings): Promise<void> {
    this.settings = settings;
    this.#features.overrides = settings.features ?? {};
    this.events.fireEvent("settingsloaded", settings);
    const cssPath = settings.cssPath
      ? resolveAddress(this.#connection.baseUrl, settings.cssPath)
      : undefined;
    const { biometricLogin, loginFederationSupport, preventRootedDevices } = settings;
    this.updateSavedSettings({
      biometricLogin,
      cssPath,
      loginFederationSupport,
      preventRootedDevices,
    });
    void this.#store.save();
    await this.theme.apply(cssPath);
  }

  /**
   * Loads the settings that the server has for all data sets. Used if those of the data set can't be loaded.
   */
  async #loadFallbackSettings(signal: AbortSignal): Promise<DataSetSettings> {
    const { biometricLogin, cssPath, loginFederationSupport, preventRootedDevices } =
      this.savedSettings;
    const address = `${this.#connection.baseUrl}/MobileConfig.json`;
    const request = { address, timeoutMs: SETTINGS_TIMEOUT_MS, signals: [signal] };
    const answer = await this.#connection.http.send(request);
    return {
      ...readDataSetSettings({ cssPath }),
      ...readDataSetSettings(answer.isOk ? parseJson(answer.text) : undefined),
      // The last known rules of this data set override those in the file, which is for all data sets.
      ...readDataSetSettings({ biometricLogin, loginFederationSupport, preventRootedDevices }),
    };
  }
}

function isNameList(data: unknown): data is readonly string[] {
  return Array.isArray(data) && data.length > 0 && data.every((name) => typeof name === "string");
}
