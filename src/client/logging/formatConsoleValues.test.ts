import { expect, test } from "vitest";
import { formatConsoleValues } from "./formatConsoleValues.ts";

const circle: { name: string; self?: unknown } = { name: "circle" };
circle.self = circle;
const twice = { n: 1 };
const unreadable = {
  get member(): never {
    throw new Error("Not now");
  },
};

test.each([
  { values: ["Setting user", 5, circle], text: 'Setting user5{"name":"circle"}' },
  { values: ["a", undefined, null, true], text: "anulltrue" },
  { values: [[twice, twice]], text: '[{"n":1},null]' },
  { values: [{ size: 2n }, Symbol("s")], text: '{"size":"2"}Symbol(s)' },
  { values: [unreadable], text: "{unreadable}" },
  { values: [{ password: "x", newPassword: "y", name: "z" }], text: '{"name":"z"}' },
  { values: ["?otp=123&x=1#instanceId=9"], text: "?otp={redacted}&x=1#instanceId={redacted}" },
])("the text is: $text", ({ values, text }) => {
  expect(formatConsoleValues(values)).toBe(text);
});

test("an error is described with its stack, also within an object", () => {
  const error = new RangeError("Too far");
  expect(formatConsoleValues(["It failed: ", error])).toMatch(
    /^It failed: Too far\nRangeError.*\n +at /,
  );
  expect(formatConsoleValues([{ error }])).toContain("Too far\\nRangeError");
});
