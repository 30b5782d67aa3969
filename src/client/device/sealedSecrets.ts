import type { AsyncStore, SecretStore } from "./Device.ts";

const KEY_NAME = "sealing-key";

type Values = Pick<AsyncStore, "getItem" | "setItem" | "removeItem">;

interface Sealed {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly sealed: ArrayBuffer;
}

/**
 * Secrets in a store that anybody could read, sealed with a key that can be used on this device but
 * never taken from it.
 */
export function sealedSecrets(store: Values): SecretStore {
  let key: Promise<CryptoKey> | undefined;
  const theKey = () => {
    key ??= findKey(store).catch((error) => {
      key = undefined;
      throw error;
    });
    return key;
  };
  return {
    async get(name) {
      const kept = await store.getItem<Sealed>(`secret-${name}`);
      if (!kept) return undefined;
      const algorithm = { name: "AES-GCM", iv: kept.nonce };
      const opened = await crypto.subtle.decrypt(algorithm, await theKey(), kept.sealed);
      return new TextDecoder().decode(opened);
    },
    async set(name, secret) {
      const nonce = crypto.getRandomValues(new Uint8Array(12));
      const text = new TextEncoder().encode(secret);
      const algorithm = { name: "AES-GCM", iv: nonce };
      const sealed = await crypto.subtle.encrypt(algorithm, await theKey(), text);
      await store.setItem(`secret-${name}`, { nonce, sealed } satisfies Sealed);
    },
    remove: (name) => store.removeItem(`secret-${name}`),
  };
}

async function findKey(store: Values): Promise<CryptoKey> {
  const kept = await store.getItem<CryptoKey>(KEY_NAME);
  if (kept) return kept;
  const algorithm = { name: "AES-GCM", length: 256 };
  const key = await crypto.subtle.generateKey(algorithm, false, ["encrypt", "decrypt"]);
  await store.setItem(KEY_NAME, key);
  return key;
}
