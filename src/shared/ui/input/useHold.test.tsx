import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { hand, tapLater } from "../../../../tests/hand.ts";
import { useHold } from "./useHold.ts";

const BUSY_MS = 1000;

function Tile({ onTap, onHold }: { onTap: () => void; onHold: () => void }) {
  return (
    <button
      type="button"
      style={{ position: "fixed", inset: 0 }}
      onClick={onTap}
      {...useHold(onHold)}
    >
      Tile
    </button>
  );
}

test("a tap is no long press, however late a busy page hears of its end", async () => {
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

test("a finger that stops a rolling list and stays there to read is no long press", async () => {
  const onHold = vi.fn();
  await render(<Tile onTap={() => {}} onHold={onHold} />);
  dispatchEvent(new Event("scroll"));
  dispatchEvent(new Event("scroll"));
  await hand.hold([200, 300], 500);
  expect(onHold).not.toHaveBeenCalled();
  await hand.hold([200, 300], 500);
  expect(onHold).toHaveBeenCalledOnce();
});
