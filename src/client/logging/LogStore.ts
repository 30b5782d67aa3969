import { uuid } from "../../shared/core/uuid.ts";
import { runWhenIdle } from "../../shared/ui/runWhenIdle.ts";
import type { AsyncStore } from "../device/Device.ts";

export type LogSource = "ERROR" | "WARN" | "STDOUT" | "STDDEBUG" | "STDTRACE" | "NETREQ";

export interface LogEntry {
  readonly source: LogSource;
  /** In milliseconds since 1970. */
  readonly timestamp: number;
  /**
   * The text, which ends with a line break. It consists of several parts, because joining them would copy
   * long answers.
   */
  readonly entry: readonly string[];
  /** The name of the visit in which the entry was created. Empty if the entry concerns no user. */
  readonly associatedUser?: string;
}

/** An entry whose text is only created when it is needed. Many entries are deleted before that. */
export type NewEntry = Omit<LogEntry, "entry"> & { readonly describe: () => readonly string[] };

export interface LogLimits {
  readonly days: number;
  readonly entries: number;
}

const PREFIX = "loggingStoreKey-";
const SAVE_DELAY_MS = 500;

/**
 * The log on this device. New entries stay in memory until the browser is idle. Of the stored ones, only the
 * keys are in memory. A key contains the time, the order and the source of its entry. Therefore, the log can
 * be sorted and shortened without reading the entries.
 */
export class LogStore {
  readonly #store: AsyncStore;
  readonly #limits: () => LogLimits;
  readonly #keysLoaded: Promise<void>;
  readonly #keys = new Set<string>();
  readonly #unsaved = new Map<string, NewEntry>();
  readonly #deletedKeys = new Set<string>();
  #addedCount = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(store: AsyncStore, limits: () => LogLimits) {
    this.#store = store;
    this.#limits = limits;
    this.#keysLoaded = this.#loadKeys();
  }

  add(entry: NewEntry): void {
    this.#addedCount += 1;
    const time = new Date(entry.timestamp).toISOString();
    const order = String(this.#addedCount).padStart(9, "0");
    const key = `${PREFIX}${time} ${order} ${entry.source} ${uuid()}`;
    this.#keys.add(key);
    this.#unsaved.set(key, entry);
    if (this.#unsaved.size > this.#limits().entries) this.#deleteOldEntries();
    this.#scheduleSave();
  }

  /** Deletes all entries except those of `allowedSources`. */
  async keepOnlySources(allowedSources: readonly LogSource[]): Promise<void> {
    await this.#keysLoaded;
    for (const key of this.#keys) {
      if (!allowedSources.some((source) => key.split(" ")[2] === source)) this.#deleteEntry(key);
    }
    this.#scheduleSave();
  }

  /** Returns all entries that can be read, oldest first. */
  async readEntries(): Promise<LogEntry[]> {
    await this.#keysLoaded;
    this.#deleteOldEntries();
    const entries = await Promise.all([...this.#keys].sort().map((key) => this.#readEntry(key)));
    return entries.filter((entry) => entry !== undefined);
  }

  /**
   * Writes all changes. They are passed to the store at once, because the page may be about to close. If that
   * fails, they stay in memory until the next entry starts another attempt.
   */
  async save(): Promise<void> {
    this.#deleteOldEntries();
    const changes = new Map<string, LogEntry | undefined>();
    for (const [key, entry] of this.#unsaved) changes.set(key, toLogEntry(entry));
    for (const key of this.#deletedKeys) changes.set(key, undefined);
    if (changes.size === 0) return;
    try {
      await this.#store.setItems(changes);
    } catch {
      return;
    }
    for (const [key, entry] of changes) (entry ? this.#unsaved : this.#deletedKeys).delete(key);
  }

  async #loadKeys(): Promise<void> {
    try {
      for (const key of await this.#store.keys(PREFIX)) this.#keys.add(key);
    } catch {
      // If the old log can't be read, the log starts empty. If it can't be written either, it exists only as
      // long as the page.
    }
  }

  async #readEntry(key: string): Promise<LogEntry | undefined> {
    const unsaved = this.#unsaved.get(key);
    if (unsaved) return toLogEntry(unsaved);
    try {
      const entry = await this.#store.getItem<LogEntry>(key);
      return Array.isArray(entry?.entry) ? entry : undefined;
    } catch {
      return undefined;
    }
  }

  /** Deletes the oldest entries to make room for new ones. Does nothing if there are no new ones. */
  #deleteOldEntries(): void {
    if (this.#unsaved.size === 0) return;
    const { days, entries } = this.#limits();
    const now = Date.now();
    const oldest = new Date(now).setDate(new Date(now).getDate() - days);
    // Entries from the future were written while the device's clock was wrong. If they stayed, they would
    // displace all new ones.
    const recentKeys = [...this.#keys].filter((key) => timeOf(key) >= oldest && timeOf(key) <= now);
    const remainingKeys = new Set(
      recentKeys.sort().slice(Math.max(0, recentKeys.length - entries)),
    );
    for (const key of this.#keys) if (!remainingKeys.has(key)) this.#deleteEntry(key);
  }

  #deleteEntry(key: string): void {
    this.#keys.delete(key);
    this.#unsaved.delete(key);
    this.#deletedKeys.add(key);
  }

  #scheduleSave(): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      runWhenIdle(() => void this.save());
    }, SAVE_DELAY_MS);
  }
}

function toLogEntry({ describe, ...entry }: NewEntry): LogEntry {
  return { ...entry, entry: describe() };
}

function timeOf(key: string): number {
  return Date.parse(key.slice(PREFIX.length).split(" ")[0] ?? "");
}
