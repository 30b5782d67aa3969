import { expect, test } from "vitest";
import { AnswerOrder } from "./AnswerOrder.ts";

const [ONE, OTHER] = [1, 2];

/**
 * In each row, three requests are sent. Then this happens before the answer to the second request arrives.
 */
test.each<[string, (order: AnswerOrder) => unknown, string]>([
  [
    "an answer applies if the answers arrive in order",
    (order) => order.checkWidgetAnswer(ONE, 2, "figures"),
    "current",
  ],
  [
    "an answer is ignored if a later one about the widget has arrived",
    (order) => order.checkWidgetAnswer(ONE, 3, "figures"),
    "old",
  ],
  [
    "an answer applies if a later one was about another widget",
    (order) => order.checkWidgetAnswer(OTHER, 3, "figures"),
    "current",
  ],
  [
    "an answer applies if a later one only had more rows",
    (order) => order.checkWidgetAnswer(ONE, 3, "rows"),
    "current",
  ],
  [
    "an answer is outdated if all figures have changed since its request",
    (order) => order.markFiguresOutdatedBefore(3),
    "outdated",
  ],
  [
    "an answer applies if its own request has changed all figures",
    (order) => order.markFiguresOutdatedBefore(2),
    "current",
  ],
  [
    "an answer is outdated if its request has sent a refused change of the widget",
    (order) => order.addRefusedChange(1, ONE),
    "outdated",
  ],
  [
    "an answer applies if a later change was refused",
    (order) => order.addRefusedChange(3, ONE),
    "current",
  ],
  [
    "an answer applies if a refused change was about another widget",
    (order) => order.addRefusedChange(1, OTHER),
    "current",
  ],
  [
    "an answer is outdated if its request has sent a refused change of the dashboard",
    (order) => order.addRefusedChange(2, undefined),
    "outdated",
  ],
])("%s", (_, happen, verdict) => {
  const order = new AnswerOrder();
  for (let index = 0; index < 3; index += 1) order.assignRequestNumber();
  happen(order);
  expect(order.isCurrentAnswer(ONE, 2)).toBe(verdict === "current");
  expect(order.checkWidgetAnswer(ONE, 2, "figures")).toBe(verdict);
});

test("after a refused change, only widgets that were requested with it must be loaded again", () => {
  const order = new AnswerOrder();
  const [before, change, meanwhile] = [
    order.assignRequestNumber(),
    order.assignRequestNumber(),
    order.assignRequestNumber(),
  ];
  order.checkWidgetAnswer(ONE, before, "figures");
  order.checkWidgetAnswer(OTHER, meanwhile, "figures");
  order.addRefusedChange(change, undefined);
  expect([ONE, OTHER].map((id) => order.showsRefusedChange(id))).toEqual([false, true]);
  expect(order.checkWidgetAnswer(OTHER, order.assignRequestNumber(), "figures")).toBe("current");
  expect(order.showsRefusedChange(OTHER)).toBe(false);
});

test("more rows for outdated figures are not used, and the widget must be loaded again", () => {
  const order = new AnswerOrder();
  order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "figures");
  order.markFiguresOutdatedBefore(order.assignRequestNumber());
  const whole = order.assignRequestNumber();
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "rows")).toBe("outdated");
  expect(order.checkWidgetAnswer(ONE, whole, "figures")).toBe("outdated");
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "figures")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "rows")).toBe("current");
});

test("after a lost answer to a change, all earlier figures count as outdated", () => {
  const order = new AnswerOrder();
  order.recordReceivedAnswer("as opened");
  order.assignRequestNumber();
  order.recordLostAnswer("as opened");
  expect(order.firstTrustedRequestNumber).toBe(0);
  const lost = order.assignRequestNumber();
  order.recordLostAnswer("one step more");
  expect(order.firstTrustedRequestNumber).toBe(lost + 1);
  expect(order.markFiguresOutdatedBefore(order.firstTrustedRequestNumber)).toBe(true);
  expect(order.isWidgetOutdated(ONE)).toBe(true);
  order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "figures");
  expect(order.isWidgetOutdated(ONE)).toBe(false);
  expect(order.markFiguresOutdatedBefore(order.firstTrustedRequestNumber)).toBe(false);
});

test("an answer counts as the newest one unless a later request was answered before", () => {
  const order = new AnswerOrder();
  expect([1, 3, 2, 3, 4].map((requestNumber) => order.recordAnswerIfNewest(requestNumber))).toEqual(
    [true, true, false, true, true],
  );
});

test("servers that call a widget outdated are ignored until the user has changed something", () => {
  const order = new AnswerOrder();
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "outdated")).toBe("old");
  order.markNextRequestAsChange();
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "outdated")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "figures")).toBe("current");
  expect(order.checkWidgetAnswer(ONE, order.assignRequestNumber(), "outdated")).toBe("old");
});
