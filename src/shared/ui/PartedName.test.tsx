import { expect, test } from "vitest";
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
  const parts = [...container.querySelectorAll(".parted-name > span")];
  const boxes = parts.map((part) => part.getBoundingClientRect());
  const seen = parts.filter((_, index) => (boxes[index]?.top ?? 0) < (line?.bottom ?? 0));
  return { boxes, seen: seen.map(({ textContent }) => textContent) };
}

test("an Arabic name is read from the right, and none of its words is torn", async () => {
  const { boxes, seen } = await show("فرع الرياض الإلكترونيات", 300);
  expect(seen).toEqual(["فرع الرياض", " الإلكترونيات"]);
  expect(boxes[0]?.left).toBeGreaterThanOrEqual(boxes[1]?.right ?? Number.NaN);
});

test.each([
  [300, ["Wholesale", " customers"]],
  [140, ["Wholesale", " customers"]],
  [80, ["Wholesale"]],
])("in %i px a name begins with its first letters", async (width, texts) => {
  const { boxes, seen } = await show("Wholesale customers", width);
  expect(seen).toEqual(texts);
  expect(boxes[0]?.width).toBeGreaterThan(30);
});
