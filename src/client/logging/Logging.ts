import { log } from "../../shared/core/log.ts";
import { RecordStore } from "../../shared/core/RecordStore.ts";
import { runWhenIdle } from "../../shared/ui/runWhenIdle.ts";
import type { DataSetSettings } from "../connection/DataSetSettings.ts";
import type { Entrance, LogDelivery } from "../connection/Entrance.ts";
import type { HttpExchange } from "../connection/HttpClient.ts";
import type { LoginResponse } from "../connection/session/LoginResponse.ts";
import { captureConsole } from "./captureConsole.ts";
import { describeExchange, removeExchangeContent } from "./describeExchange.ts";
import { findVisitName } from "./findVisitName.ts";
import { formatConsoleValues } from "./formatConsoleValues.ts";
import { type LogEntry, type LogLimits, type LogSource, LogStore } from "./LogStore.ts";

declare global {
  /**
   * A page in which the client is embedded can set this. Then, everything is logged, whatever the data set
   * allows.
   */
  var DEBUG_MODE: boolean | undefined;
}

/** The key under which older versions stored the log. */
const OLD_LOG_KEY = "loggingStoreKey";
/** The code that sends the log is loaded after this time, so that it doesn't delay the first page. */
const SENDER_DELAY_MS = 3000;
const LIMITS: LogLimits = { days: 7, entries: 250 };
const VERBOSE_LIMITS: LogLimits = { days: 30, entries: 1000 };

/**
 * Logs the client's console output and requests, so that support can read them. The data set decides how much
 * is logged: everything, only errors, or nothing. Until its settings have loaded, nothing is logged.
 */
export class Logging {
  readonly #entrance: Entrance;
  readonly #logStore: LogStore;
  #isCapturing = false;
  /**
   * Whether the server wanted a detailed log at the last sign-in. This still applies after a logout, because
   * support has asked for it.
   */
  #wantsDetails = false;

  constructor(entrance: Entrance) {
    this.#entrance = entrance;
    this.#logStore = new LogStore(entrance.device.store, () =>
      this.#isVerbose ? VERBOSE_LIMITS : LIMITS,
    );
    entrance.sendLog = this.#sendLog;
    entrance.session.events.on("signedin", this.#readVerboseSetting);
    entrance.session.events.on("renewed", this.#readVerboseSetting);
  }

  start(signal?: AbortSignal): void {
    const { connection, device, server } = this.#entrance;
    captureConsole(this.#captureConsole, signal);
    device.errors.on("uncaught", (error) => this.#logValues("ERROR", [error]), signal);
    device.lifecycle.on("pause", () => void this.#logStore.save(), signal);
    connection.onExchange = this.#logExchange;
    server.events.once("settingsloaded", (settings) => void this.#deleteForbiddenEntries(settings));
    this.#logIfFirstRun();
    this.#deleteOldLog();
    // Load the code that sends the log in advance, because the log is needed most when there is no
    // connection.
    const timer = setTimeout(() => runWhenIdle(() => void loadLogSender()), SENDER_DELAY_MS);
    signal?.addEventListener("abort", () => clearTimeout(timer), { once: true });
  }

  get #isVerbose(): boolean {
    return isDebugMode() || this.#wantsDetails;
  }

  readonly #readVerboseSetting = ({ serverConfig }: LoginResponse): void => {
    this.#wantsDetails = serverConfig?.verboseLogging ?? false;
  };

  #allowsSource(source: LogSource): boolean {
    const { hasOwnSettings, settings } = this.#entrance.server;
    if (isDebugMode()) return true;
    if (!hasOwnSettings) return false;
    return (
      settings?.logging === "allowed" || (source === "ERROR" && settings?.logging !== "disallowed")
    );
  }

  readonly #captureConsole = (source: LogSource, values: readonly unknown[]): boolean => {
    if (isDetail(source) && !this.#isVerbose) return false;
    this.#logValues(source, values);
    return true;
  };

  /**
   * Creates the text at once, because the values may change later. This may run code that uses the console,
   * whose output is then ignored.
   */
  #logValues(source: LogSource, values: readonly unknown[]): void {
    if (this.#isCapturing || !this.#allowsSource(source)) return;
    this.#isCapturing = true;
    const text = `${formatConsoleValues(values)}\n`;
    this.#isCapturing = false;
    this.#logStore.add({
      source,
      timestamp: Date.now(),
      associatedUser: this.#entrance.session.visit?.name ?? "",
      describe: () => [text],
    });
  }

