import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../../widgets/createSampleHost.ts";
import { Widget } from "../../widgets/Widget.ts";
import { GaugeWidget } from "./GaugeWidget.tsx";
import "../../../shared/ui/design.css";

const texts = await loadTexts("english");

const point = {
  y: 5,
  dataLabelString: "€123.45M",
  description: "Sales<br />",
  firstValue: "+2%",
  secondValue: null,
  thisValue: "+2%",
};

async function show(numericGaugeUpdate: boolean, title = "", data: readonly object[] = [point]) {
  const host = createSampleHost(texts, { numericGaugeUpdate });
  const widget = new Widget({
    id: 7,
    title: "Sales",
    type: "gauge",
    properties: { chartSeriesType: "numeric" },
    chart: { title: { text: title }, series: [{ data }] },
  });
  const screen = await render(
    <div style={{ width: 150, height: 90 }}>
      <GaugeWidget widget={widget} host={host} />
    </div>,
  );
  return { host, screen };
}

test.each([true, false])(
  "a number and its comparison fit in a small widget (`numericGaugeUpdate`: %s)",
  async (isNew) => {
    const { host, screen } = await show(isNew);
    const tapped = vi.fn();
    host.events.on("membertap", tapped);
    const gauge = screen.getByRole("button", { name: "€123.45M +2%" });
    const element = gauge.element();
    expect(element.querySelectorAll(".change, .second")).toHaveLength(1);
    expect(element.scrollWidth).toBe(element.clientWidth);
    expect(element.scrollHeight).toBe(element.clientHeight);
    await userEvent.click(gauge);
    expect(tapped).toHaveBeenCalledOnce();
  },
);

test.each(["(€12,345,678.90)", "€123,456,789.00", "-1.234.567,89 €"])(
  "%s fits on one line",
  async (dataLabelString) => {
    const { screen } = await show(true, "", [{ dataLabelString, color: "green" }]);
    const number = screen.getByText(dataLabelString).element();
    const tile = screen.getByRole("button").element().getBoundingClientRect();
    const [first, ...more] = number.getClientRects();
    expect(more).toEqual([]);
    expect(first?.left).toBeGreaterThan(tile.left);
    expect(first?.right).toBeLessThan(tile.right);
  },
);

test("a red arrow that points down has another icon than one that points up", async () => {
  const marks = { firstHighlightClass: "tabstyle-arrow", firstHighlightColor: "red" };
  const rise = { firstHighlightClass: "tabstyle-arrow-swapped", firstHighlightColor: "red" };
  const iconShapes = [];
  for (const marked of [marks, rise, { firstHighlightColor: "red" }]) {
    const { screen } = await show(true, "", [{ ...point, firstValue: "4%", ...marked }]);
    const [icon] = screen.container.querySelectorAll(".change > .fa");
    iconShapes.push(icon && getComputedStyle(icon).clipPath);
    await screen.unmount();
  }
  expect(new Set(iconShapes).size).toBe(3);
});

test("the previous value has the colour that the server sends", async () => {
  const colors = [];
  for (const lastHighlightColor of ["green", "red", null]) {
    const { screen } = await show(false, "", [
      { ...point, lastValue: "€119M", lastHighlightColor },
    ]);
    colors.push(getComputedStyle(screen.getByText("€119M").element()).color);
    await screen.unmount();
  }
  expect(new Set(colors).size).toBe(3);
});

test.each([
  ["Nothing to show", "Nothing to show", [point]],
  ["", "No Data Available", []],
  ["", "No Data Available", [{ y: null, dataLabelString: "" }]],
])("without a number, the widget shows the title (%o) or a message", async (title, words, data) => {
  const { screen } = await show(true, title, data);
  await expect.element(screen.getByText(words)).toBeVisible();
  expect(screen.getByRole("button").elements()).toEqual([]);
});
