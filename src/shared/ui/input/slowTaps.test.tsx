import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hearSlowTaps } from "./slowTaps.ts";
import { useHold } from "./useHold.ts";
import "../design.css";

hearSlowTaps();

function Row({ onTap, onHold }: { onTap: () => void; onHold?: (() => void) | undefined }) {
  const holdListeners = useHold(() => onHold?.());
  return (
    <button type="button" onClick={onTap} {...(onHold && holdListeners)}>
      <span>Lille</span>
    </button>
  );
}

/** As browsers tell it of a finger that stays. Only a phone has it from a real one. */
test.each([
  ["Android", ["pointerdown", "contextmenu", "pointerup"], 1],
  ["a browser that gives a click itself", ["pointerdown", "contextmenu", "pointerup", "click"], 1],
  ["a finger that scrolls on", ["pointerdown", "contextmenu", "pointercancel"], 0],
  [
    "a finger that stops a rolling list",
    ["scroll", "scroll", "pointerdown", "contextmenu", "pointerup"],
    0,
  ],
  ["a menu that comes by a key", ["contextmenu"], 0],
])("a button is pressed once by a slow tap: %s", async (_, steps, count) => {
  const onTap = vi.fn();
  await render(<Row onTap={onTap} />);
  await play(steps);
  expect(onTap).toHaveBeenCalledTimes(count);
});

test("what has a menu is not tapped as well", async () => {
  const [onTap, onHold] = [vi.fn(), vi.fn()];
  await render(<Row onTap={onTap} onHold={onHold} />);
  await play(["pointerdown", "contextmenu", "pointerup"]);
  expect(onHold).toHaveBeenCalledOnce();
  expect(onTap).not.toHaveBeenCalled();
});

test("a text in which a finger has marked a word is not tapped as well", async () => {
  const onTap = vi.fn();
  await render(
    // biome-ignore lint/a11y/noStaticElementInteractions: as what lies behind a card, which it closes.
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above.
    <div onClick={onTap}>Lille</div>,
  );
  await play(["pointerdown", "contextmenu", "pointerup"]);
  expect(onTap).toHaveBeenCalledOnce();
  const { firstChild: text } = page.getByText("Lille").element();
  if (text) getSelection()?.setBaseAndExtent(text, 0, text, 5);
  await play(["pointerdown", "contextmenu", "pointerup"]);
  expect(onTap).toHaveBeenCalledOnce();
});

async function play(steps: readonly string[]): Promise<void> {
  const text = page.getByText("Lille").element();
  const event = { pointerType: "touch", isPrimary: true, bubbles: true, cancelable: true };
  for (const type of steps) text.dispatchEvent(new PointerEvent(type, event));
  await new Promise((resolve) => setTimeout(resolve, 200));
}
