import { expect, test } from "vitest";
import { loadTexts } from "../../shared/text/texts.ts";
import { createSampleHost } from "../widgets/createSampleHost.ts";
import { Widget } from "../widgets/Widget.ts";
import { ChartContent } from "./ChartContent.ts";
import { chartWidgets } from "./chartFixture.ts";

const texts = await loadTexts("english");

function open(name: keyof typeof chartWidgets) {
  const widget = new Widget({ id: 7, title: "Sales", ...chartWidgets[name] });
  const content = new ChartContent(widget, createSampleHost(texts));
  return {
    content,
    places: () => content.figuresByPosition.map((place) => place.map(({ text }) => text)),
  };
}

test.each([
  ["comparative", ["South, Sales: 20 €", "South, Plan: 21 €"]],
  ["exceptions", ["South, Passed: 2 €, Failed: 5 €"]],
  ["two measures over time", ["Month 2, Sales: 15 €", "Month 2, Units: 17 €"]],
  ["exceptions over time", ["Month 2, Passed: 15 of 28"]],
  ["pie", ["South, Sales: 20 €"]],
  ["waterfall", ["South, Sales: 20 €"]],
  ["cross tab of columns", ["South, Tables, 20 €", "South, Chairs, 20 €"]],
  ["cross tab of cells", ["North, Tables, 20 €"]],
  ["scattergram", ["South, Sales: 1, Cost: 4"]],
] as const)("lists the figures of a chart by their position on the axis: %s", (name, second) => {
  expect(open(name).places()[1]).toEqual(second);
});

test("lists two members that have the same name and figure", () => {
  const { content, places } = open("members over time");
  const { series = [] } = content.serverChart;
  const [first] = series;
  content.widget.chart = {
    ...content.serverChart,
    series: [first, { ...first, hostCode: "other" }],
  };
  expect(places()[1]).toHaveLength(2);
});

test("lists the only value of a dial", () => {
  expect(open("dial").places()).toEqual([["North, Measure: Sales, This: 60, Last: 40"]]);
});

test("leaves out figures that the user has hidden in the legend", () => {
  const columns = open("comparative");
  columns.content.toggleSeriesVisibility(0);
  expect(columns.places()[0]).toEqual(["North, Plan: 11 €"]);
  const pie = open("pie");
  pie.content.toggleSeriesVisibility(0, 0);
  expect(pie.places()[0]).toEqual(["South, Sales: 20 €"]);
});
