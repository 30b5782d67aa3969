import { type JsonObject, parseJson, renameEntry, toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { type Reader, readFlag, readObject, readText } from "../../../shared/core/readers.ts";
import type { SecretStore } from "../../device/Device.ts";

export interface Credentials {
  readonly userName: string;
  readonly password: string;
  /** Tried unasked once more, by any page or start, it could lock the user's account. */
  readonly isRefused?: boolean;
}

/** Where the identity service decides, there is no password to keep. */
export type KnownUser = Pick<Credentials, "userName"> & Partial<Credentials>;

const KEY = "credentials";
const readCredentials: Reader<Credentials> = readObject<Credentials>(
  { userName: readText, password: readText, isRefused: readFlag },
  "userName",
  "password",
);

/**
 * The password of who has signed in last, for each data set that accepted one; it is given out for no
 * other. Where the device can't keep a secret, it lives as long as the page.
 */
export class CredentialStore {
  readonly #secrets: SecretStore | undefined;
  /** Only what could not be stored: another page of the client may have changed what was. */
  #unstored: string | undefined;
  /** What is read meanwhile would be another data set's. */
  #moving = Promise.resolve();
  /** The device could not open what it keeps when it was asked last. */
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

  /** The data set that one key named has another by now. */
  move(from: string, to: string): void {
    this.#moving = this.#readAll()
      .then((all) => this.#write(renameEntry(all, from, to)))
      .catch((error) => log.error("Credentials could not be moved", error));
  }

  async keep(owner: string, credentials: KnownUser): Promise<void> {
    const before = await this.#readAll().catch(() => ({}));
    // Nobody finds the password of who was here before.
    const own = Object.entries(before).filter(
      ([, kept]) => readCredentials(kept)?.userName === credentials.userName,
    );
    await this.#write({ ...Object.fromEntries(own), [owner]: credentials });
  }

  async #write(all: JsonObject): Promise<void> {
    const kept = JSON.stringify(all);
    // Given out from here until it is stored, so that nobody meets the one before.
    this.#unstored = kept;
    if (!this.#secrets) return;
    try {
      await this.#secrets.set(KEY, kept);
      if (this.#unstored === kept) this.#unstored = undefined;
    } catch (error) {
      log.error("Credentials could not be stored", error);
    }
  }

  /** The server has refused this password. Another page may have stored a newer one meanwhile. */
  async markRefused(owner: string, { userName, password }: Credentials): Promise<void> {
    const stored = await this.read(owner);
    if (stored?.userName !== userName || stored.password !== password) return;
    await this.keep(owner, { userName, password, isRefused: true });
  }

  /** By data set. Builds until 27 December 2026 kept one password, with its data set beside it. */
  async #readAll(): Promise<JsonObject> {
    const kept = toObject(parseJson(this.#unstored ?? (await this.#secrets?.get(KEY)) ?? ""));
    const { owner, credentials } = kept;
    return typeof owner === "string" ? { [owner]: credentials } : kept;
  }

  /** False where the device does not let go of them. */
  async forget(): Promise<boolean> {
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
