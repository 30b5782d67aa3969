import { expect, test } from "vitest";
import { createEncryptedSecretStore } from "./encryptedSecrets.ts";

test("a secret is stored encrypted, with a key that can't be exported", async () => {
  const storedValues = new Map<string, unknown>();
  const store = {
    getItem: async <Value>(key: string) => storedValues.get(key) as Value | undefined,
    setItems: async (values: ReadonlyMap<string, unknown>) => {
      for (const [key, value] of values) storedValues.set(key, value);
    },
    removeItem: async (key: string) => void storedValues.delete(key),
  };
  const secrets = createEncryptedSecretStore(store);
  await secrets.set("one", "before the user cleared all");
  storedValues.clear();
  await secrets.set("one", "open sesame");
  expect(await createEncryptedSecretStore(store).get("one")).toBe("open sesame");

  const bytes = [...storedValues.values()].flatMap((value) =>
    value instanceof CryptoKey ? [] : Object.values(value as object),
  );
  const text = bytes.map((value) => new TextDecoder().decode(value)).join("");
  expect(text).not.toContain("sesame");
  const key = [...storedValues.values()].find((value) => value instanceof CryptoKey);
  await expect(crypto.subtle.exportKey("raw", key as CryptoKey)).rejects.toThrow();

  await createEncryptedSecretStore(store).remove("one");
  expect(await createEncryptedSecretStore(store).get("one")).toBeUndefined();
});
