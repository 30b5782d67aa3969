import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { LazyRows } from "./LazyRows.tsx";

test("rows of a long list are drawn when they come near, and there is room for them before", async () => {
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
