import { expect, onTestFinished, test } from "vitest";
import { cdp } from "vitest/browser";
import { render } from "vitest-browser-react";
import "./highlights.css";
import "./signs.css";

/** Returns how far the tip of an arrow or a triangle is from the top, in percent. */
function tipOf(shape: string): number {
  const corners = shape.matchAll(/([\d.]+)(?:%|px)? ([\d.]+)(?:%|px)?/g);
  const [tip] = Array.from(corners, ([, x, y]) => [Number(x), Number(y)]).filter(([x]) => x === 50);
  return tip?.[1] ?? Number.NaN;
}

test.each([
  ["arrow", "green", "up"],
  ["arrow", "red", "down"],
  ["arrow-swapped", "green", "down"],
  ["arrow-swapped", "red", "up"],
  ["triangle", "green", "up"],
  ["triangle", "red", "down"],
  ["triangle-swapped", "green", "down"],
  ["triangle-swapped", "red", "up"],
])("the %s after a %s value points %s", async (style, color, way) => {
  const { container } = await render(
    <>
      <div className={`grid-cell has-signs ${color} highstyle-${style}`}>5</div>
      <div className={`range-cell has-signs ${color} tabstyle-${style}`}>5</div>
    </>,
  );
  const cells = Array.from(container.querySelectorAll(".has-signs"));
  const tips = cells.map((cell) => tipOf(getComputedStyle(cell, "::after").clipPath));
  expect(tips.map((tip) => (tip < 50 ? "up" : "down"))).toEqual([way, way]);
});

test.each([
  "default-cellHighlightingStyle",
  ...["circle", "check", "arrow", "arrow-swapped", "triangle", "cell", "text"].map(
    (style) => `highstyle-${style}`,
  ),
])("with more contrast, the marks of %s differ by more than their colour", async (style) => {
  const features = [{ name: "prefers-contrast", value: "more" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const { container } = await render(
    ["green", "yellow", "red"].map((color) => (
      <div key={color} className={`grid-cell has-signs ${color} ${style}`}>
        5
      </div>
    )),
  );
  const looks = Array.from(container.children, (cell) => {
    const { textDecorationLine, textDecorationStyle } = getComputedStyle(cell);
    const { clipPath } = getComputedStyle(cell, "::after");
    return `${clipPath} ${textDecorationLine} ${textDecorationStyle}`;
  });
  expect(new Set(looks).size).toBe(3);
});
