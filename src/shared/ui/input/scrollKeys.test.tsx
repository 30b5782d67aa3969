import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { enableScrollKeys } from "./scrollKeys.ts";

enableScrollKeys();

test("keys scroll a page from its title and from buttons, but not from fields", async () => {
  const { container } = await render(
    <div className="card" style={{ blockSize: 260 }}>
      <h1 tabIndex={-1}>Settings</h1>
      <button type="button">Menu</button>
      <input aria-label="Name" />
      <div data-testid="list" style={{ blockSize: 200, overflow: "auto" }}>
        <div style={{ blockSize: 1000 }} />
      </div>
    </div>,
  );
  const list = page.getByTestId("list").element();
  const press = async (selector: string, ...keys: string[]) => {
    container.querySelector<HTMLElement>(selector)?.focus();
    await hand.press(...keys);
    return list.scrollTop;
  };
  expect(await press("h1", "PageDown")).toBe(175);
  expect(await press("h1", " ", "ArrowDown")).toBe(390);
  expect(await press("button", "PageUp", "ArrowDown", "End")).toBe(215);
  expect(await press("input", "PageDown", " ", "End")).toBe(215);
  expect(await press("h1", "End")).toBe(800);
  expect(await press("h1", "Home")).toBe(0);
});
