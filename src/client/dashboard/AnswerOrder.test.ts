import { expect, test } from "vitest";
import { AnswerOrder } from "./AnswerOrder.ts";

const [ONE, OTHER] = [1, 2];

/**
 * Three requests are sent. Then one of these things happens, before the answer to the second request arrives.
 */
test.each<[string, (order: AnswerOrder) => unknown, string]>([
  ["in their order", (order) => order.checkWidgetAnswer(ONE, 2, "figures"), "current"],
  ["after a later one", (order) => order.checkWidgetAnswer(ONE, 3, "figures"), "old"],
  [
    "after a later one about another widget",
    (order) => order.checkWidgetAnswer(OTHER, 3, "figures"),
    "current",
  ],
  [
    "after one that only brought rows",
    (order) => order.checkWidgetAnswer(ONE, 3, "rows"),
    "current",
  ],
  ["after all figures have changed", (order) => order.markOutdatedBefore(3), "outdated"],
  ["with the change of all figures", (order) => order.markOutdatedBefore(2), "current"],
  ["after a change of it was refused", (order) => order.addRefusedChange(1, ONE), "outdated"],
  ["after a later change was refused", (order) => order.addRefusedChange(3, ONE), "current"],
  [
    "after a change of another widget was refused",
    (order) => order.addRefusedChange(1, OTHER),
    "current",
  ],
  [
    "after a change of all was refused",
    (order) => order.addRefusedChange(2, undefined),
    "outdated",
  ],
])("an answer that comes %s", (_, happen, verdict) => {
  const order = new AnswerOrder();
  for (let asked = 0; asked < 3; asked += 1) order.addRequest();
  happen(order);
  expect(order.isCurrentAnswer(ONE, 2)).toBe(verdict === "current");
  expect(order.checkWidgetAnswer(ONE, 2, "figures")).toBe(verdict);
});

test("a refused change is in what the questions after it have brought, until the next one", () => {
  const order = new AnswerOrder();
  const [before, change, meanwhile] = [order.addRequest(), order.addRequest(), order.addRequest()];
  order.checkWidgetAnswer(ONE, before, "figures");
  order.checkWidgetAnswer(OTHER, meanwhile, "figures");
  order.addRefusedChange(change, undefined);
  expect([ONE, OTHER].map((id) => order.showsRefusedChange(id))).toEqual([false, true]);
  expect(order.checkWidgetAnswer(OTHER, order.addRequest(), "figures")).toBe("current");
  expect(order.showsRefusedChange(OTHER)).toBe(false);
});

test("more rows have no place among figures from before a change, nor among those on their way", () => {
  const order = new AnswerOrder();
  order.checkWidgetAnswer(ONE, order.addRequest(), "figures");
  order.markOutdatedBefore(order.addRequest());
  const whole = order.addRequest();
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "rows")).toBe("outdated");
  expect(order.checkWidgetAnswer(ONE, whole, "figures")).toBe("outdated");
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "figures")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "rows")).toBe("current");
});

test("a lost answer to something new leaves no figures from before to be trusted", () => {
  const order = new AnswerOrder();
  order.onAnswered("as opened");
  order.addRequest();
  order.onAnswerLost("as opened");
  expect(order.trustedFrom).toBe(0);
  const lost = order.addRequest();
  order.onAnswerLost("one step more");
  expect(order.trustedFrom).toBe(lost + 1);
  expect(order.markOutdatedBefore(order.trustedFrom)).toBe(true);
  expect(order.isOutdated(ONE)).toBe(true);
  order.checkWidgetAnswer(ONE, order.addRequest(), "figures");
  expect(order.isOutdated(ONE)).toBe(false);
  expect(order.markOutdatedBefore(order.trustedFrom)).toBe(false);
});

test("only the newest answer so far speaks for the whole dashboard", () => {
  const order = new AnswerOrder();
  expect([1, 3, 2, 3, 4].map((question) => order.recordAnswer(question))).toEqual([
    true,
    true,
    false,
    true,
    true,
  ]);
});

test("widgets can't be out of date as long as nobody has changed anything", () => {
  const order = new AnswerOrder();
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "outdated")).toBe("old");
  order.beginChange();
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "outdated")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "figures")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.addRequest(), "outdated")).toBe("old");
});
