import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../text/texts.ts";
import { sampleHost } from "../widgets/sampleHost.ts";
import { Widget } from "../widgets/Widget.ts";
import { ChartContentView } from "./ChartContentView.tsx";
import "../ui/design.css";

const texts = await loadTexts("english");
// A font that arrives during a test would move everything a little.
await document.fonts.load('11px "Open Sans Variable"');

async function show(widget: object) {
  const host = sampleHost(texts);
  const record = new Widget({ id: 7, title: "Sales", ...widget });
  const screen = await render(
    <div style={{ width: 360, height: 300 }}>
      <ChartContentView widget={record} host={host} />
    </div>,
  );
  const chart = () => screen.getByRole("img").element();
  const drawn = () =>
    Array.from(chart().querySelectorAll("path"), (path) => path.getAttribute("d"));
  const words = () =>
    Array.from(chart().querySelectorAll("tspan"), ({ textContent }) => textContent);
  return { host, record, screen, chart, drawn, words };
}

/** Events as a finger makes them, at places of the chart. */
function touch(chart: Element, places: readonly (readonly [type: string, x: number, y: number])[]) {
  const svg = chart.querySelector("svg");
  const { left, top } = chart.getBoundingClientRect();
  for (const [type, x, y] of places) {
    const at = { clientX: left + x, clientY: top + y, pointerId: 1, bubbles: true };
    svg?.dispatchEvent(new PointerEvent(`pointer${type}`, at));
  }
}

const twoAxes = {
  type: "comparative",
  chart: {
    xAxis: [{ categories: ["<b>North</b>", "South"] }],
    yAxis: [{}, { opposite: true }],
    series: [
      { name: "Sales", data: [10, 20] },
      { name: "Margin", yAxis: 1, data: [3000, 7000] },
    ],
  },
};

test("the legend hides a series with its axis, and brings both back", async () => {
  const { screen, drawn, words, record } = await show(twoAxes);
  const [before, wordsBefore, stored] = [drawn(), words(), JSON.stringify(record.chart)];
  expect(wordsBefore).toContain("<b>North</b>");
  expect(wordsBefore).toContain("8,000");

  const margin = screen.getByRole("button", { name: "Margin" });
  await userEvent.click(margin);
  await expect.element(margin).toHaveAttribute("aria-pressed", "false");
  expect(words()).not.toContain("8,000");
  await userEvent.click(margin);
  await expect.element(margin).toHaveAttribute("aria-pressed", "true");
  expect([drawn(), words()]).toEqual([before, wordsBefore]);
  expect(JSON.stringify(record.chart)).toBe(stored);
});

test("a long legend takes 62 px and scrolls", async () => {
  const series = Array.from({ length: 30 }, (_, index) => ({ name: `Series ${index}`, data: [1] }));
  const { screen } = await show({ type: "trend", chart: { series } });
  const legend = screen
    .getByRole("button", { name: "Series 0" })
    .element()
    .closest(".chart-legend-container");
  expect(legend?.clientHeight).toBe(62);
  expect(legend?.scrollHeight).toBeGreaterThan(62);
});

test("a tap on a column reports its member", async () => {
  const bars = await show(twoAxes);
  const tapped = vi.fn();
  bars.host.events.on("membertap", tapped);
  touch(bars.chart(), [
    ["down", 100, 180],
    ["up", 100, 180],
  ]);
  expect(tapped).toHaveBeenCalledWith(
    bars.record,
    expect.objectContaining({ name: "<b>North</b>" }),
    expect.objectContaining({ x: expect.any(Number) }),
  );
});

test("a drag across a trend marks its dates", async () => {
  const data = Array.from({ length: 12 }, (_, x) => ({ x, y: x + 1, dateString: `day ${x}` }));
  const line = await show({
    type: "trend",
    chart: { xAxis: [{ type: "datetime" }], series: [{ data }] },
  });
  touch(line.chart(), [
    ["down", 100, 100],
    ["move", 160, 90],
    ["move", 220, 90],
    ["up", 220, 90],
  ]);
  const [range] = line.host.dateRanges.of(7);
  expect(range?.xMinDate).toMatch(/^day [2-4]$/);
  expect(range?.xMaxDate).toMatch(/^day [6-8]$/);
});

test("a drag moves the members that do not fit, and stops at whole ones", async () => {
  const categories = Array.from({ length: 40 }, (_, index) => `Member ${index}`);
  const data = categories.map((_, index) => index);
  const { chart, words } = await show({
    type: "comparative",
    chart: { xAxis: [{ categories }], series: [{ data }] },
  });
  expect(words()).toContain("Member 0");
  touch(chart(), [
    ["down", 300, 100],
    ["move", 200, 100],
    ["move", 100, 100],
    ["up", 100, 100],
  ]);
  expect(words()).not.toContain("Member 0");
  expect(words()).toContain("Member 8");
});

test("data that cannot be drawn show a text, and the next data a chart", async () => {
  const { record, screen } = await show({
    type: "comparative",
    chart: { series: [{ data: "none" }] },
  });
  await expect.element(screen.getByText("The chart could not be displayed.")).toBeVisible();
  record.chart = twoAxes.chart;
  await expect.element(screen.getByRole("button", { name: "Sales" })).toBeVisible();
  await expect.element(screen.getByRole("img")).toBeVisible();
});
