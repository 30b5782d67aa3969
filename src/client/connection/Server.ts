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
/** The user may go on typing meanwhile; callers that need an answer first put up their own mask. */
const SETTINGS_REQUEST = {
  timeoutMs: SETTINGS_TIMEOUT_MS,
  disallowReconnect: true,
  isRepeatable: true,
  mask: false,
} as const;

const LIST_FIELDS = { resource: "authentication", action: "servers" };

type ServerStatus =
  /** No address is known. */
  | "unset"
  | "asking"
  /** The data sets are known. */
  | "ready"
  /** Something answered, but not with data sets. */
  | "failed"
  | "silent";

/** The chosen dashboard server, its data sets, and the settings of the chosen one. */
export class Server {
  readonly events = new Events<{
    settingsloaded: [StyleSettings];
    /** The client goes to another data set, if not even to another server. */
    left: [{ isOtherServer: boolean }];
    /** The server has the same data set at another place by now, and these are the keys of both. */
    moved: [{ from: string; to: string }];
  }>();
  readonly theme: ServerTheme;
  readonly help: HelpSite;
  status: ServerStatus = "unset";
  dataSets: readonly string[] = [];
  settings: StyleSettings | undefined;
  /** The settings are the data set's own, not what stands in for them. */
  hasOwnSettings = false;
  /** Settles when the server visited last is ready to be signed in to, or can't be. */
  connected = Promise.resolve();
  readonly #connection: Connection;
  readonly #store: UserStore;
  readonly #features: Features;
  /** The name of the data set to begin with, if the user came for a certain one. */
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

  /** Names this server and data set among all that the user has been to. */
  get key(): string {
    return this.keyOf(this.address, this.dataSetIndex);
  }

  keyOf(address: string, index: number | undefined): string {
    return `${index} ${this.#nameOf(address)}`;
  }

  /** The same however its address was typed. */
  #nameOf(address: string): string {
    return this.#connection.baseUrlOf(address).toLowerCase();
  }

  get entry(): ServerSettingsEntry {
    return this.#store.user.serverSettings?.[this.key] ?? {};
  }

  /** The data set of this name, else the first whose name begins so; case is ignored. */
  dataSetNamed(wanted: string): number | undefined {
    const name = wanted.toLowerCase();
    const known = this.dataSets.map((each) => each.toLowerCase());
    const places = [
      // Another one's name may differ in its capitals alone.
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

  /** Goes to a server, asks for its data sets and chooses the one that was chosen last. */
  connect(address: string, dataSetName?: string): Promise<void> {
    if (address !== "") this.connected = this.#connect(address, dataSetName);
    return this.connected;
  }

  /** Whether a server answers there, for whoever thinks of leaving the present one for it. */
  async isAt(address: string): Promise<boolean> {
    const asked = { baseUrl: this.#connection.baseUrlOf(address), headers: { instanceId: "" } };
    const request = writeRequest(asked, LIST_FIELDS, SETTINGS_REQUEST);
    // Its host may want a sign-in of its own, and knows by them who has done that.
    const answer = await this.#connection.http.send({ ...request, takesCookies: true });
    return answer.isOk && isNameList(parseJson(answer.text));
  }

  /** Asks a server once more that has failed. Until it answers, all stays as it is. */
  tryAgain(): Promise<void> {
    this.connected = this.#ask();
    return this.connected;
  }

  /**
   * Asks for the data sets and their ways in as they are by now. A sign-in names a place in their list,
   * and what has taken that place meanwhile may hold anything.
   */
  renewDataSets(): Promise<void> {
    if (this.status === "ready") this.connected = this.#renewDataSets();
    return this.connected;
  }

  /** Chooses a data set and puts its settings in force. */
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
    // Asked once more, a server that starts anew may say nothing: then what it has told still holds.
    if (signal.aborted || (!answer.ok && this.hasOwnSettings)) return;
    this.hasOwnSettings = answer.ok;
    // A data set that names no way to sign in means the password. One that can't be asked may mean any.
    const settings = answer.ok
      ? { loginFederationSupport: "disabled", ...readStyleSettings(answer.data) }
      : await this.#findStandIn(signal);
    if (!signal.aborted) await this.#apply(settings);
  }

  async #connect(address: string, dataSetName: string | undefined): Promise<void> {
    this.#choosing.end();
    const isOther = address !== this.address;
    this.hasOwnSettings &&= !isOther;
    // Others may call something else by the same name.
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
    // Meanwhile the user may have gone to another server.
    if (!answer.ok || !isNameList(answer.data) || this.dataSets !== dataSets) return;
    this.dataSets = answer.data;
    this.#wantedDataSet = undefined;
    // Where there is but one, it has only got another name.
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
      // It may stand elsewhere, but nobody has to wait for it.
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
    // By now, the server may have others before the one of last time.
    if (dataSets[serverIndex] !== dataSetName && dataSets.includes(dataSetName))
      return this.#follow(dataSets.indexOf(dataSetName));
    const index = dataSets[serverIndex] === undefined ? 0 : serverIndex;
    // What has taken the place of one that is gone may hold anything.
    const isGone = !["", dataSets[index]].includes(dataSetName);
    if (isGone) this.events.fireEvent("left", { isOtherServer: false });
    const chosen = this.choose(index);
    if (isGone) this.remember({ isLeft: true });
    await chosen;
  }

  /** All that is known of the data set comes along, and nothing stays for the one in its former place. */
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

  /** Where a data set's settings can't be had, one file may stand in for those of all. */
  async #findStandIn(signal: AbortSignal): Promise<StyleSettings> {
    const { biometricLogin, cssPath, loginFederationSupport, preventRootedDevices } = this.entry;
    const address = `${this.#connection.baseUrl}/MobileConfig.json`;
    const request = { address, timeoutMs: SETTINGS_TIMEOUT_MS, signals: [signal] };
    const answer = await this.#connection.http.send(request);
    return {
      ...readStyleSettings({ cssPath }),
      ...readStyleSettings(answer.isOk ? parseJson(answer.text) : undefined),
      // How one signs in to this data set and what it asks of devices stays as it was known.
      ...readStyleSettings({ biometricLogin, loginFederationSupport, preventRootedDevices }),
    };
  }
}

function isNameList(data: unknown): data is readonly string[] {
  return Array.isArray(data) && data.length > 0 && data.every((name) => typeof name === "string");
}
