import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";

const UP = [100, 100] as const;
const LEFT = [10, 400] as const;

test.each([
  ["none", UP],
  ["pinch-zoom", LEFT],
  ["pan-y pinch-zoom", LEFT],
  ["pan-x", UP],
] as const)(
  "a tap counts right after a swipe on an element with `touch-action: %s`",
  async (touchAction, to) => {
    const onTap = vi.fn();
    await render(
      <>
        <div data-testid="chart" style={{ position: "fixed", inset: 0, touchAction }}>
          <svg width="100%" height="100%" />
        </div>
        <button type="button" style={{ position: "fixed", left: 200, top: 50 }} onClick={onTap}>
          Menu
        </button>
      </>,
    );
    await hand.fingerOn(page.getByTestId("chart")).drag([100, 400], to);
    await hand.tap(page.getByRole("button"));
    await expect.poll(() => onTap.mock.calls).toHaveLength(1);
  },
);

test("a list scrolls even if the page around it has `touch-action: none`", async () => {
  await render(
    <div style={{ touchAction: "none" }}>
      <div data-testid="list" style={{ height: 300, overflowY: "auto", touchAction: "pan-y" }}>
        <div style={{ height: 3000 }} />
      </div>
    </div>,
  );
  const list = page.getByTestId("list");
  await hand.fingerOn(list).drag([100, 250], [100, 230], [100, 200], [100, 150]);
  await expect.poll(() => list.element().scrollTop).toBeGreaterThan(20);
});
