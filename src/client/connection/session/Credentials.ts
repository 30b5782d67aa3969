import { type JsonObject, parseJson, renameEntry, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { type Reader, readBoolean, readObject, readText } from "../../../shared/core/readers.ts";
import type { SecretStore } from "../../device/Device.ts";

export interface Credentials {
  readonly userName: string;
  readonly password: string;
  /**
   * The server has refused this password. It must not be sent again automatically, because that could lock
   * the account.
   */
  readonly isRefused?: boolean;
}

/** The user who has signed in last. The password is missing if they have used the identity service. */
export type SavedUser = Pick<Credentials, "userName"> & Partial<Credentials>;

const KEY = "credentials";
const readCredentials: Reader<Credentials> = readObject<Credentials>(
  { userName: readText, password: readText, isRefused: readBoolean },
  "userName",
  "password",
);

/**
 * Stores the last user's password for each data set. If the device can't store secrets, they are lost when
 * the page closes.
 */
export class CredentialStore {
  readonly #secrets: SecretStore | undefined;
  /**
   * The text with all passwords, until it is stored. Afterwards, it is always read from the device, because
   * another tab may change it.
   */
  #unsavedText: string | undefined;
  /**
   * Settles when the passwords are stored under changed data set keys. `read` waits for this, because it
   * could otherwise return the password of another data set.
   */
  #keyChange = Promise.resolve();
  /** The device could not open its storage for secrets at the last attempt. */
  isUnreadable = false;

  constructor(secrets: SecretStore | undefined) {
    this.#secrets = secrets;
  }

  async read(dataSetKey: string): Promise<Credentials | undefined> {
    await this.#keyChange;
    try {
      const all = await this.#readAll();
      this.isUnreadable = false;
      return readCredentials(all[dataSetKey]);
    } catch (error) {
      log.error("Credentials could not be retrieved!", error);
      this.isUnreadable = true;
      return undefined;
    }
  }

  /** Call when the key of a data set has changed. Moves its stored password to the new key. */
  changeDataSetKey(from: string, to: string): void {
    this.#keyChange = this.#readAll()
      .then((all) => this.#writeAll(renameEntry(all, from, to)))
      .catch((error) => log.error("Credentials could not be moved", error));
  }

  async save(dataSetKey: string, credentials: SavedUser): Promise<void> {
    const before = await this.#readAll().catch(() => ({}));
    // Keep only the passwords of this user.
    const userEntries = Object.entries(before).filter(
      ([, stored]) => readCredentials(stored)?.userName === credentials.userName,
    );
    await this.#writeAll({ ...Object.fromEntries(userEntries), [dataSetKey]: credentials });
  }

  async #writeAll(all: JsonObject): Promise<void> {
    const text = JSON.stringify(all);
    // Use this value until it is stored, so that no caller reads the previous one.
    this.#unsavedText = text;
    if (!this.#secrets) return;
    try {
      await this.#secrets.set(KEY, text);
      if (this.#unsavedText === text) this.#unsavedText = undefined;
    } catch (error) {
      log.error("Credentials could not be stored", error);
    }
  }

  /**
   * Call when the server has refused this password. Marks it as refused, unless another tab has stored a
   * newer one.
   */
  async saveRefusal(dataSetKey: string, { userName, password }: Credentials): Promise<void> {
    const stored = await this.read(dataSetKey);
    if (stored?.userName !== userName || stored.password !== password) return;
    await this.save(dataSetKey, { userName, password, isRefused: true });
  }

  /**
   * Returns the credentials by data set key. Builds until 27 December 2026 stored only one password, with its
   * data set key as `owner`.
   */
  async #readAll(): Promise<JsonObject> {
    const stored = toObject(parseJson(this.#unsavedText ?? (await this.#secrets?.get(KEY)) ?? ""));
    const { owner, credentials } = stored;
    return typeof owner === "string" ? { [owner]: credentials } : stored;
  }

  /** Returns false if the device could not delete the passwords. */
  async clear(): Promise<boolean> {
    this.#unsavedText = undefined;
    try {
      await this.#secrets?.remove(KEY);
      return true;
    } catch (error) {
      log.error("Credentials could not be removed", error);
      return false;
    }
  }
}
