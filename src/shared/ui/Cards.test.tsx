import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Card, Cards } from "./Cards.tsx";

test("a hidden card keeps its content and scroll position, out of reach, and hands on the focus", async () => {
  const cards = (shown: string) => (
    <div style={{ height: 100 }}>
      <Cards shown={shown} slide="left">
        <Card name="list">
          <button type="button" style={{ height: 1000 }}>
            Row
          </button>
        </Card>
        <Card name="detail">Detail</Card>
      </Cards>
    </div>
  );
  const { rerender } = await render(cards("list"));
  const row = page.getByText("Row");
  const list = row.element().parentElement;
  list?.scrollTo(0, 300);

  row.element().focus();
  await rerender(cards("detail"));
  await expect.element(row).not.toBeVisible();
  await expect.element(page.getByText("Detail")).toHaveFocus();
  row.element().focus();
  await expect.element(row).not.toHaveFocus();

  await rerender(cards("list"));
  await expect.element(row).toBeVisible();
  expect(row.element().parentElement).toBe(list);
  expect(list?.scrollTop).toBe(300);
});
