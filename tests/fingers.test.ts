import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, serveBuiltClient } from "./builtClient.ts";
import { handOn } from "./handOn.ts";
import { signIn } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await serveBuiltClient();
});
afterAll(() => built?.close());

/** The distance from the finger to the upper or lower edge of a control, in pixels. */
const INSET = 6;
/** Android opens the context menu after a shorter press of about 650 ms. */
const SLOW_PRESS_MS = 1000;
const CONTROLS = "a[href], button, input, grid-cell, .grid-header-cell";

const routeTo = (dashboard: string) =>
  `dashboards/${encodeURIComponent(JSON.stringify({ path: `/Published/${dashboard}` }))}`;

/**
 * Browsers may send a touch to an element beside the finger, if that element has a listener or looks
 * different while it is pressed.
 */
test("a tap with a wide finger reaches the control below its centre, and none beside it", async () => {
  const page = await built.newPage({ isMobile: true });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("radio", { name: "Show List" }).check({ force: true });
  const finger = handOn(page).fingerOn(page.locator("html"));
  const missed = await page.evaluateHandle((controls) => {
    const found: string[] = [];
    const blockEvent = (event: Event) => {
      event.stopImmediatePropagation();
      event.preventDefault();
    };
    const listen = (event: PointerEvent) => {
      blockEvent(event);
      const expected = document.elementFromPoint(event.clientX, event.clientY)?.closest(controls);
      const pressed = event.target instanceof Element && event.target.closest(controls);
      if (expected && pressed !== expected)
        found.push(`${expected.textContent}, at ${event.clientY}`);
    };
    addEventListener("pointerdown", listen, { capture: true });
    addEventListener("click", blockEvent, { capture: true });
    return found;
  }, CONTROLS);
  const touchAll = async () => {
    const positions = await page.evaluate(
      ({ controls, inset }) => {
        const find = (x: number, y: number) => document.elementFromPoint(x, y)?.closest(controls);
        return [...document.querySelectorAll(controls)].flatMap((control) => {
          const { left, width, top, bottom } = control.getBoundingClientRect();
          const x = left + width / 2;
          const heights = [top + inset, (top + bottom) / 2, bottom - inset];
          return heights.filter((y) => find(x, y) === control).map((y) => [x, y] as const);
        });
      },
      { controls: CONTROLS, inset: INSET },
    );
    for (const position of positions) {
      await finger.press(position);
      await finger.lift();
    }
    expect(positions.length).toBeGreaterThan(20);
    expect(await missed.jsonValue()).toEqual([]);
  };

  await page.getByRole("button", { name: "Antwerp Turnaround" }).waitFor();
  await touchAll();
  await page.evaluate((hash) => location.assign(hash), `#${routeTo("Samples/Grids")}`);
  await page.getByText("9,428,278").waitFor();
  await touchAll();
});

test.each([
  ["a short list", "home", "[data-item-id=homeTab] h1"],
  ["a chart", routeTo("Sales+Overview"), ".orvane-chart svg"],
  ["a map", routeTo("Samples/Map+of+the+Stores"), ".map-button"],
])("on a page that was zoomed in, dragging %s scrolls the page", async (_, route, shows) => {
  const page = await built.newPage({ isMobile: true });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
  await page.evaluate((hash) => location.assign(hash), `#${route}`);
  await page.locator(`${shows}:visible`).first().waitFor();
  const finger = handOn(page).fingerOn(page.locator("html"));
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Emulation.setPageScaleFactor", { pageScaleFactor: 2.5 });
  await page.waitForFunction(() => visualViewport?.scale === 2.5);
  const path = Array.from({ length: 10 }, (_, step) => [80, 220 - 20 * step] as const);
  await finger.drag([80, 240], ...path);
  await expect.poll(() => page.evaluate(() => visualViewport?.offsetTop)).toBeGreaterThan(100);
});

/** On Android, a long press opens the context menu and selects the nearest word. */
test.each([
  ["under it", 0.5, 0.9],
  ["beside it", 0.2, 0.5],
])(
  "on Android, lifting the finger after a long press taps and selects nothing in the menu %s",
  async (_, left, top) => {
    const page = await built.newPage({ isMobile: true });
    await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
    await signIn(page);
    await page.getByRole("radio", { name: "Show List" }).check({ force: true });
    const row = await page.getByRole("button", { name: "Sales Overview" }).boundingBox();
    if (!row) throw new Error("There is no dashboard.");
    const position = {
      x: Math.round(row.x + row.width * left),
      y: Math.round(row.y + row.height * top),
    };
    const devTools = await page.context().newCDPSession(page);
    const touch = { enabled: true, configuration: "mobile" } as const;
    await devTools.send("Emulation.setEmitTouchEventsForMouse", touch);
    for (const type of ["mousePressed", "mouseReleased"] as const) {
      const finger = { type, ...position, button: "left", clickCount: 1 } as const;
      await devTools.send("Input.emulateTouchFromMouseEvent", finger);
      await page.waitForTimeout(SLOW_PRESS_MS);
    }
    await page.getByRole("button", { name: "Set as Default" }).waitFor();
    expect(await page.evaluate(() => String(getSelection()))).toBe("");
  },
);
