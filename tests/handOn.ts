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
    run: (inPage, given) => page.evaluate(inPage as never, given),
    runOn: (thing, inPage) => thing.evaluate(inPage as never),
    boxOf: async (thing) => (await thing.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 },
    findOnScreen: (place) => place,
  });
}
