import type { Page } from "playwright";
import { expect } from "vitest";

/** The states that screen readers announce after the name and the role of an element. */
const STATES = ["expanded", "checked", "pressed", "invalid"];
/** In a grid, the whole grid has the focus, and `aria-activedescendant` names the current cell. */
const WHERE_KEYS_ARE = `(({ activeElement: element }) =>
  document.getElementById(element.getAttribute("aria-activedescendant")) ?? element)(document)`;
/** More elements than can be focused on any page. */
const MOST_STOPS = 60;

/**
 * Records what screen readers announce from live regions. If a region appears together with its text, only
 * alerts are announced.
 */
function keepNews(): void {
  const news: string[] = [];
  const known = new WeakMap<Element, string>();
  const textOf = (region: Element) =>
    region.querySelector("[aria-hidden=true]") ? "" : (region.textContent ?? "").trim();
  const look = () => {
    for (const region of document.querySelectorAll("[role=status], [role=alert]")) {
      const isShown =
        region.checkVisibility({ visibilityProperty: true }) && !region.closest("[inert]");
      const text = textOf(region);
      const before = known.get(region) ?? (region.role === "alert" ? "" : text);
      if (isShown && text !== "" && text !== before) news.push(text);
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
  Object.assign(globalThis, { takeNews: () => news.splice(0) });
}

/**
 * Uses a page with a keyboard and a screen reader. The test expects what is announced: first the focused
 * element, as "name, role, states", and then the changes in live regions.
 */
export async function listenTo(page: Page) {
  await page.addInitScript(keepNews);
  await page.reload();
  const session = await page.context().newCDPSession(page);
  let news: string[] = [];
  /** The last expected announcements. No others may follow until the next key. */
  let last: readonly string[] | undefined;

  const focused = async (): Promise<string> => {
    const { result } = await session.send("Runtime.evaluate", { expression: WHERE_KEYS_ARE });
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
    news.push(...(await page.evaluate(() => Reflect.get(globalThis, "takeNews")())));
    return [await focused(), ...news];
  };
  /** Expects that exactly this was announced since the last key. */
  const hear = async (...heard: readonly string[]) => {
    await expect.poll(listen).toEqual(heard);
    last = heard;
  };
  const goOn = async () => {
    if (last) expect(await listen()).toEqual(last);
    last = undefined;
    news = [];
  };

  return {
    hear,
    async press(key: string, ...heard: readonly string[]): Promise<void> {
      await goOn();
      await page.keyboard.press(key);
      await hear(...heard);
    },
    async type(text: string): Promise<void> {
      await goOn();
      await page.keyboard.type(text);
    },
    /** Presses a key until the name of the focused element starts with this one. */
    async find(name: string, key = "Tab"): Promise<void> {
      await goOn();
      for (let stops = 0; stops < MOST_STOPS; stops += 1) {
        if ((await focused()).startsWith(name)) return;
        await page.keyboard.press(key);
      }
      throw new Error(`The key ${key} doesn't move the focus to ${name}.`);
    },
  };
}
