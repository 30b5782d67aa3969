import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FloatingLayer } from "./FloatingLayer.tsx";
import "../design.css";

afterEach(() => void vi.unstubAllGlobals());

test.each([
  ["card", { target: { x: 200, y: 600 } }],
  ["dialog", {}],
  ["panel", { edge: "right" as const }],
])("a %s stays in view when a phone's keyboard pushes the page up", async (_, place) => {
  const keyboard = 336;
  const seen = Object.assign(new EventTarget(), {
    width: innerWidth,
    height: innerHeight,
    offsetTop: 0,
    scale: 1,
  });
  vi.stubGlobal("visualViewport", seen);
  await render(
    <FloatingLayer label="Card" {...place} onClose={() => {}}>
      <input aria-label="Name" style={{ display: "block", marginBlock: innerHeight / 2 }} />
    </FloatingLayer>,
  );
  const { top, bottom } = page.getByLabelText("Name").element().getBoundingClientRect();
  seen.height -= keyboard;
  seen.offsetTop = Math.min(keyboard, (top + bottom) / 2 - seen.height / 2);
  seen.dispatchEvent(new Event("resize"));

  const box = page
    .getByRole("dialog")
    .element()
    .querySelector(".floating")
    ?.getBoundingClientRect();
  expect(box?.top).toBeGreaterThanOrEqual(seen.offsetTop);
  expect(box?.bottom).toBeLessThanOrEqual(seen.offsetTop + seen.height);
});

test.each([
  ["card", { target: { x: 200, y: 600 } }],
  ["dialog", {}],
  ["panel", { edge: "right" as const }],
])(
  "a %s doesn't move while the user has zoomed in, even if a keyboard appears",
  async (_, place) => {
    const whole = { width: innerWidth, height: innerHeight, offsetTop: 0, scale: 1 };
    const seen = Object.assign(new EventTarget(), whole);
    vi.stubGlobal("visualViewport", seen);
    await render(
      <FloatingLayer label="Card" {...place} onClose={() => {}}>
        <input aria-label="Name" style={{ display: "block", marginBlock: innerHeight / 3 }} />
      </FloatingLayer>,
    );
    const name = page.getByLabelText("Name").element();
    const show = (part: Partial<typeof whole>) => {
      Object.assign(seen, part);
      seen.dispatchEvent(new Event("resize"));
      return name.getBoundingClientRect().top;
    };
    const keyboard = { height: innerHeight - 336, offsetTop: 300 };
    const raised = show(keyboard);
    expect(show({ width: innerWidth / 2, height: keyboard.height / 2, scale: 2 })).toBe(raised);
    expect(show({ height: innerHeight / 2, offsetTop: 200 })).toBe(raised);
    expect(show(whole)).not.toBe(raised);
  },
);

test("on a zoomed page in Safari, a menu opens below its button", async () => {
  const { innerWidth: width, innerHeight: height } = window;
  const seen = { width: width / 3, height: height / 3, offsetTop: 0, scale: 3 };
  vi.stubGlobal("visualViewport", Object.assign(new EventTarget(), seen));
  vi.stubGlobal("innerWidth", seen.width);
  vi.stubGlobal("innerHeight", seen.height);
  const button = { x: width - 60, y: 10, width: 44, height: 44 };
  await render(
    <FloatingLayer label="Menu" target={button} alignment="tr-br" onClose={() => {}}>
      Filters
    </FloatingLayer>,
  );
  const menu = page.getByText("Filters").element().getBoundingClientRect();
  expect(Math.round(menu.right)).toBe(width - 16);
});

test("a list keeps its scroll position when the phone is rotated", async () => {
  const { innerWidth: width, innerHeight: height } = window;
  onTestFinished(() => page.viewport(width, height));
  await page.viewport(390, 844);
  await render(
    <FloatingLayer label="Stores" edge="right" onClose={() => {}}>
      <input type="checkbox" aria-label="Ghent" />
      <div style={{ blockSize: 3000 }} />
    </FloatingLayer>,
  );
  const ghent = page.getByLabelText("Ghent").element() as HTMLElement;
  ghent.focus();
  const list = ghent.parentElement as HTMLElement;
  list.scrollTop = 1000;
  const turned = new Promise((resolve) => visualViewport?.addEventListener("resize", resolve));
  await page.viewport(844, 390);
  await turned;
  expect(list.scrollTop).toBe(1000);
});

test("a card follows its button, which a grid moves some time after the window was resized", async () => {
  const place = document.createElement("div");
  const button = document.createElement("button");
  place.style.cssText = "position: absolute; top: 50px; text-align: end";
  place.append(button);
  document.body.append(place);
  const takeWidth = () => {
    place.style.width = `${innerWidth / 2}px`;
  };
  const grid = new ResizeObserver(() => setTimeout(takeWidth, 50));
  grid.observe(document.body);
  onTestFinished(() => {
    grid.disconnect();
    place.remove();
  });
  takeWidth();
  const { innerWidth: width, innerHeight: height } = window;
  onTestFinished(() => page.viewport(width, height));
  await render(
    <FloatingLayer label="Card" target={button} onClose={() => {}}>
      Figures
    </FloatingLayer>,
  );
  const gap = () => {
    const card = page.getByText("Figures").element().getBoundingClientRect();
    return card.left - button.getBoundingClientRect().left;
  };
  const before = gap();
  await page.viewport(width + 200, height);
  await expect.poll(() => place.style.width).toBe(`${width / 2 + 100}px`);
  await expect.poll(gap).toBeCloseTo(before);
});
