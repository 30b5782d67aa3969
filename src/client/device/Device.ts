import type { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";
import type { HistoryState } from "./HistoryState.ts";

/** The interface between the client and its device. Features don't use the device in any other way. */
export interface Device {
  /** The screen is as small as a phone's. */
  readonly isPhone: boolean;
  /** The current width of the page, in pixels. 0 if there is no page. */
  readonly pageWidth: number;
  readonly app: AppInformation;
  fetch(request: Request): Promise<Response>;
  /** Small texts, which can be read at once. Writing throws if the storage is full or not available. */
  readonly textStorage: TextStorage;
  /** Texts that belong to this page alone, for example to one browser tab. They outlive a reload. */
  readonly tabStorage: TextStorage;
  /** Fires when another page of the client on this device, such as another tab, has written a text. */
  readonly textStorageChanges: EventEmitter<{ changed: [key: string] }>;
  /**
   * Does the work while no other page of the client does work with the same name. Some devices can't ensure
   * this.
   */
  runExclusively<Result>(name: string, work: () => Promise<Result>): Promise<Result>;
  /** Stores larger values, and those that must remain if the user deletes `textStorage`. */
  readonly store: AsyncStore;
  /** Undefined if the device can't store secrets safely. Secrets then exist only as long as the page. */
  readonly secrets: SecretStore | undefined;
  readonly page: BrowserPage;
  /**
   * `pause` and `resume`: the client goes to the background, and comes back. `unload`: the page is about to
   * close or reload. `online`: the device has found a network again.
   */
  readonly lifecycle: EventEmitter<{ pause: []; resume: []; unload: []; online: [] }>;
  readonly errors: EventEmitter<{ uncaught: [error: unknown] }>;
  readonly push: PushService;
  readonly biometrics: BiometricPrompt | undefined;
  readonly rootDetector: RootDetector | undefined;
  /** Undefined if the device can't determine its position. */
  readonly position: PositionService | undefined;
  /** Shows a location in a maps app. Undefined if the device has no such app. */
  readonly openInMapsApp: ((position: Position, name: string) => void) | undefined;
  /** The settings that the organisation prescribes for this device. */
  readonly managedSettings: ManagedSettings;
  /**
   * Opens a window for the page of an identity service. It shows `text` until that page has loaded. Undefined
   * if the device blocks the window, as most do unless the user has just tapped.
   */
  openSignInWindow(text: string): SignInWindow | undefined;
  /**
   * Returns the address to which an identity service has just sent the user back, if it had replaced the
   * client's page. Only the first call returns it.
   */
  consumeReturnAddress(): string | undefined;
  /**
   * If the web host of the client's files requires its own sign-in, returns a function that opens that
   * sign-in.
   */
  findHostSignInOpener(): Promise<(() => void) | undefined>;
  /** Opens an address outside of the client. The page there has no access to the client. */
  openLink(address: string): void;
  /** Saves a file among the user's downloads. */
  saveFile(file: File): Promise<void>;
  /**
   * Lets the user send a file, for example by mail. Returns false if the device can't do this. Call it right
   * after the user's tap. Otherwise, the device may refuse.
   */
  sendFile(file: File, mail: Mail): Promise<boolean>;
  /**
   * Lets the user pass something on to another app. Returns false if the device refuses, for example because
   * the tap was too long ago.
   */
  readonly share: ((shared: SharedContent) => Promise<boolean>) | undefined;
  /**
   * Copies a text to the clipboard as soon as it has loaded. Returns false if there is no text, or if the
   * device refuses. Some devices allow this only during a tap, so call it at once, and let the promise wait
   * for the text.
   */
  readonly copyText: ((text: Promise<string | undefined>) => Promise<boolean>) | undefined;
  readonly screenshots: Screenshots | undefined;
  /** Lets the user choose a photo. Returns undefined if they choose none. Call it during a tap. */
  pickPhoto(): Promise<File | undefined>;
  /** Describes the device for support. */
  describeSystem(): Promise<SystemDescription>;
}

interface AppInformation {
  readonly version: string;
  readonly build: string;
  /** The mail address of the organisation's support. May be empty. */
  readonly supportAddress: string;
  /** The organisation's own help site. If empty, each server's own site is used. */
  readonly mobileHelpUrl: string;
  /**
   * The origins of identity services that may confirm who the user is, in addition to the one that the server
   * names.
   */
  readonly trustedIssuers: readonly string[];
  /** The addresses of scripts that are loaded into the pages of custom views. */
  readonly customViewScripts: readonly string[];
}

export interface Mail {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
}

export interface SharedContent {
  readonly subject: string;
  /** Plain text, because not every app accepts markup. */
  readonly text: string;
  readonly file?: File | undefined;
}

/** Both functions reject if no screenshot is possible. */
interface Screenshots {
  /** Saves a screenshot among the user's images. */
  save(name: string): Promise<void>;
  take(name: string): Promise<File>;
}

export interface SystemDescription {
  readonly os: string;
  readonly deviceType: string;
  readonly browserName: string;
  readonly browserEngine: string;
  readonly browserVersion: string;
}

export interface AsyncStore {
  getItem<Value>(key: string): Promise<Value | undefined>;
  setItem(key: string, value: unknown): Promise<void>;
  removeItem(key: string): Promise<void>;
  keys(prefix: string): Promise<string[]>;
  /**
   * Writes either all of these values or none. Undefined deletes a value. The values are stored even if the
   * page closes right after the call.
   */
  setItems(values: ReadonlyMap<string, unknown>): Promise<void>;
  /**
   * Passes the stored value to `work`, and writes the values that this returns, like `setItems`. No other
   * page of the client can write in between.
   */
  update(key: string, work: (value: unknown) => ReadonlyMap<string, unknown>): Promise<void>;
  /** Asks the system not to delete the store when the device runs out of space. */
  requestPersistence(): Promise<void>;
}

export interface SecretStore {
  /**
   * Returns undefined if there is no secret, or if its key is gone. Rejects if the device can't decrypt it.
   */
  get(key: string): Promise<string | undefined>;
  set(key: string, secret: string): Promise<void>;
  remove(key: string): Promise<void>;
}

export interface BrowserHistory {
  /** The part of the address from "#" on, still encoded. */
  readonly hash: string;
  /** What the client has stored in the history entry. Null if the user has typed the address. */
  readonly state: HistoryState | null;
  push(state: HistoryState | null, hash: string): void;
  replace(state: HistoryState | null, hash: string): void;
  back(): void;
  /** Fires when the user or `back` has gone to another history entry, or the hash has changed. */
  readonly moved: EventEmitter<{ moved: [] }>;
}

export interface BrowserPage extends BrowserHistory {
  readonly address: string;
  reload(): void;
}

/** Notifies users of alerts from the server, even while they are not looking at the client. */
export interface PushService {
  readonly identity: DeviceIdentity;
  /** Returns the token with which the server identifies this device. */
  register(): Promise<string>;
  /** Receives the messages of the stream. Settles when the stream has ended, or the signal aborts. */
  listen(stream: SharedEventStream, signal: AbortSignal): Promise<void>;
  /** Asks the user to allow notifications, unless they have already decided. Call it during a tap. */
  askPermission(): void;
  /** Shows a notification outside of the client, unless the user is looking at the client. */
  notify(notice: Notice): Promise<void>;
  /** Removes the notifications that are still visible. */
  clear(): Promise<void>;
}

/** An event stream of the server. All tabs of the client get its messages, but only one tab is connected. */
export interface SharedEventStream {
  /** Tabs whose streams have the same name share one connection. */
  readonly name: string;
  /** Opens the connection. Called in only one tab at a time. */
  readonly listen: (signal: AbortSignal) => AsyncIterable<unknown>;
  readonly onMessage: (message: unknown) => void;
}

export interface Notice {
  readonly title: string;
  readonly text: string;
  /** The page of the client that opens when the user taps the notification. */
  readonly hash: string;
}

/** Values that the device doesn't know are empty. */
export interface DeviceIdentity {
  readonly platform: string;
  readonly model: string;
  readonly serial: string;
  readonly uuid: string;
  readonly isVirtual: boolean;
}

type BiometricFailure = "notEnrolled" | "noHardware" | "noSystemSupport" | "dismissed" | "";

export interface BiometricPrompt {
  /** Returns why the device can't recognise the user by fingerprint or face. Undefined if it can. */
  check(): Promise<BiometricFailure | undefined>;
  prompt(reason: string): Promise<BiometricFailure | undefined>;
}

export interface RootDetector {
  isRooted(): Promise<boolean>;
}

/** In degrees north and east. */
export interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

export interface PositionService {
  /** Returns undefined if the user doesn't allow this, or if the position can't be determined. */
  locate(): Promise<Position | undefined>;
}

export interface ManagedSettings {
  read(): Promise<{ readonly [key: string]: unknown } | undefined>;
  /** Call when the settings have been applied. From then on, `read` returns only newer ones. */
  markApplied(): Promise<void>;
}

export interface SignInWindow {
  /**
   * If true, the identity service opens in the client's own window. The client usually starts again
   * afterwards, so only do this if the user has asked for the sign-in.
   */
  readonly replacesPage?: boolean;
  /**
   * Settles when the user seems to have closed the window. It may still be open, because services can hide
   * their windows from the client. Therefore, `visit` continues, but the user need not wait for it.
   */
  readonly userLeft: Promise<void>;
  /**
   * Opens the address, and waits until the service sends the user back to the client. Returns the address at
   * which they come back, or undefined if the signal aborts.
   */
  visit(address: string, signal: AbortSignal): Promise<string | undefined>;
  close(): void;
}
