import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../../tests/hand.ts";
import { useLongPress } from "./useLongPress.ts";

const BUSY_MS = 1000;

function Tile({ onTap, onHold }: { onTap: () => void; onHold: () => unknown }) {
  return (
    <button
      type="button"
      style={{ position: "fixed", inset: 0 }}
      onClick={onTap}
      {...useLongPress(onHold)}
    >
      Tile
    </button>
  );
}

test("a short tap on a busy page is no long press, although its end arrives late", async () => {
  const [onTap, onHold] = [vi.fn(), vi.fn()];
  await render(<Tile onTap={onTap} onHold={onHold} />);
  const work = () => {
    const end = performance.now() + BUSY_MS;
    while (performance.now() < end);
  };
  addEventListener("pointerdown", () => requestAnimationFrame(work), { once: true });
  await tapLater([200, 300], 0, 150);
  await vi.waitFor(() => expect(onTap).toHaveBeenCalledOnce(), { timeout: 3 * BUSY_MS });
  expect(onHold).not.toHaveBeenCalled();
});

test("a finger that stops a scrolling list and stays there is no long press", async () => {
  const onHold = vi.fn();
  await render(<Tile onTap={() => {}} onHold={onHold} />);
  dispatchEvent(new Event("scroll"));
  dispatchEvent(new Event("scroll"));
  await hand.hold([200, 300], 500);
  expect(onHold).not.toHaveBeenCalled();
  await hand.hold([200, 300], 500);
  expect(onHold).toHaveBeenCalledOnce();
});

test("a slow tap counts as a tap if the long press has no effect", async () => {
  const onTap = vi.fn();
  await render(<Tile onTap={onTap} onHold={() => false} />);
  await hand.hold([200, 300], 700);
  await vi.waitFor(() => expect(onTap).toHaveBeenCalledOnce());
});

test("a long press has no effect if its element was removed in the meantime", async () => {
  const onHold = vi.fn();
  const { rerender } = await render(<Tile onTap={() => {}} onHold={onHold} />);
  const finger = hand.fingerOn(page.getByText("Tile"));
  await finger.press([200, 300]);
  await rerender(<p>Empty</p>);
  await finger.lift();
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(onHold).not.toHaveBeenCalled();
});

test.each([
  ["a held right mouse button", 2, ["pointerdown", "wait", "pointerup", "contextmenu"]],
  [
    "a finger for which the system also fires `contextmenu`",
    0,
    ["pointerdown", "wait", "contextmenu", "pointerup"],
  ],
  ["the menu command of a screen reader", 0, ["contextmenu"]],
])("%s counts as one long press", async (_, button, steps) => {
  const onHold = vi.fn();
  await render(<Tile onTap={() => {}} onHold={onHold} />);
  const tile = page.getByRole("button").element();
  for (const type of steps) {
    const event = { button, isPrimary: true, bubbles: true, cancelable: true };
    if (type === "wait") await new Promise((resolve) => setTimeout(resolve, 500));
    else tile.dispatchEvent(new PointerEvent(type, event));
  }
  expect(onHold).toHaveBeenCalledOnce();
});
