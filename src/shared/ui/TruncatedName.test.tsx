import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { TruncatedName } from "./TruncatedName.tsx";
import "./design.css";

async function show(name: string, width: number) {
  const { container } = await render(
    <div style={{ width, display: "flex" }}>
      <TruncatedName name={name} />
    </div>,
  );
  const parts = [...container.querySelectorAll(".parted-name > span")];
  const areCut = parts.map(({ clientWidth, scrollWidth }) => scrollWidth > clientWidth);
  return { boxes: parts.map((part) => part.getBoundingClientRect()), areCut };
}

test("an Arabic name runs from right to left, and is split between two words", async () => {
  const { boxes } = await show("فرع الرياض الإلكترونيات", 300);
  expect(document.querySelector(".parted-name > :last-child")?.textContent).toBe(" الإلكترونيات");
  expect(boxes[0]?.left).toBeGreaterThanOrEqual(boxes[1]?.right ?? Number.NaN);
});

test("a name with a line break is shown on one line", async () => {
  const { boxes } = await show("Müller GmbH\nBremen", 300);
  const [first, last] = boxes;
  expect(last?.left).toBeGreaterThan(first?.left ?? Number.NaN);
  expect(last?.height).toBe((await show("Müller GmbH Bremen", 300)).boxes[1]?.height);
});

test.each([
  ["Wholesale customers", 300, [false, false]],
  ["Wholesale customers", 140, [true, false]],
  ["Wholesale customers", 80, [true, true]],
  ["Profit 2026", 300, [false, false]],
])('the first letters of "%s" stay visible in %i px', async (name, width, expected) => {
  const { boxes, areCut } = await show(name, width);
  expect(areCut).toEqual(expected);
  expect(boxes[0]?.width).toBeGreaterThan(35);
});
