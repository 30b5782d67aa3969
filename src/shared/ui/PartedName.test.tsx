import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { PartedName } from "./PartedName.tsx";
import "./design.css";

async function show(name: string, width: number) {
  const { container } = await render(
    <div style={{ width, display: "flex" }}>
      <PartedName name={name} />
    </div>,
  );
  const line = container.querySelector(".parted-name")?.getBoundingClientRect();
  const parts = [...container.querySelectorAll(".parted-name > span > span")];
  const boxes = parts.map((part) => part.getBoundingClientRect());
  return { boxes, isParted: (boxes[0]?.top ?? 0) < (line?.bottom ?? 0) };
}

test("an Arabic name is read from the right, and none of its words is torn", async () => {
  const { boxes } = await show("فرع الرياض الإلكترونيات", 300);
  expect(page.getByText("الإلكترونيات").query()).not.toBeNull();
  expect(boxes[0]?.left).toBeGreaterThanOrEqual(boxes[1]?.right ?? Number.NaN);
});

test.each([
  [300, true],
  [140, true],
  [80, false],
])("in %i px, the end of a name leaves room for its first letters", async (width, expected) => {
  const { boxes, isParted } = await show("Wholesale customers", width);
  expect(isParted).toBe(expected);
  if (isParted) expect(boxes[0]?.width).toBeGreaterThan(30);
});
