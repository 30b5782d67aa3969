import { expect, test } from "vitest";
import { compose } from "../compose.ts";

test("a first tap finds what was drawn, though letters and data are others by then", () => {
  let letterWidth = 5;
  const data = [10, 20, 30, 40];
  const options = {
    chart: { inverted: true },
    xAxis: [{ categories: ["North", "South", "East", "West"] }],
    series: [{ type: "column", data }],
  };
  const measure = (text: string) => text.length * letterWidth;
  const draw = () => compose({ options, width: 300, height: 200, measure });
  const [one, other] = [draw(), draw()];
  const taps = Array.from({ length: 300 }, (_, x) => ({ x, y: (x * 7) % 200 }));
  const expected = taps.map((at) => one.find(at));
  expect(new Set(expected.map((target) => target?.kind))).toContain("point");

  letterWidth = 15;
  data.reverse();
  expect(taps.map((at) => other.find(at))).toEqual(expected);
});
