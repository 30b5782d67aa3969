import { uuid } from "../../shared/core/uuid.ts";
import { whenIdle } from "../../shared/ui/whenIdle.ts";
import type { AsyncStore } from "../device/Device.ts";

export type LogSource = "ERROR" | "WARN" | "STDOUT" | "STDDEBUG" | "STDTRACE" | "NETREQ";

export interface LogEntry {
  readonly source: LogSource;
  /** In milliseconds since 1970. */
  readonly timestamp: number;
  /** Ends with a line feed. It stays in parts, since joining a large answer to other text copies it. */
  readonly entry: readonly string[];
  /** The visit during which it was made; empty for what concerns nobody. */
  readonly associatedUser?: string;
}

/** An entry whose text is made when it is needed: never, if it is soon pushed out by others. */
export type NewEntry = Omit<LogEntry, "entry"> & { readonly describe: () => readonly string[] };

export interface LogLimits {
  readonly days: number;
  readonly entries: number;
}

const PREFIX = "loggingStoreKey-";
const SAVE_DELAY_MS = 500;

/**
 * The log on this device. What is new waits in memory for a quiet moment; what is written is known
 * by its key only. A key tells the time, the place among entries of the same time, and the source,
 * so nothing has to be read to keep the log in order and within its limits.
 */
export class LogStore {
  readonly #store: AsyncStore;
  readonly #limits: () => LogLimits;
  readonly #opened: Promise<void>;
  readonly #keys = new Set<string>();
  readonly #unsaved = new Map<string, NewEntry>();
  readonly #dropped = new Set<string>();
  #added = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(store: AsyncStore, limits: () => LogLimits) {
    this.#store = store;
    this.#limits = limits;
    this.#opened = this.#open();
  }

  add(entry: NewEntry): void {
    this.#added += 1;
    const time = new Date(entry.timestamp).toISOString();
    const place = String(this.#added).padStart(9, "0");
    const key = `${PREFIX}${time} ${place} ${entry.source} ${uuid()}`;
    this.#keys.add(key);
    this.#unsaved.set(key, entry);
    if (this.#unsaved.size > this.#limits().entries) this.#trim();
    this.#saveSoon();
  }

  /** Drops the entries of all sources but these. */
  async keepOnly(sources: readonly LogSource[]): Promise<void> {
    await this.#opened;
    for (const key of this.#keys) {
      if (!sources.some((source) => key.split(" ")[2] === source)) this.#drop(key);
    }
    this.#saveSoon();
  }

  /** All entries that can be read, oldest first. */
  async read(): Promise<LogEntry[]> {
    await this.#opened;
    this.#trim();
    const entries = await Promise.all([...this.#keys].sort().map((key) => this.#readEntry(key)));
    return entries.filter((entry) => entry !== undefined);
  }

  /**
   * Writes what has changed. Nothing is waited for before the store has it, as the page may be about
   * to close. What can't be written stays in memory and is tried again with the next entry.
   */
  async save(): Promise<void> {
    this.#trim();
    const changes = new Map<string, LogEntry | undefined>();
    for (const [key, entry] of this.#unsaved) changes.set(key, withText(entry));
    for (const key of this.#dropped) changes.set(key, undefined);
    if (changes.size === 0) return;
    try {
      await this.#store.change(changes);
    } catch {
      return;
    }
    for (const [key, entry] of changes) (entry ? this.#unsaved : this.#dropped).delete(key);
  }

  async #open(): Promise<void> {
    try {
      for (const key of await this.#store.keys(PREFIX)) this.#keys.add(key);
    } catch {
      // Then the log begins anew, and lives as long as the page if it can't be written either.
    }
  }

  async #readEntry(key: string): Promise<LogEntry | undefined> {
    const unsaved = this.#unsaved.get(key);
    if (unsaved) return withText(unsaved);
    try {
      const entry = await this.#store.getItem<LogEntry>(key);
      return Array.isArray(entry?.entry) ? entry : undefined;
    } catch {
      return undefined;
    }
  }

  /** Makes room for what is new. Without that, nothing has to go. */
  #trim(): void {
    if (this.#unsaved.size === 0) return;
    const { days, entries } = this.#limits();
    const now = Date.now();
    const oldest = new Date(now).setDate(new Date(now).getDate() - days);
    // What a clock wrote that was ahead would else stay for ever, and what is new would have to go.
    const inTime = [...this.#keys].filter((key) => timeOf(key) >= oldest && timeOf(key) <= now);
    const kept = new Set(inTime.sort().slice(Math.max(0, inTime.length - entries)));
    for (const key of this.#keys) if (!kept.has(key)) this.#drop(key);
  }

  #drop(key: string): void {
    this.#keys.delete(key);
    this.#unsaved.delete(key);
    this.#dropped.add(key);
  }

  #saveSoon(): void {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined;
      whenIdle(() => void this.save());
    }, SAVE_DELAY_MS);
  }
}

function withText({ describe, ...entry }: NewEntry): LogEntry {
  return { ...entry, entry: describe() };
}

function timeOf(key: string): number {
  return Date.parse(key.slice(PREFIX.length).split(" ")[0] ?? "");
}
