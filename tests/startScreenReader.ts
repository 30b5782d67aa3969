import type { Page } from "playwright";
import { expect } from "vitest";

/** The states that screen readers announce after the name and the role of an element. */
const STATES = ["expanded", "checked", "pressed", "invalid"];
/** In a grid, the whole grid has the focus, and `aria-activedescendant` names the current cell. */
const FOCUSED_ELEMENT = `(({ activeElement: element }) =>
  document.getElementById(element.getAttribute("aria-activedescendant")) ?? element)(document)`;
/** More elements than can be focused on any page. */
const MAX_STOPS = 60;

/**
 * Records what screen readers announce from live regions. If a region appears together with its text, only
 * alerts are announced.
 */
function recordAnnouncements(): void {
  const announcements: string[] = [];
  const known = new WeakMap<Element, string>();
  const textOf = (region: Element) =>
    region.querySelector("[aria-hidden=true]") ? "" : (region.textContent ?? "").trim();
  const look = () => {
    for (const region of document.querySelectorAll("[role=status], [role=alert]")) {
      const isShown =
        region.checkVisibility({ visibilityProperty: true }) && !region.closest("[inert]");
      const text = textOf(region);
      const before = known.get(region) ?? (region.role === "alert" ? "" : text);
      if (isShown && text !== "" && text !== before) announcements.push(text);
      if (isShown) known.set(region, text);
      else known.delete(region);
    }
  };
  new MutationObserver(look).observe(document, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
  });
  Object.assign(globalThis, { takeAnnouncements: () => announcements.splice(0) });
}

/**
 * Uses a page with a keyboard and a screen reader. The test expects what is announced: first the focused
 * element, as "name, role, states", and then the changes in live regions.
 */
export async function startScreenReader(page: Page) {
  await page.addInitScript(recordAnnouncements);
  await page.reload();
  const session = await page.context().newCDPSession(page);
  let announcements: string[] = [];
  /** The last expected announcements. No others may follow until the next key. */
  let lastExpected: readonly string[] | undefined;

  const describeFocused = async (): Promise<string> => {
    const { result } = await session.send("Runtime.evaluate", { expression: FOCUSED_ELEMENT });
    const { objectId = "" } = result;
    const { nodes } = await session.send("Accessibility.getPartialAXTree", {
      objectId,
      fetchRelatives: false,
    });
    const [{ name, role, properties = [] } = {}] = nodes;
    const states = STATES.flatMap((state) => {
      const value = properties.find((property) => property.name === state)?.value.value;
      return value === undefined || value === "false" ? [] : `${value ? "" : "not "}${state}`;
    });
    return [name?.value, role?.value, ...states].join(", ").replaceAll("\u00AD", "");
  };
  const listen = async () => {
    announcements.push(
      ...(await page.evaluate(() => Reflect.get(globalThis, "takeAnnouncements")())),
    );
    return [await describeFocused(), ...announcements];
  };
  /** Expects that exactly this was announced since the last key. */
  const hear = async (...expectedTexts: readonly string[]) => {
    await expect.poll(listen).toEqual(expectedTexts);
    lastExpected = expectedTexts;
  };
  const checkNothingFollowed = async () => {
    if (lastExpected) expect(await listen()).toEqual(lastExpected);
    lastExpected = undefined;
    announcements = [];
  };

  return {
    hear,
    async press(key: string, ...expectedTexts: readonly string[]): Promise<void> {
      await checkNothingFollowed();
      await page.keyboard.press(key);
      await hear(...expectedTexts);
    },
    async type(text: string): Promise<void> {
      await checkNothingFollowed();
      await page.keyboard.type(text);
    },
    /** Presses a key until the name of the focused element starts with this one. */
    async moveTo(name: string, key = "Tab"): Promise<void> {
      await checkNothingFollowed();
      for (let stops = 0; stops < MAX_STOPS; stops += 1) {
        if ((await describeFocused()).startsWith(name)) return;
        await page.keyboard.press(key);
      }
      throw new Error(`The key ${key} doesn't move the focus to ${name}.`);
    },
  };
}
