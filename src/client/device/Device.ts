import type { Events } from "../../shared/core/Events.ts";
import type { TextStorage } from "../../shared/core/Shelf.ts";
import type { HistoryState } from "./HistoryState.ts";

/** What the client needs of the device that it runs on. Features see nothing else of it. */
export interface Device {
  /** The shorter side of the screen is that of a phone. */
  readonly isPhone: boolean;
  /** Of the page at this moment, in pixels; 0 where nothing is shown. */
  readonly pageWidth: number;
  readonly app: AppInformation;
  fetch(request: Request): Promise<Response>;
  /** Small texts, there at once. Writing throws where the storage is full or closed. */
  readonly texts: TextStorage;
  /** Texts of this page alone, such as a browser's tab. They outlive its reload. */
  readonly pageTexts: TextStorage;
  /** Another page of the client on this device, such as a browser's tab, has written a text. */
  readonly textChanges: Events<{ changed: [key: string] }>;
  /** Works while no other page of the client does what has this name, as far as the device can tell. */
  inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result>;
  /** Larger values by key, and values that outlive the texts. */
  readonly store: AsyncStore;
  /** Absent where the device can't keep a secret: then secrets live no longer than the page. */
  readonly secrets: SecretStore | undefined;
  readonly page: Page;
  /**
   * The client goes to the background and comes back, or is about to load anew, and the device finds a
   * network again.
   */
  readonly life: Events<{ pause: []; resume: []; unload: []; online: [] }>;
  /** What went wrong in the client without anybody having caught it. */
  readonly errors: Events<{ uncaught: [error: unknown] }>;
  readonly push: PushService;
  readonly biometrics: BiometricPrompt | undefined;
  readonly rootDetector: RootDetector | undefined;
  /** Absent where the device can't tell where it is. */
  readonly position: PositionService | undefined;
  /** Shows a place in a program for maps. Absent where none is known. */
  readonly openPlace: ((position: Position, name: string) => void) | undefined;
  /** Settings that the organisation handed to this installation, when they changed since `applied`. */
  readonly managedSettings: ManagedSettings;
  /**
   * Opens a window for the page of an identity service, with a text until that comes. Undefined where
   * the device lets nothing open, as most do without a tap of the user's.
   */
  openSignInWindow(text: string): SignInWindow | undefined;
  /** The address at which the client's own page has come back from an identity service, once. */
  takeReturn(): string | undefined;
  /** What leads to a sign-in that the client's own host wants before it lets anybody through, if it does. */
  findGate(): Promise<(() => void) | undefined>;
  /** Opens an address outside of the client, with no way back into it. */
  openLink(address: string): void;
  /** Puts a file where the user finds downloads. */
  saveFile(file: File): Promise<void>;
  /**
   * Lets the user send a file, by mail or however else the device offers it. False where the device
   * can't. Call it soon after the user's tap, or it may be refused.
   */
  sendFile(file: File, letter: Letter): Promise<boolean>;
  /**
   * Lets the user pass something on with another app. Gives false when the device lets nothing
   * through, as some do when the tap was too long ago.
   */
  readonly share: ((shared: Shared) => Promise<boolean>) | undefined;
  /**
   * Puts a text on the clipboard as soon as it has come; false where it doesn't, or the device refuses.
   * Some let only the tap itself do so: call it at once, and let the text follow.
   */
  readonly copyText: ((text: Promise<string | undefined>) => Promise<boolean>) | undefined;
  readonly screenshots: Screenshots | undefined;
  /** Lets the user choose one of his or her photos; undefined when none was. Call it within a tap. */
  pickPhoto(): Promise<File | undefined>;
  /** What the client runs on, in words for support. */
  describeSystem(): Promise<SystemDescription>;
}

interface AppInformation {
  readonly version: string;
  readonly build: string;
  /** Where the organisation wants to be written to when something goes wrong; may be empty. */
  readonly supportAddress: string;
  /** The organisation's own help site; empty where each server has one. */
  readonly mobileHelpUrl: string;
  /** Services beside the one that was asked which may vouch for a user, by their origins. */
  readonly trustedIssuers: readonly string[];
  /** Scripts that are loaded into the pages of custom views, by their addresses. */
  readonly customViewScripts: readonly string[];
}

export interface Letter {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
}

