import { type JsonObject, parseJson, renameEntry, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { type Reader, readBoolean, readObject, readText } from "../../../shared/core/readers.ts";
import type { SecretStore } from "../../device/Device.ts";

export interface Credentials {
  readonly userName: string;
  readonly password: string;
  /**
   * The server has refused this password. If it were sent again automatically, the account could be locked.
   */
  readonly isRefused?: boolean;
}

/** There is no password if the identity service signs the user in. */
export type KnownUser = Pick<Credentials, "userName"> & Partial<Credentials>;

const KEY = "credentials";
const readCredentials: Reader<Credentials> = readObject<Credentials>(
  { userName: readText, password: readText, isRefused: readBoolean },
  "userName",
  "password",
);

/**
 * The passwords of the last user, one for each data set that accepted it. None is used for another data set.
 * If the device can't store secrets, they are lost when the page closes.
 */
export class CredentialStore {
  readonly #secrets: SecretStore | undefined;
  /**
   * Only what could not be stored yet. Everything else is read from the device, because another tab may have
   * changed it.
   */
  #unstored: string | undefined;
  /** Reading waits for this, because it could otherwise return the password of another data set. */
  #moving = Promise.resolve();
  /** The device could not open its storage for secrets at the last attempt. */
  isLocked = false;

  constructor(secrets: SecretStore | undefined) {
    this.#secrets = secrets;
  }

  async read(owner: string): Promise<Credentials | undefined> {
    await this.#moving;
    try {
      const all = await this.#readAll();
      this.isLocked = false;
      return readCredentials(all[owner]);
    } catch (error) {
      log.error("Credentials could not be retrieved!", error);
      this.isLocked = true;
      return undefined;
    }
  }

  /** Call when a data set has another key. */
  changeDataSetKey(from: string, to: string): void {
    this.#moving = this.#readAll()
      .then((all) => this.#write(renameEntry(all, from, to)))
      .catch((error) => log.error("Credentials could not be moved", error));
  }

  async save(owner: string, credentials: KnownUser): Promise<void> {
    const before = await this.#readAll().catch(() => ({}));
    // Drop the passwords of other users.
    const own = Object.entries(before).filter(
      ([, kept]) => readCredentials(kept)?.userName === credentials.userName,
    );
    await this.#write({ ...Object.fromEntries(own), [owner]: credentials });
  }

  async #write(all: JsonObject): Promise<void> {
    const kept = JSON.stringify(all);
    // Use this value until it is stored, so that no caller reads the previous one.
    this.#unstored = kept;
    if (!this.#secrets) return;
    try {
      await this.#secrets.set(KEY, kept);
      if (this.#unstored === kept) this.#unstored = undefined;
    } catch (error) {
      log.error("Credentials could not be stored", error);
    }
  }

  /** Call when the server has refused this password. Another tab may have stored a newer one, which stays. */
  async markRefused(owner: string, { userName, password }: Credentials): Promise<void> {
    const stored = await this.read(owner);
    if (stored?.userName !== userName || stored.password !== password) return;
    await this.save(owner, { userName, password, isRefused: true });
  }

  /** By data set. Builds until 27 December 2026 stored a single password, together with its data set. */
  async #readAll(): Promise<JsonObject> {
    const kept = toObject(parseJson(this.#unstored ?? (await this.#secrets?.get(KEY)) ?? ""));
    const { owner, credentials } = kept;
    return typeof owner === "string" ? { [owner]: credentials } : kept;
  }

  /** Returns false if the device could not remove them. */
  async clear(): Promise<boolean> {
    this.#unstored = undefined;
    try {
      await this.#secrets?.remove(KEY);
      return true;
    } catch (error) {
      log.error("Credentials could not be removed", error);
      return false;
    }
  }
}
