import { log } from "../core/log.ts";
import type { SecretStore } from "../device/Device.ts";

export interface Credentials {
  readonly userName: string;
  readonly password: string;
}

const KEY = "credentials";

/**
 * The user name and password of the last sign-in. They belong to the server and data set that
 * accepted them and are given out for no other. Where the device can't keep a secret, they live as
 * long as the page.
 */
export class CredentialStore {
  readonly #secrets: SecretStore | undefined;
  #remembered: { readonly owner: string; readonly credentials: Credentials } | undefined;

  constructor(secrets: SecretStore | undefined) {
    this.#secrets = secrets;
  }

  async read(owner: string): Promise<Credentials | undefined> {
    if (this.#remembered?.owner === owner) return this.#remembered.credentials;
    try {
      const stored = JSON.parse((await this.#secrets?.get(KEY)) ?? "null");
      return stored?.owner === owner ? stored.credentials : undefined;
    } catch (error) {
      log.error("Credentials could not be retrieved!", error);
      return undefined;
    }
  }

  async keep(owner: string, credentials: Credentials): Promise<void> {
    this.#remembered = { owner, credentials };
    try {
      await this.#secrets?.set(KEY, JSON.stringify(this.#remembered));
    } catch (error) {
      log.error("Credentials could not be stored", error);
    }
  }

  async forget(): Promise<void> {
    this.#remembered = undefined;
    try {
      await this.#secrets?.remove(KEY);
    } catch (error) {
      log.error("Credentials could not be removed", error);
    }
  }
}
