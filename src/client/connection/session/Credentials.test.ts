import { expect, test } from "vitest";
import { FakeDevice } from "../../device/FakeDevice.ts";
import { CredentialStore } from "./Credentials.ts";

const credentials = { userName: "demo", password: "secret" };

test("the password that an older version stored can still be read", async () => {
  const { secrets } = new FakeDevice(async () => Response.error());
  await secrets?.set("credentials", JSON.stringify({ owner: "0 https://a.test", credentials }));
  const store = new CredentialStore(secrets);
  expect(await store.read("0 https://a.test")).toEqual(credentials);
  expect(await store.read("1 https://a.test")).toBeUndefined();
});

test("each data set has its own password, until another user signs in to any of them", async () => {
  const store = new CredentialStore(undefined);
  await store.save("first", credentials);
  await store.save("second", { ...credentials, password: "other" });
  expect(await store.read("first")).toEqual(credentials);
  await store.save("third", { userName: "ines", password: "ines" });
  expect(await store.read("first")).toBeUndefined();
  expect((await store.read("third"))?.userName).toBe("ines");
});

test("a refused password doesn't affect a newer one that was stored meanwhile", async () => {
  const store = new CredentialStore(undefined);
  const changed = { ...credentials, password: "new" };
  await store.save("first", changed);
  await store.saveRefusal("first", credentials);
  expect(await store.read("first")).toEqual(changed);
});
