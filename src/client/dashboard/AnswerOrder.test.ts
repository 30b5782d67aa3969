import { expect, test } from "vitest";
import { AnswerOrder } from "./AnswerOrder.ts";

const [ONE, OTHER] = [1, 2];

/**
 * Three requests are sent. Then one of these things happens, before the answer to the second request arrives.
 */
test.each<[string, (order: AnswerOrder) => unknown, string]>([
  ["in their order", (order) => order.take(ONE, 2, "figures"), "current"],
  ["after a later one", (order) => order.take(ONE, 3, "figures"), "old"],
  ["after a later one about another widget", (order) => order.take(OTHER, 3, "figures"), "current"],
  ["after one that only brought rows", (order) => order.take(ONE, 3, "rows"), "current"],
  ["after all figures have changed", (order) => order.renewFrom(3), "outdated"],
  ["with the change of all figures", (order) => order.renewFrom(2), "current"],
  ["after a change of it was refused", (order) => order.refuse(1, ONE), "outdated"],
  ["after a later change was refused", (order) => order.refuse(3, ONE), "current"],
  ["after a change of another widget was refused", (order) => order.refuse(1, OTHER), "current"],
  ["after a change of all was refused", (order) => order.refuse(2, undefined), "outdated"],
])("an answer that comes %s", (_, happen, verdict) => {
  const order = new AnswerOrder();
  for (let asked = 0; asked < 3; asked += 1) order.ask();
  happen(order);
  expect(order.isNews(ONE, 2)).toBe(verdict === "current");
  expect(order.take(ONE, 2, "figures")).toBe(verdict);
});

test("a refused change is in what the questions after it have brought, until the next one", () => {
  const order = new AnswerOrder();
  const [before, change, meanwhile] = [order.ask(), order.ask(), order.ask()];
  order.take(ONE, before, "figures");
  order.take(OTHER, meanwhile, "figures");
  order.refuse(change, undefined);
  expect([ONE, OTHER].map((id) => order.showsRefused(id))).toEqual([false, true]);
  expect(order.take(OTHER, order.ask(), "figures")).toBe("current");
  expect(order.showsRefused(OTHER)).toBe(false);
});

test("more rows have no place among figures from before a change, nor among those on their way", () => {
  const order = new AnswerOrder();
  order.take(ONE, order.ask(), "figures");
  order.renewFrom(order.ask());
  const whole = order.ask();
  expect(order.take(ONE, order.ask(), "rows")).toBe("outdated");
  expect(order.take(ONE, whole, "figures")).toBe("outdated");
  expect(order.take(ONE, order.ask(), "figures")).toBe("current");
  expect(order.take(ONE, order.ask(), "rows")).toBe("current");
});

test("a lost answer to something new leaves no figures from before to be trusted", () => {
  const order = new AnswerOrder();
  order.know("as opened");
  order.ask();
  order.lose("as opened");
  expect(order.trustedFrom).toBe(0);
  const lost = order.ask();
  order.lose("one step more");
  expect(order.trustedFrom).toBe(lost + 1);
  expect(order.renewFrom(order.trustedFrom)).toBe(true);
  expect(order.isOld(ONE)).toBe(true);
  order.take(ONE, order.ask(), "figures");
  expect(order.isOld(ONE)).toBe(false);
  expect(order.renewFrom(order.trustedFrom)).toBe(false);
});

test("only the newest answer so far speaks for the whole dashboard", () => {
  const order = new AnswerOrder();
  expect([1, 3, 2, 3, 4].map((question) => order.hear(question))).toEqual([
    true,
    true,
    false,
    true,
    true,
  ]);
});

test("widgets can't be out of date as long as nobody has changed anything", () => {
  const order = new AnswerOrder();
  expect(order.take(ONE, order.ask(), "outdated")).toBe("old");
  order.change();
  expect(order.take(ONE, order.ask(), "outdated")).toBe("current");
  expect(order.take(ONE, order.ask(), "figures")).toBe("current");
  expect(order.take(ONE, order.ask(), "outdated")).toBe("old");
});
