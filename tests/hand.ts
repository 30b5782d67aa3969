import { beforeEach } from "vitest";
import { cdp, commands, type Locator } from "vitest/browser";
import { endSwipes } from "../src/shared/ui/input/swipes.ts";
import { Hand } from "./hands/Hand.ts";
import type { Place } from "./hands/Reach.ts";

// As both products do it, or a test could lose its first tap to a swipe of the one before.
endSwipes("body");

/** Tests run in a frame that is made smaller to fit the window. */
function findOnScreen([x, y]: Place): Place {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth);
  const scale = frame.width / innerWidth;
  return [frame.left + x * scale, frame.top + y * scale];
}

// Whoever sends two things at once before there is a session gets two, each with a finger of its own.
await cdp().send("Browser.getVersion");

const find = async (thing: Element | Locator) =>
  thing instanceof Element ? thing : thing.findElement();
const startHand = () =>
  new Hand<Element | Locator>({
    send: (method, parameters) => cdp().send(method, parameters),
    run: async (inPage, given) => inPage(given),
    runOn: async (thing, inPage) => inPage(await find(thing)),
    boxOf: async (thing) => (await find(thing)).getBoundingClientRect(),
    findOnScreen,
  });

/** A person's hand on what a test has rendered. */
export let hand = startHand();
// Each test is the same, also on its own.
beforeEach(() => {
  hand = startHand();
});

/** A tap that comes after this time, whatever the page does then. */
export async function tapLater(place: Place, afterMs: number, holdMs = 0): Promise<void> {
  await commands.tapLater(findOnScreen(place), afterMs, holdMs);
}
