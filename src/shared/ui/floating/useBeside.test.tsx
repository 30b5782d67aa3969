import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Floating } from "./Floating.tsx";
import "../design.css";

afterEach(() => void vi.unstubAllGlobals());

test.each([
  ["card", { x: 200, y: 600 }],
  ["dialog", undefined],
])("a %s stays in view when a phone's keyboard pushes the page up", async (_, target) => {
  const keyboard = 336;
  const seen = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0, scale: 1 });
  vi.stubGlobal("visualViewport", seen);
  await render(
    <Floating label="Card" target={target} onClose={() => {}}>
      <input aria-label="Name" style={{ display: "block", marginBlock: innerHeight / 2 }} />
    </Floating>,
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

test("a card follows its button, which a grid moves once it knows its new width", async () => {
  const button = document.createElement("button");
  document.body.append(button);
  const grid = new ResizeObserver(() => {
    button.style.marginBlockStart = `${innerWidth / 2}px`;
  });
  grid.observe(document.body);
  onTestFinished(() => {
    grid.disconnect();
    button.remove();
  });
  const { innerWidth: width, innerHeight: height } = window;
  await render(
    <Floating label="Card" target={button} onClose={() => {}}>
      Figures
    </Floating>,
  );
  const gap = () => {
    const card = page.getByText("Figures").element().getBoundingClientRect();
    return card.top - button.getBoundingClientRect().bottom;
  };
  const before = gap();
  await page.viewport(width + 200, height);
  await expect.poll(() => button.style.marginBlockStart).toBe(`${width / 2 + 100}px`);
  await expect.poll(gap).toBe(before);
});
