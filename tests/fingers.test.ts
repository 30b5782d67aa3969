import { afterAll, beforeAll, expect, test } from "vitest";
import { type BuiltClient, buildClient } from "./builtClient.ts";
import { signIn } from "./signIn.ts";

let built: BuiltClient;

beforeAll(async () => {
  built = await buildClient();
});
afterAll(() => built?.close());

/** Pixels of a finger, and from where it lies to the edge of what it means. */
const RADIUS = 16;
const INSET = 6;
const CONTROLS = "a[href], button, input, grid-cell, .grid-header-cell";

const routeTo = (dashboard: string) =>
  `dashboards/${encodeURIComponent(JSON.stringify({ path: `/Published/${dashboard}` }))}`;

/** Browsers lead a finger to the nearest thing that listens, or looks otherwise while it is pressed. */
test("a wide finger means what lies right below it", async () => {
  const page = await built.newPage({ isMobile: true });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("radio", { name: "Show List" }).check({ force: true });
  const touchScreen = await page.context().newCDPSession(page);
  const missed = await page.evaluateHandle((controls) => {
    const found: string[] = [];
    const listen = (event: PointerEvent) => {
      event.stopImmediatePropagation();
      const meant = document.elementFromPoint(event.clientX, event.clientY)?.closest(controls);
      const pressed = event.target instanceof Element && event.target.closest(controls);
      if (meant && pressed !== meant) found.push(`${meant.textContent}, at ${event.clientY}`);
    };
    addEventListener("pointerdown", listen, { capture: true });
    return found;
  }, CONTROLS);
  const touchAll = async () => {
    const places = await page.evaluate(
      ({ controls, inset }) => {
        const find = (x: number, y: number) => document.elementFromPoint(x, y)?.closest(controls);
        return [...document.querySelectorAll(controls)].flatMap((control) => {
          const { left, width, top, bottom } = control.getBoundingClientRect();
          const x = left + width / 2;
          const heights = [top + inset, (top + bottom) / 2, bottom - inset];
          return heights.filter((y) => find(x, y) === control).map((y) => ({ x, y }));
        });
      },
      { controls: CONTROLS, inset: INSET },
    );
    for (const place of places) {
      const touchPoints = [{ ...place, radiusX: RADIUS, radiusY: RADIUS }];
      await Promise.all([
        touchScreen.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints }),
        touchScreen.send("Input.dispatchTouchEvent", { type: "touchCancel", touchPoints: [] }),
      ]);
    }
    expect(places.length).toBeGreaterThan(20);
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
])("a finger on %s shows the rest of a page that was zoomed into", async (_, route, shows) => {
  const page = await built.newPage({ isMobile: true });
  await page.evaluate(() => Reflect.set(globalThis, "disableHelpAutoLaunch", true));
  await signIn(page);
  await page.getByRole("heading", { name: "Home" }).waitFor();
  await page.evaluate((hash) => location.assign(hash), `#${route}`);
  await page.locator(`${shows}:visible`).first().waitFor();
  const touchScreen = await page.context().newCDPSession(page);
  await touchScreen.send("Emulation.setPageScaleFactor", { pageScaleFactor: 2.5 });
  await page.waitForFunction(() => visualViewport?.scale === 2.5);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...places: readonly number[]) => {
    const touchPoints = places.map((y) => ({ x: 80, y }));
    return touchScreen.send("Input.dispatchTouchEvent", { type, touchPoints });
  };
  await touch("touchStart", 240);
  for (let y = 220; y >= 40; y -= 20) await touch("touchMove", y);
  await touch("touchEnd");
  await expect.poll(() => page.evaluate(() => visualViewport?.offsetTop)).toBeGreaterThan(100);
});
