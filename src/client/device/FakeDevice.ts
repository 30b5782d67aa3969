import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type {
  AsyncStore,
  BiometricPrompt,
  BrowserPage,
  Device,
  DeviceIdentity,
  Mail,
  ManagedSettings,
  Notice,
  PositionService,
  PushService,
  RootDetector,
  SecretStore,
  SharedEventStream,
  SignInWindow,
  SystemDescription,
} from "./Device.ts";
import type { HistoryState } from "./HistoryState.ts";

type Fetch = (request: Request) => Promise<Response>;

/** A device that exists only in memory. Several clients can start on it, one after another. */
export class FakeDevice implements Device {
  isPhone = false;
  pageWidth = 0;
  readonly app = {
    version: "1.2.3",
    build: "45",
    supportAddress: "help@company.test",
    mobileHelpUrl: "",
    trustedIssuers: [],
    customViewScripts: ["charts.js"],
  };
  readonly textStorage: FakeTextStorage;
  readonly tabStorage = new FakeTextStorage();
  readonly store: AsyncStore;
  secrets: SecretStore | undefined;
  readonly page = new FakePage();
  readonly lifecycle: Device["lifecycle"] = new EventEmitter();
  readonly errors: Device["errors"] = new EventEmitter();
  readonly push = new FakePush();
  biometrics: BiometricPrompt | undefined;
  openInMapsApp: Device["openInMapsApp"];
  rootDetector: RootDetector | undefined;
  locate: PositionService["locate"] = async () => undefined;
  position: PositionService | undefined = { locate: () => this.locate() };
  managed: { readonly [key: string]: unknown } | undefined;
  readonly openedLinks: string[] = [];
  readonly savedFiles: File[] = [];
  readonly sentFiles: { readonly file: File; readonly letter: Mail }[] = [];
  canSendFiles = false;
  share: Device["share"];
  copyText: Device["copyText"];
  screenshots: Device["screenshots"];
  /** The photo that the user chooses. */
  photo: File | undefined;
  /**
   * Simulates the user on the page of the identity service. Returns the address to which the service
   * redirects.
   */
  signInAt: (address: string) => Promise<string | undefined> = async () => undefined;
  /** The address to which an identity service has sent the user back. `consumeReturnAddress` returns it. */
  returnAddress: string | undefined;
  /** Set this if the web host of the client's files requires its own sign-in. */
  openHostSignIn: (() => void) | undefined;
  readonly fetch: Fetch;
  /** All tabs share this queue, so that exclusive work is done one after the other. */
  readonly #taskQueue: { last: Promise<unknown> };

  constructor(fetch: Fetch, sibling?: FakeDevice) {
    this.fetch = fetch;
    this.#taskQueue = sibling ? sibling.#taskQueue : { last: Promise.resolve() };
    this.textStorage = new FakeTextStorage(sibling?.textStorage);
    this.store = sibling?.store ?? createFakeStore();
    this.secrets = sibling ? sibling.secrets : createFakeSecrets();
  }

  get textStorageChanges(): Device["textStorageChanges"] {
    return this.textStorage.changes;
  }

  /** Returns the same device with another page, like a second browser tab. */
  openTab(): FakeDevice {
    return new FakeDevice(this.fetch, this);
  }

  async runExclusively<Result>(_name: string, work: () => Promise<Result>): Promise<Result> {
    const turn = this.#taskQueue.last.then(work);
    this.#taskQueue.last = turn.catch(() => undefined);
    return turn;
  }

  readonly managedSettings: ManagedSettings = {
    read: async () => this.managed,
    markApplied: async () => {
      this.managed = undefined;
    },
  };

  openSignInWindow(): SignInWindow | undefined {
    const userLeft = new Promise<void>(() => {});
    return { userLeft, visit: (address) => this.signInAt(address), close: () => {} };
  }

  consumeReturnAddress(): string | undefined {
    const { returnAddress } = this;
    this.returnAddress = undefined;
    return returnAddress;
  }

  async findHostSignInOpener(): Promise<(() => void) | undefined> {
    return this.openHostSignIn;
  }

  openLink(address: string): void {
    this.openedLinks.push(address);
  }

  async saveFile(file: File): Promise<void> {
    this.savedFiles.push(file);
  }

  async sendFile(file: File, letter: Mail): Promise<boolean> {
    if (this.canSendFiles) this.sentFiles.push({ file, letter });
    return this.canSendFiles;
  }

  async pickPhoto(): Promise<File | undefined> {
    return this.photo;
  }