  readonly #logExchange = (exchange: HttpExchange): void => {
    if (!this.#allowsSource("NETREQ")) return;
    this.#logStore.add({
      source: "NETREQ",
      timestamp: Date.now(),
      associatedUser: findVisitName(exchange, this.#entrance.session),
      describe: () => describeExchange(exchange),
    });
  };

  /** Deletes entries of earlier starts that the current data set doesn't allow. */
  async #deleteForbiddenEntries({ logging }: DataSetSettings): Promise<void> {
    if (logging === "disallowed") await this.#logStore.keepOnlySources([]);
    else if (!logging) await this.#logStore.keepOnlySources(["ERROR"]);
  }

  #deleteOldLog(): void {
    const { textStorage } = this.#entrance.device;
    try {
      if (textStorage.getItem(OLD_LOG_KEY)) new RecordStore(textStorage, OLD_LOG_KEY).clear();
    } catch (error) {
      log.warn("The log of an earlier client could not be removed", error);
    }
  }

  #logIfFirstRun(): void {
    const { textStorage } = this.#entrance.device;
    if (new RecordStore(textStorage, "userInfoKey").readAll().length > 0) return;
    log.debug(
      "The user was not found. If functional this should mean the user has never logged in before.",
    );
    log.debug(
      "Attempt to find a user in local storage, would indicate problem with the store if something was found: ",
      textStorage.getItem("userInfoKey"),
    );
  }

  /** Anyone who holds the device can send the log. Therefore, this leaves out what other users have done. */
  async #readShareableEntries(): Promise<readonly LogEntry[]> {
    const entries = await this.#logStore.readEntries();
    const { isLoggedIn, visit } = this.#entrance.session;
    const owners = ["", ...(isLoggedIn && visit ? [visit.name] : [])];
    return entries.flatMap((each) =>
      owners.includes(each.associatedUser ?? "?") ? each : describeForOthers(each),
    );
  }

  readonly #sendLog = async (): Promise<LogDelivery> => {
    const { messages, texts } = this.#entrance;
    try {
      const sender = await loadLogSender();
      if (sender) return await sender.sendLog(this.#entrance, await this.#readShareableEntries());
      void messages.alert("", texts.ERROR_WRITING_LOGS);
    } catch (error) {
      const message = error instanceof Error ? error.message : "";
      void messages.alert("", message || texts.ERROR_WRITING_LOGS);
    }
    return "failed";
  };
}

/** Returns undefined if the code can't be loaded. The browser's error message would not help the user. */
function loadLogSender(): Promise<typeof import("./sendLog.ts") | undefined> {
  return import("./sendLog.ts").catch(() => undefined);
}

/**
 * Returns what is left of an entry in a log that another user sends. Errors and warnings stay. Details are
 * left out, because they contain the links that were opened, for example.
 */
function describeForOthers(entry: LogEntry): readonly LogEntry[] {
  if (isDetail(entry.source)) return [];
  return [
    entry.source === "NETREQ" ? { ...entry, entry: removeExchangeContent(entry.entry) } : entry,
  ];
}

function isDetail(source: LogSource): boolean {
  return source === "STDDEBUG" || source === "STDTRACE";
}

function isDebugMode(): boolean {
  return globalThis.DEBUG_MODE === true;
}
