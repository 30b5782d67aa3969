import { useRef } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { useRovingTabIndex } from "../choices/useRovingTabIndex.ts";
import { LazyRows } from "./LazyRows.tsx";

test("rows of a long list are drawn when they come near, but have their space from the start", async () => {
  await page.viewport(390, 600);
  await render(
    <div style={{ blockSize: 600, overflowY: "auto" }}>
      <ul>
        <LazyRows rows={Array.from({ length: 3000 }, (_, index) => `Row ${index}`)}>
          {(row) => <li style={{ blockSize: 72 }}>{row}</li>}
        </LazyRows>
      </ul>
    </div>,
  );
  const drawn = () => document.querySelectorAll("li:not([aria-hidden])").length;
  const list = document.querySelector("ul")?.parentElement as HTMLElement;
  expect(list.scrollHeight).toBeGreaterThan(3000 * 72);
  expect(drawn()).toBeLessThan(200);
  list.scrollTop = list.scrollHeight;
  await expect.element(page.getByText("Row 2999")).toBeInViewport();
  expect(drawn()).toBeLessThan(300);
});

function Buttons({ count }: { count: number }) {
  const list = useRef<HTMLUListElement>(null);
  return (
    <ul ref={list} style={{ blockSize: 600, overflowY: "auto" }} {...useRovingTabIndex(list, "li")}>
      <LazyRows rows={Array.from({ length: count }, (_, index) => `Row ${index}`)}>
        {(row) => (
          <li style={{ blockSize: 72 }}>
            <button type="button">{row}</button>
          </li>
        )}
      </LazyRows>
    </ul>
  );
}

test("keys reach rows that are not drawn yet, and the list stays a single stop for the Tab key", async () => {
  await page.viewport(390, 600);
  await render(<Buttons count={3000} />);
  const focused = () => document.activeElement?.textContent;
  const stops = () =>
    [...document.querySelectorAll("button")].filter((b) => b.tabIndex === 0).length;
  await userEvent.tab();
  await userEvent.keyboard("{End}");
  await expect.poll(focused).toBe("Row 2999");
  await userEvent.keyboard("{Home}");
  expect(focused()).toBe("Row 0");
  document.querySelector("ul")?.scrollTo({ top: 1500 * 72 });
  await expect.element(page.getByText("Row 1500", { exact: true })).toBeInViewport();
  expect(stops()).toBe(1);
});
