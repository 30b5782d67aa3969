import { expect, test } from "vitest";
import { fillTemplate, formatAxisValues } from "./template.ts";

const point = { name: "North", y: 12345.678, change: -0.04, none: null };

test.each([
  ["{point.name}: {point.y}", "North: 12345.678"],
  ["{point.y:,.1f} €", "12,345.7 €"],
  ["{point.y:.2f}", "12345.68"],
  ["{point.y:,.0f}", "12,346"],
  ["{point.change:.1f}% {point.change:.2f}%", "0.0% -0.04%"],
  ["{point.name:.1f}", "North"],
  ["a{point.none}b{point.other:.1f}c", "abc"],
  ["{point.y:%e %b}{#if point.y}{}!", "!"],
])("the template %j becomes %j", (template, text) => {
  expect(fillTemplate(template, { point }, { locale: "en" })).toBe(text);
});

test("numbers are formatted for the user's language, and shortened on an axis", () => {
  expect(fillTemplate("{point.y:,.1f}", { point }, { locale: "de" })).toBe("12.345,7");
  expect(formatAxisValues([-0.00003, 1], "en")).toEqual(["0", "1"]);
  expect(formatAxisValues([-0], "en")).toEqual(["0"]);
  // Without a pattern, the values of an axis are shortened.
  expect(formatAxisValues([0, 20_000], "en", "{value} €")).toEqual(["0 €", "20K €"]);
  expect(formatAxisValues([0, 20_000], "en", "{value:,.0f} €")).toEqual(["0 €", "20,000 €"]);
});

test.each([
  [[0, 0.2, 0.4, 0.6], "{value:,.0f}%", ["0.0%", "0.2%", "0.4%", "0.6%"]],
  [[0, 2.5, 5], "{value:.0f}", ["0.0", "2.5", "5.0"]],
  // The last value is the fixed end of an axis, which may be rounded.
  [[0, 500, 1234.57], "{value:,.0f} €", ["0 €", "500 €", "1,235 €"]],
  [[2.5], "{value:.0f}", ["3"]],
])("the values %j with the template %j become %j", (values, format, texts) => {
  expect(formatAxisValues(values, "en", format)).toEqual(texts);
});
