import type { Locator, Page } from "playwright";
import { Hand } from "./hands/Hand.ts";

const hands = new WeakMap<Page, Hand<Locator>>();

/** Returns the simulated hand for this page, which is always the same one. */
export function handOn(page: Page): Hand<Locator> {
  const hand = hands.get(page) ?? startHand(page);
  hands.set(page, hand);
  return hand;
}

function startHand(page: Page): Hand<Locator> {
  const devTools = page.context().newCDPSession(page);
  return new Hand<Locator>({
    send: async (method, parameters) => (await devTools).send(method, parameters),
    run: (inPage, argument) => page.evaluate(inPage as never, argument),
    runWithElement: (target, inPage) => target.evaluate(inPage as never),
    findBox: async (target) => (await target.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 },
    toScreenPosition: (position) => position,
  });
}
