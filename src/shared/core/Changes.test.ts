import { expect, test } from "vitest";
import { Changes } from "./Changes.ts";

test("answers in any order have what was done since each was asked for, and nothing twice", () => {
  const changes = new Changes<readonly string[]>();
  const rename = (from: string, to: string) =>
    changes.add((names) => names.map((name) => (name === from ? to : name)));
  const first = changes.fromNow();
  rename("stock", "store");
  const second = changes.fromNow();
  rename("store", "shop");
  changes.add((names) => names.filter((name) => name !== "gone"));
  const third = changes.fromNow();

  // Another user has created a new "stock" meanwhile.
  expect(third(["shop", "stock"])).toEqual(["shop", "stock"]);
  expect(second(["store", "gone", "stock"])).toEqual(["shop", "stock"]);
  expect(first(["gone", "stock"])).toEqual(["shop"]);
  expect(first(["shop"])).toEqual(["shop"]);
});
