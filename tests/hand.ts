import { beforeEach } from "vitest";
import { cdp, commands, type Locator } from "vitest/browser";
import { endInvisibleSwipes } from "../src/shared/ui/input/swipes.ts";
import { Hand } from "./hands/Hand.ts";
import type { Position } from "./hands/HandPage.ts";

// Both products call this function, too. Without it, a swipe in one test could make the next test lose its
// first tap.
endInvisibleSwipes("body");

/** Tests run in a frame, which is scaled down to fit the window. */
function toScreenPosition([x, y]: Position): Position {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  const scale = frame.width / innerWidth;
  return [frame.left + x * scale, frame.top + y * scale];
}

// Starts the session with the developer tools. Otherwise, two commands at the same time would start two
// sessions, each with its own finger.
await cdp().send("Browser.getVersion");

const find = async (target: Element | Locator) =>
  target instanceof Element ? target : target.findElement();
const startHand = () =>
  new Hand<Element | Locator>({
    send: (method, parameters) => cdp().send(method, parameters),
    run: async (inPage, argument) => inPage(argument),
    runWithElement: async (target, inPage) => inPage(await find(target)),
    findBox: async (target) => (await find(target)).getBoundingClientRect(),
    toScreenPosition,
  });

/** A simulated hand for the components that a test has rendered. */
export let hand = startHand();
// Each test gets a new hand, so that its random numbers don't depend on the tests before.
beforeEach(() => {
  hand = startHand();
});

/** Taps after this time, even if the page is busy at that moment. */
export async function tapLater(position: Position, afterMs: number, holdMs = 0): Promise<void> {
  await commands.tapLater(toScreenPosition(position), afterMs, holdMs);
}
