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
  const parts = [...container.querySelectorAll(".parted-name > span")];
  const areCut = parts.map(({ clientWidth, scrollWidth }) => scrollWidth > clientWidth);
  return { boxes: parts.map((part) => part.getBoundingClientRect()), areCut };
}

test("an Arabic name is read from the right, and none of its words is torn", async () => {
  const { boxes } = await show("فرع الرياض الإلكترونيات", 300);
  expect(document.querySelector(".parted-name > :last-child")?.textContent).toBe(" الإلكترونيات");
  expect(boxes[0]?.left).toBeGreaterThanOrEqual(boxes[1]?.right ?? Number.NaN);
});

test.each([
  [300, [false, false]],
  [140, [true, false]],
  [80, [true, true]],
])("in %i px, the end of a name leaves room for its first letters", async (width, expected) => {
  const { boxes, areCut } = await show("Wholesale customers", width);
  expect(areCut).toEqual(expected);
  expect(boxes[0]?.width).toBeGreaterThan(35);
});
