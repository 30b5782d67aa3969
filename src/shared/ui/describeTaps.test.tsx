import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { tap, tapLater } from "../../../tests/tap.ts";
import { ignoreEarlierTaps } from "./earlierTaps.ts";
import { ignoreStraySecondHalves } from "./secondHalves.ts";

const BUSY_MS = 1000;

/** What an iPhone says of each click. */
function forget(event: MouseEvent): void {
  if (event.detail === 0) return;
  const now = { detail: 1, timeStamp: performance.now() };
  for (const [name, value] of Object.entries(now)) {
    Object.defineProperty(event, name, { value, configurable: true });
  }
}

beforeAll(() => {
  for (const type of ["mousedown", "click"] as const) addEventListener(type, forget, true);
  ignoreStraySecondHalves("body");
});

function Part({ name, onTap }: { name: string; onTap: () => void }) {
  return (
    <button key={name} type="button" style={{ position: "fixed", inset: 0 }} onClick={onTap}>
      {name}
    </button>
  );
}

/** A finger's tap, with what an iPhone says of it. */
function tapAt(element: Element, timeStamp: number): void {
  const place = { bubbles: true, clientX: 200, clientY: 300 };
  for (const type of ["pointerdown", "pointerup"]) {
    const event = new PointerEvent(type, { ...place, isPrimary: true, pointerType: "touch" });
    Object.defineProperty(event, "timeStamp", { value: timeStamp });
    element.dispatchEvent(event);
  }
  element.dispatchEvent(new MouseEvent("click", { ...place, detail: 1 }));
}

test("an iPhone's double tap has a second half, and goes on with a third", async () => {
  const [onFirst, onSecond] = [vi.fn(), vi.fn()];
  const { rerender } = await render(<Part name="First" onTap={onFirst} />);
  const button = () => page.getByRole("button").element();
  tapAt(button(), 1000);
  expect(onFirst).toHaveBeenCalledOnce();
  await rerender(<Part name="Second" onTap={onSecond} />);
  tapAt(button(), 1200);
  expect(onSecond).not.toHaveBeenCalled();
  tapAt(button(), 1400);
  expect(onSecond).toHaveBeenCalledOnce();
});

test("a tap on an iPhone's busy page was made when the finger left", async () => {
  const onTap = vi.fn();
  await render(<Part name="First" onTap={onTap} />);
  await tapLater(200, 600, BUSY_MS / 3);
  ignoreEarlierTaps();
  const end = performance.now() + BUSY_MS;
  while (performance.now() < end);
  await new Promise((resolve) => setTimeout(resolve, BUSY_MS / 2));
  expect(onTap).not.toHaveBeenCalled();
  await tap(40, 100);
  await vi.waitFor(() => expect(onTap).toHaveBeenCalledOnce());
});
