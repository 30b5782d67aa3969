import type { AsyncStore, SecretStore } from "./Device.ts";

const KEY_NAME = "sealing-key";

type Values = Pick<AsyncStore, "setItems" | "getItem" | "removeItem">;

interface Sealed {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly sealed: ArrayBuffer;
}

/**
 * Encrypts the secrets, because anyone could read the store. The key can only be used on this device, and
 * can't be exported.
 */
export function createEncryptedSecretStore(store: Values): SecretStore {
  // Read the key each time, because the user may delete it together with the store.
  const findKey = () => store.getItem<CryptoKey>(KEY_NAME);
  return {
    async get(name) {
      const storedSecret = await store.getItem<Sealed>(`secret-${name}`);
      const key = await findKey();
      if (!storedSecret || !key) return undefined;
      const algorithm = { name: "AES-GCM", iv: storedSecret.nonce };
      const opened = await crypto.subtle.decrypt(algorithm, key, storedSecret.sealed);
      return new TextDecoder().decode(opened);
    },
    async set(name, secret) {
      const nonce = crypto.getRandomValues(new Uint8Array(12));
      const text = new TextEncoder().encode(secret);
      const algorithm = { name: "AES-GCM", iv: nonce };
      const key = (await findKey()) ?? (await createKey());
      const sealed = await crypto.subtle.encrypt(algorithm, key, text);
      const sealedSecret: Sealed = { nonce, sealed };
      await store.setItems(
        new Map<string, unknown>([
          [KEY_NAME, key],
          [`secret-${name}`, sealedSecret],
        ]),
      );
    },
    remove: (name) => store.removeItem(`secret-${name}`),
  };
}

function createKey(): Promise<CryptoKey> {
  const algorithm = { name: "AES-GCM", length: 256 };
  return crypto.subtle.generateKey(algorithm, false, ["encrypt", "decrypt"]);
}
