import { expect, test } from "vitest";
import { LocalChanges } from "./LocalChanges.ts";

test("each answer gets the changes made since its request, and none of them twice", () => {
  const changes = new LocalChanges<readonly string[]>();
  const rename = (from: string, to: string) =>
    changes.add((names) => names.map((name) => (name === from ? to : name)));
  const first = changes.collectFutureChanges();
  rename("stock", "store");
  const second = changes.collectFutureChanges();
  rename("store", "shop");
  changes.add((names) => names.filter((name) => name !== "gone"));
  const third = changes.collectFutureChanges();

  // By now, another user has created a new "stock".
  expect(third(["shop", "stock"])).toEqual(["shop", "stock"]);
  expect(second(["store", "gone", "stock"])).toEqual(["shop", "stock"]);
  expect(first(["gone", "stock"])).toEqual(["shop"]);
  expect(first(["shop"])).toEqual(["shop"]);
});