export interface Shared {
  readonly subject: string;
  /** Plain: not every app takes more. */
  readonly text: string;
  readonly file?: File | undefined;
}

/** Pictures of what the device shows. Both reject when there can be none. */
interface Screenshots {
  /** Keeps one among the user's pictures. */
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
  /** The keys that begin so. */
  keys(prefix: string): Promise<string[]>;
  /**
   * Sets several values at once, all or none; undefined removes one. What is handed over here is
   * kept even if the page closes right away.
   */
  change(values: ReadonlyMap<string, unknown>): Promise<void>;
  /**
   * The same with values that follow from a kept one. No other page of the client writes between
   * the reading and the writing.
   */
  revise(key: string, work: (value: unknown) => ReadonlyMap<string, unknown>): Promise<void>;
  /** Asks the system not to clear the store by itself when the device runs short of room. */
  protect(): Promise<void>;
}

export interface SecretStore {
  /** Undefined when there is none, or its key is gone. Rejects when the device can't open it. */
  get(key: string): Promise<string | undefined>;
  set(key: string, secret: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/** The page's address and its history. */
export interface Page {
  readonly address: string;
  /** The part of the address after "#", as it stands there. */
  readonly hash: string;
  /** Null where the user has typed the address. */
  readonly state: HistoryState | null;
  push(state: HistoryState | null, hash: string): void;
  replace(state: HistoryState | null, hash: string): void;
  back(): void;
  reload(): void;
  /** The user, or `back`, went to another entry of the history, or changed the hash. */
  readonly moved: Events<{ moved: [] }>;
}

/** How a server reaches a user who is elsewhere. */
export interface PushService {
  readonly owner: DeviceIdentity;
  /** Gives the token by which the server knows where to send. */
  register(): Promise<string>;
  /** Settles when what was listened to has ended, or with the signal. */
  listen(listening: Listening, signal: AbortSignal): Promise<void>;
  /** Lets the user decide on notifications, if that is still open. Call it within a tap. */
  askPermission(): void;
  /** Shows a notification outside of the client, unless the user has the client before him or her. */
  notify(notice: Notice): Promise<void>;
  /** Takes back what is still on show. */
  clear(): Promise<void>;
}

/** A stream of the server's that all tabs of the client hear, though only one of them is on the line. */
export interface Listening {
  /** The same in all tabs that may hear it. */
  readonly name: string;
  /** Opens the line, once it is this tab's turn. */
  readonly listen: (signal: AbortSignal) => AsyncIterable<unknown>;
  readonly hear: (message: unknown) => void;
}

export interface Notice {
  readonly title: string;
  readonly text: string;
  /** Where a tap leads in the client, as the hash of its page. */
  readonly hash: string;
}

/** What a device tells of itself; empty where it does not know. */
export interface DeviceIdentity {
  readonly platform: string;
  readonly model: string;
  readonly serial: string;
  readonly uuid: string;
  readonly isVirtual: boolean;
}

type BiometricFailure = "notEnrolled" | "noHardware" | "noSystemSupport" | "dismissed" | "";

export interface BiometricPrompt {
  /** Undefined when biometrics can be used. */
  check(): Promise<BiometricFailure | undefined>;
  prompt(reason: string): Promise<BiometricFailure | undefined>;
}

export interface RootDetector {
  isRooted(): Promise<boolean>;
}

/** In degrees to the north and to the east. */
export interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

export interface PositionService {
  /** Undefined when the user does not allow it, and when it can't be found out. */
  locate(): Promise<Position | undefined>;
}

export interface ManagedSettings {
  read(): Promise<{ readonly [key: string]: unknown } | undefined>;
  /** These settings are in force; `read` gives the next ones only. */
  applied(): Promise<void>;
}

export interface SignInWindow {
  /**
   * The client's own page leaves for the service, and mostly starts anew when it is back. So the user
   * must have asked for this.
   */
  readonly takesPage?: boolean;
  /**
   * Settles when the user seems to have closed the window. It may be open all the same: a service can
   * cut its window off from others. So a return is still waited for, but nobody has to be kept waiting.
   */
  readonly left: Promise<void>;
  /**
   * Shows the address and waits until the service sends the user back to the client. Gives the
   * address of his or her return, or undefined after the signal.
   */
  visit(address: string, signal: AbortSignal): Promise<string | undefined>;
  close(): void;
}