  async describeSystem(): Promise<SystemDescription> {
    return {
      os: "Test OS",
      deviceType: "Tablet",
      browserName: "Test Browser",
      browserEngine: "Test Engine",
      browserVersion: "1.0",
    };
  }
}

class FakePush implements PushService {
  identity: DeviceIdentity = {
    platform: "android",
    model: "Test Phone",
    serial: "S-1",
    uuid: "",
    isVirtual: false,
  };
  /** The notifications that are visible outside of the client. */
  notices: readonly Notice[] = [];
  permissionRequests = 0;

  async register(): Promise<string> {
    return "token";
  }

  async listen({ listen, onMessage }: SharedEventStream, signal: AbortSignal): Promise<void> {
    for await (const message of listen(signal)) onMessage(message);
  }

  askPermission(): void {
    this.permissionRequests += 1;
  }

  async notify(notice: Notice): Promise<void> {
    this.notices = [...this.notices, notice];
  }

  async clear(): Promise<void> {
    this.notices = [];
  }
}

class FakeTextStorage {
  readonly changes: Device["textStorageChanges"] = new EventEmitter();
  readonly #texts: Map<string, string>;
  /** All pages that share this storage. */
  readonly #pages: Set<FakeTextStorage>;

  constructor(sibling?: FakeTextStorage) {
    this.#texts = sibling ? sibling.#texts : new Map();
    this.#pages = sibling ? sibling.#pages : new Set();
    this.#pages.add(this);
  }

  getItem(key: string): string | null {
    return this.#texts.get(key) ?? null;
  }

  setItem(key: string, text: string): void {
    const isChange = this.#texts.get(key) !== text;
    this.#texts.set(key, text);
    if (!isChange) return;
    for (const page of this.#pages) if (page !== this) page.changes.fireEvent("changed", key);
  }

  /** Deletes all texts, as if the user had cleared the browser's data. */
  clear(): void {
    this.#texts.clear();
  }

  /** Everything that is stored, so that tests can search it for what must not be there. */
  get all(): string {
    return JSON.stringify([...this.#texts]);
  }
}

class FakePage implements BrowserPage {
  readonly moved = new EventEmitter<{ moved: [] }>();
  address = "https://client.test/";
  reloads = 0;
  #entries: { state: HistoryState | null; hash: string }[] = [{ state: null, hash: "" }];
  #position = 0;

  get hash(): string {
    return this.#entries[this.#position]?.hash ?? "";
  }

  get state(): HistoryState | null {
    return this.#entries[this.#position]?.state ?? null;
  }

  push(state: HistoryState | null, hash: string): void {
    this.#position += 1;
    this.#entries = [
      ...this.#entries.slice(0, this.#position),
      { state: clonePlainData(state), hash },
    ];
  }

  replace(state: HistoryState | null, hash: string): void {
    // An empty hash also removes the query.
    if (hash === "") this.address = "https://client.test/";
    this.#entries[this.#position] = { state: clonePlainData(state), hash };
  }

  back(): void {
    this.#move(-1);
  }

  forward(): void {
    this.#move(1);
  }

  reload(): void {
    this.reloads += 1;
  }

  #move(steps: number): void {
    if (!this.#entries[this.#position + steps]) return;
    this.#position += steps;
    this.moved.fireEvent("moved");
  }
}

/** Like browsers, throws if the value contains anything but plain data. */
const clonePlainData = <Value>(value: Value): Value => structuredClone(value);

function createFakeStore(): AsyncStore {
  const values = new Map<string, unknown>();
  const setItems: AsyncStore["setItems"] = async (changes) => {
    for (const [key, value] of clonePlainData(changes)) {
      if (value === undefined) values.delete(key);
      else values.set(key, value);
    }
  };
  return {
    setItems,
    update: async (key, work) => setItems(work(values.get(key))),
    requestPersistence: async () => {},
    getItem: async <Value>(key: string) => values.get(key) as Value | undefined,
    setItem: async (key, value) => void values.set(key, clonePlainData(value)),
    removeItem: async (key) => void values.delete(key),
    keys: async (prefix) => [...values.keys()].filter((key) => key.startsWith(prefix)),
  };
}

function createFakeSecrets(): SecretStore {
  const secrets = new Map<string, string>();
  return {
    get: async (key) => secrets.get(key),
    set: async (key, secret) => void secrets.set(key, secret),
    remove: async (key) => void secrets.delete(key),
  };
}
