import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTextMeasurer } from "./createTextMeasurer.ts";
import { createFont } from "./text.ts";

test("the measured width includes the letter spacing that the user has set", async () => {
  const font = createFont("sans-serif", 11);
  await render(
    <>
      <style>{"* { letter-spacing: 0.12em !important }"}</style>
      <span style={{ font: font.css }}>Germany South</span>
    </>,
  );
  const { width } = page.getByText("Germany South").element().getBoundingClientRect();
  expect(createTextMeasurer()("Germany South", font)).toBeCloseTo(width, 0);
});
