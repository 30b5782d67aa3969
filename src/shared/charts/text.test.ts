import { expect, test } from "vitest";
import { formatUtcDate } from "./dates.ts";
import { addDefaults, mergeDeep } from "./merge.ts";
import { createFont, shortenText, wrapText } from "./text.ts";

const font = createFont("sans-serif", 11);
const measure = (text: string) => text.length;

test.each([
  ["Germany", 7, "Germany"],
  ["Germany South", 9, "Germany…"],
  ["Germany", 0, "…"],
  ["A 🏠 B", 4, "A…"],
])("%j shortened to %d letters becomes %j", (text, width, expected) => {
  expect(shortenText(text, width, font, measure)).toBe(expected);
});

test("a long text is broken between words, and shortened on the last line", () => {
  expect(wrapText("one two three four", 8, 2, font, measure)).toEqual(["one two", "three f…"]);
  expect(wrapText("incomprehensible rest", 8, 2, font, measure)).toEqual(["incompr…", "rest"]);
});

test("a number that is used as a name is shortened like a text", () => {
  const name = 20262027 as unknown as string;
  expect(wrapText(name, 8, 2, font, measure)).toEqual(["20262027"]);
  expect(wrapText(name, 5, 1, font, measure)).toEqual(["2026…"]);
});

test.each([
  ["%Y-%m-%d %H:%M", "2026-03-05 07:09"],
  ["%e %b %y, 100 %%", "5 Mar 26, 100 %"],
  ["%B %Q", "March %Q"],
])("a date with the format %j becomes %j", (format, expected) => {
  expect(formatUtcDate(Date.UTC(2026, 2, 5, 7, 9), format, "en")).toBe(expected);
});

test("Persian dates have the months of the Gregorian calendar", () => {
  expect(formatUtcDate(Date.UTC(2026, 9, 5), "%e %b %Y", "fa")).toBe("5 اکتبر 2026");
});

test.each([
  ["%e %b", "3月5日"],
  ["%b %y", "26年3月"],
  ["%a %e %b %Y %H:%M", "木 2026年3月5日 07:09"],
  ["%B %d, %Y", "2026年3月05日"],
  ["%Y/%m", "2026/03"],
])("a Japanese date with the format %j becomes %j", (format, expected) => {
  expect(formatUtcDate(Date.UTC(2026, 2, 5, 7, 9), format, "ja")).toBe(expected);
});

test("mergeDeep replaces lists, addDefaults completes them, and neither changes its arguments", () => {
  const server = Object.freeze({ a: { b: 1 }, list: Object.freeze([{ x: 1 }]), none: null });
  const defaults = Object.freeze({
    a: { b: 2, c: 3 },
    list: [{ x: 5, y: 6 }, { x: 7 }],
    none: 4,
    d: 8,
  });
  expect(mergeDeep(defaults, server)).toEqual({
    a: { b: 1, c: 3 },
    list: [{ x: 1 }],
    none: null,
    d: 8,
  });
  expect(addDefaults(server, defaults)).toEqual({
    a: { b: 1, c: 3 },
    list: [{ x: 1, y: 6 }, { x: 7 }],
    none: null,
    d: 8,
  });
});

test('merging a "__proto__" key doesn\'t change the prototype', () => {
  const merged = mergeDeep({}, JSON.parse('{"__proto__": {"isAdmin": true}}'));
  expect(Reflect.get(merged, "isAdmin")).toBeUndefined();
});
