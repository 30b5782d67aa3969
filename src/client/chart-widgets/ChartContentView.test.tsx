import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { loadTexts } from "../../shared/text/texts.ts";
import { MessageBox } from "../../shared/ui/MessageBox.tsx";
import { createSampleHost } from "../widgets/createSampleHost.ts";
import { Widget } from "../widgets/Widget.ts";
import type { SelectedArea } from "../widgets/WidgetHost.ts";
import { ChartContentView } from "./ChartContentView.tsx";
import "../../shared/ui/design.css";

const texts = await loadTexts("english");
// A font that loads during a test would shift the layout.
await document.fonts.load('11px "Open Sans Variable"');

async function show(widget: object, features = {}) {
  const host = createSampleHost(texts, features);
  const record = new Widget({ id: 7, title: "Regions", ...widget });
  const draw = (isInGrid = false) => (
    <div style={{ width: 360, height: 300 }}>
      {!isInGrid && <ChartContentView widget={record} host={host} />}
    </div>
  );
  const screen = await render(draw());
  const turn = (isInGrid: boolean) => screen.rerender(draw(isInGrid));
  const chart = () => screen.getByRole("img").element();
  const drawn = () =>
    Array.from(chart().querySelectorAll("path"), (path) => path.getAttribute("d"));
  const words = () =>
    Array.from(chart().querySelectorAll("tspan"), ({ textContent }) => textContent);
  return { host, record, screen, chart, drawn, words, turn };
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

test("names in the legend have the text style that the server sends", async () => {
  const itemStyle = { color: "#ff0000", fontSize: "14px", fontWeight: "bold" };
  const legend = { itemStyle, itemHiddenStyle: { color: "#0000ff" } };
  const { screen } = await show({ ...twoAxes, chart: { ...twoAxes.chart, legend } });
  const look = (name: string) => {
    const { color, fontSize, fontWeight } = getComputedStyle(
      screen.getByRole("button", { name }).element(),
    );
    return [color, fontSize, fontWeight];
  };
  await userEvent.click(screen.getByRole("button", { name: "Margin" }));
  expect([look("Sales"), look("Margin")]).toEqual([
    ["rgb(255, 0, 0)", "14px", "700"],
    ["rgb(0, 0, 255)", "11px", "400"],
  ]);
});

test("the name of a hidden series is crossed out in the legend", async () => {
  const { screen } = await show(twoAxes);
  await userEvent.click(screen.getByRole("button", { name: "Margin" }));
  const lines = ["Sales", "Margin"].map(
    (name) => getComputedStyle(screen.getByRole("button", { name }).element()).textDecorationLine,
  );
  expect(lines).toEqual(["none", "line-through"]);
});

test("the legend hides a series together with its axis, and shows both again", async () => {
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

test("a colour that the browser doesn't know is ignored", async () => {
  const fillOf = async (color?: string) => {
    const series = [{ type: "column", data: [10, 20], color }];
    const { chart, screen } = await show({ type: "comparative", chart: { series } });
    const paths = Array.from(chart().querySelectorAll("path"), (path) => path.getAttribute("fill"));
    await screen.unmount();
    return paths;
  };
  expect(await fillOf("bright")).toEqual(await fillOf());
  expect(await fillOf("tomato")).toContain("tomato");
});

test('labels with the colour "contrast" get a readable colour', async () => {
  const fillOf = async (color: string) => {
    const dataLabels = { enabled: true, color };
    const series = [{ type: "column", data: [{ y: 10, description: "ten" }], dataLabels }];
    const { chart, screen } = await show({ type: "comparative", chart: { series } });
    const text = screen.getByText("ten").element().closest("text");
    const fill = chart().contains(text) && text?.getAttribute("fill");
    await screen.unmount();
    return fill;
  };
  expect(await fillOf("contrast")).toBe("#000000");
  expect(await fillOf("tomato")).toBe("tomato");
});

test("a long legend takes 62 px, or a fifth of a high chart, and scrolls", async () => {
  const series = Array.from({ length: 30 }, (_, index) => ({ name: `Series ${index}`, data: [1] }));
  const { screen } = await show({ type: "trend", chart: { series } });
  const legend = screen
    .getByRole("button", { name: "Series 0" })
    .element()
    .closest(".chart-legend-container");
  expect(legend?.clientHeight).toBe(62);
  expect(legend?.scrollHeight).toBeGreaterThan(62);
  const place = legend?.closest<HTMLElement>(".chart-content")?.parentElement;
  place?.style.setProperty("height", "400px");
  await expect.poll(() => legend?.clientHeight).toBe(80);
  place?.style.setProperty("height", "200px");
  await expect.poll(() => legend?.clientHeight).toBe(62);
});

test("long names in the legend are shortened in the middle, because only their ends differ", async () => {
  const name = "Net sales of all stores, adjusted for currency and calendar, as agreed in October";
  const series = [2026, 2025].map((year) => ({ name: `${name} ${year}`, data: [1] }));
  const { screen } = await show({ type: "trend", chart: { series } });
  for (const { name: whole } of series) {
    const entry = screen.getByRole("button", { name: whole, exact: true }).element();
    // The servers' style sheets use this class.
    const end = entry.querySelector(".legendName > :last-child");
    expect(end?.textContent).toBe(whole.slice(-5));
    const { right } = entry.getBoundingClientRect();
    expect(end?.getBoundingClientRect().right).toBeLessThanOrEqual(right);
  }
});

test("the message about missing data is readable above long names", async () => {
  const categories = ["Customers with a loyalty card", "Customers with a trade account"];
  const chart = { chart: { inverted: true }, xAxis: [{ categories }], series: [{ data: [null] }] };
  const { screen } = await show({ type: "comparative", chart });
  const message = screen.getByText(texts.NO_DATA_AVAILABLE, { exact: true }).element();
  const { left, top, height } = message.getBoundingClientRect();
  expect(document.elementFromPoint(left + 10, top + height / 2)).toBe(message);
  expect(getComputedStyle(message).backgroundColor).toBe("rgb(255, 255, 255)");
});

test("a tap on a column reports its member", async () => {
  const bars = await show(twoAxes);
  const tapped = vi.fn();
  bars.host.events.on("membertap", tapped);
  await hand.fingerOn(bars.chart()).tap([100, 180]);
  await vi.waitFor(() => expect(tapped).toHaveBeenCalledOnce());
  expect(tapped).toHaveBeenCalledWith(
    bars.record,
    expect.objectContaining({ name: "<b>North</b>" }),
    expect.objectContaining({ x: expect.any(Number) }),
  );
});

test("with large text, the chart is enlarged, and taps still find the right member", async () => {
  document.documentElement.style.fontSize = "200%";
  onTestFinished(() => void document.documentElement.removeAttribute("style"));
  const bars = await show(twoAxes);
  const tapped = vi.fn();
  bars.host.events.on("membertap", tapped);
  const name = [...bars.chart().querySelectorAll("tspan")].find(
    (one) => one.textContent === "South",
  );
  const [place, chart] = [name, bars.chart()].map((one) => one?.getBoundingClientRect());
  if (!place || !chart) throw new Error("There is no such name.");
  expect(place.height).toBeGreaterThan(18);
  const x = place.left + place.width / 2 - chart.left;
  await hand.fingerOn(bars.chart()).tap([x, place.top - chart.top - 12]);
  await vi.waitFor(() => expect(tapped).toHaveBeenCalledOnce());
  const [, member, anchor] = tapped.mock.lastCall ?? [];
  expect(member).toMatchObject({ name: "South" });
  expect(Math.abs(anchor.x - chart.left - x)).toBeLessThan(30);
});

test("a chart is enlarged on a large screen, and fits on paper", async () => {
  const { chart, host, record, screen } = await show(twoAxes);
  const heights = () =>
    ["tspan", "button"].map((part) => {
      const text = screen.container.querySelector(`${part}:not(.chart-figures *)`);
      return text ? Number.parseFloat(getComputedStyle(text).fontSize) : 0;
    });
  expect(heights()).toEqual([11, 11]);
  await screen.rerender(
    <div style={{ width: 1900, height: 900 }}>
      <ChartContentView widget={record} host={host} />
    </div>,
  );
  const drawing = () => chart().querySelector("svg")?.getBoundingClientRect();
  await vi.waitFor(() => expect(drawing()?.width).toBeGreaterThan(1800));
  expect(heights()[1]).toBe(15);
  const legend = screen.container.querySelector(".chart-legend-container");
  expect(legend?.scrollHeight).toBe(legend?.clientHeight);
  expect(chart().querySelector("tspan")?.getBoundingClientRect().height).toBeGreaterThan(18);
  await cdp().send("Emulation.setEmulatedMedia", { media: "print" });
  onTestFinished(() => void cdp().send("Emulation.setEmulatedMedia", { media: "" }));
  expect(drawing()?.width).toBeCloseTo(chart().getBoundingClientRect().width);
});

test("an Arabic name and its percentage are written from right to left", async () => {
  const name = "أغذية - 5.6%";
  const chart = { xAxis: [{ categories: [name] }], series: [{ data: [1] }] };
  const shown = await show({ type: "comparative", chart });
  await expect.poll(shown.words).toContain(name);
  const labels = [...shown.chart().querySelectorAll("text")];
  const label = labels.find(({ textContent }) => textContent === name);
  const places = [0, 8, 11].map((letter) => label?.getExtentOfChar(letter).x ?? 0);
  expect(places).toEqual(places.toSorted((one, other) => other - one));
});

test("the labels of the axes stay in place on a page that is written from right to left", async () => {
  const { chart, words } = await show(twoAxes);
  await expect.poll(words).toContain("South");
  const placesOf = () => {
    const { left } = chart().getBoundingClientRect();
    const texts = [...chart().querySelectorAll("tspan")];
    return texts.map((text) => text.getBoundingClientRect().left - left);
  };
  const before = placesOf();
  document.documentElement.dir = "rtl";
  onTestFinished(() => document.documentElement.removeAttribute("dir"));
  expect(placesOf()).toEqual(before);
});

const trend = {
  type: "trend",
  chart: {
    xAxis: [{ type: "datetime" }],
    series: [
      { data: Array.from({ length: 12 }, (_, x) => ({ x, y: x + 1, dateString: `day ${x}` })) },
    ],
  },
};

test("a horizontal drag marks dates in a trend, and a vertical one doesn't", async () => {
  const { host, chart } = await show(trend);
  await hand.fingerOn(chart()).drag([100, 50], [106, 100], [112, 200]);
  expect(host.dateRanges.forWidget(7)).toEqual([]);
  await hand.fingerOn(chart()).drag([100, 100], [160, 90], [220, 90]);
  await vi.waitFor(() => expect(host.dateRanges.forWidget(7)).toHaveLength(1));
  const [range] = host.dateRanges.forWidget(7);
  expect(range?.xMinDate).toMatch(/^day [2-4]$/);
  expect(range?.xMaxDate).toMatch(/^day [6-8]$/);
});

test("a drag marks nothing if it is cancelled, or ends outside the window", async () => {
  const { host, chart } = await show(trend);
  // Simulated pointers can't be captured, so the real method would throw.
  const capture = vi.spyOn(Element.prototype, "setPointerCapture").mockReturnValue();
  const { left, top } = chart().getBoundingClientRect();
  const point = (type: string, x: number, pointerId = 1) => {
    const at = { clientX: left + x, clientY: top + 100, pointerId };
    chart()
      .querySelector("svg")
      ?.dispatchEvent(new PointerEvent(type, { bubbles: true, ...at }));
    return chart().querySelectorAll("path").length;
  };
  // If Safari cancels a touch at once, it sends no further events about it. The chart must not count this
  // finger during the next touch.
  for (const type of ["pointerdown", "pointercancel"]) point(type, 100, 2);
  const before = point("pointerdown", 100);
  expect(point("pointermove", 200)).toBe(before + 1);
  expect(point("lostpointercapture", 200)).toBe(before);
  expect(point("pointermove", 250)).toBe(before);
  expect(host.dateRanges.forWidget(7)).toEqual([]);
  capture.mockRestore();
});

test('a tap on marked dates only asks whether to remove them, even if "Yes" opens under the finger', async () => {
  const { host, chart, screen } = await show(trend);
  host.dateRanges.add(7, { min: 0, max: 11, xMinDate: "a", xMaxDate: "b", hostCodes: [] });
  await screen.rerender(
    <>
      <div style={{ width: 360, height: 800 }}>
        <ChartContentView widget={new Widget({ id: 7, ...trend })} host={host} />
      </div>
      <MessageBox messages={host.messages} />
    </>,
  );
  const question = host.messages.confirm("", "Where does it open?");
  const yes = page.getByRole("button", { name: "Yes" });
  await expect.element(yes).toBeVisible();
  const { x, y, width, height } = yes.element().getBoundingClientRect();
  host.messages.closeBox("no");
  await question;
  await expect.element(yes).not.toBeInTheDocument();

  await hand.fingerOn(chart()).tap([x + width / 2, y + height / 2]);
  await expect.element(yes).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.element(yes).toBeVisible();
  expect(host.dateRanges.forWidget(7)).toHaveLength(1);
});

test("a short tap is not taken for a long press if the page is busy", async () => {
  const { host, chart } = await show(trend);
  host.dateRanges.add(7, { min: 0, max: 11, xMinDate: "a", xMaxDate: "b", hostCodes: [] });
  const work = ({ timeStamp }: Event) => {
    while (performance.now() < timeStamp + 500);
  };
  chart().addEventListener("pointerdown", work, { once: true });
  await hand.tap(chart());
  await vi.waitFor(() => expect(host.messages.box).toBeDefined());
});

const manyMembers = (inverted: boolean) => {
  const categories = Array.from({ length: 40 }, (_, index) => `Member ${index}`);
  const data = categories.map((_, index) => index);
  return {
    type: "comparative",
    chart: { chart: { inverted }, xAxis: [{ categories }], series: [{ data }] },
  };
};

test("a drag scrolls to further members, and stops at a whole one", async () => {
  const { chart, words } = await show(manyMembers(false));
  expect(words()).toContain("Member 0");
  await hand.fingerOn(chart()).drag([300, 100], [200, 100], [100, 100]);
  await vi.waitFor(() => expect(words()).not.toContain("Member 0"));
  expect(words()).toContain("Member 8");
});

test("a chart keeps its scroll position while the user is in the grid, until new data arrives", async () => {
  const { chart, record, words, turn } = await show(manyMembers(false));
  await hand.fingerOn(chart()).drag([300, 100], [200, 100], [100, 100]);
  await vi.waitFor(() => expect(words()).not.toContain("Member 0"));
  const left = words();
  await turn(true);
  await turn(false);
  await vi.waitFor(() => expect(words()).toEqual(left));
  await turn(true);
  record.chart = manyMembers(false).chart;
  await turn(false);
  await vi.waitFor(() => expect(words()).toContain("Member 0"));
});

test("bars can be scrolled with their scrollbar, even if a drag scrolls the page", async () => {
  document.body.style.setProperty("--chart-touch", "pan-y");
  onTestFinished(() => void document.body.style.removeProperty("--chart-touch"));
  const { chart, words } = await show(manyMembers(true));
  const right = chart().clientWidth - 8;
  await hand.fingerOn(chart()).drag([100, 200], [100, 150], [100, 100], [100, 50]);
  expect(words()).toContain("Member 0");
  await hand.fingerOn(chart()).drag([right, 40], [right, 100], [right, 160], [right, 250]);
  await vi.waitFor(() => expect(words()).toContain("Member 39"));
  const frame = chart().querySelector("svg svg");
  // The plot must cut off bars that are scrolled out of view.
  expect(frame && getComputedStyle(frame).overflow).toBe("hidden");
});

test.each([
  ["columns", false, "deltaX", "deltaY"],
  ["bars", true, "deltaY", "deltaX"],
])(
  "a trackpad scrolls the %s of a chart, and the page when there are no more",
  async (_, isLying, along, across) => {
    const { chart, words } = await show(manyMembers(isLying));
    const roll = (step: WheelEventInit) => {
      const event = new WheelEvent("wheel", { ...step, bubbles: true, cancelable: true });
      // The page scrolls unless the chart has prevented it.
      return chart().querySelector("svg")?.dispatchEvent(event) ? "page" : "chart";
    };
    expect([roll({ [across]: 30 }), roll({ [along]: -30 })]).toEqual(["page", "page"]);
    // Few gestures start exactly straight, so the first small step must not decide their direction.
    expect([roll({ [along]: 1 }), roll({ [across]: 30 })]).toEqual(["chart", "page"]);
    expect([roll({ [along]: 60 }), roll({ [along]: 60 })]).toEqual(["chart", "chart"]);
    await vi.waitFor(() => expect(words()).not.toContain("Member 0"));
    // After scrolling far beyond the last member, the first step back must move the chart at once.
    roll({ [along]: 9000 });
    const last = words();
    roll({ [along]: -60 });
    expect(words()).not.toEqual(last);
    expect(roll({ [along]: 60, ctrlKey: true })).toBe("page");

    document.body.style.setProperty("--chart-touch", "pan-y pinch-zoom");
    onTestFinished(() => void document.body.style.removeProperty("--chart-touch"));
    expect(roll({ [along]: 60 })).toBe(isLying ? "page" : "chart");
  },
);

test("a message replaces data that can't be drawn, until other data arrives", async () => {
  const { record, screen } = await show({
    type: "comparative",
    chart: { series: [{ data: [1] }, { type: "pie", data: [1] }] },
  });
  await expect.element(screen.getByText("The chart could not be displayed.")).toBeVisible();
  // Charts are drawn again when a font has loaded. An error in there would not be caught.
  document.fonts.dispatchEvent(new Event("loadingdone"));
  record.chart = twoAxes.chart;
  await expect.element(screen.getByRole("button", { name: "Sales" })).toBeVisible();
  await expect.element(screen.getByRole("img")).toBeVisible();
});

test("a box around points is reported once, and doesn't change the chart", async () => {
  const data = Array.from({ length: 11 }, (_, x) => [x * 10, x]);
  const chart = { chart: { type: "scatter" }, xAxis: [{}], yAxis: [{}], series: [{ data }] };
  const points = await show({ type: "scattergram", chart }, { allowScattergramRubberband: true });
  const areas: SelectedArea[] = [];
  points.host.events.on("areaselection", (_, area) => areas.push(area));
  const before = points.drawn();
  await hand.fingerOn(points.chart()).drag([100, 60], [150, 150], [200, 200]);
  await vi.waitFor(() => expect(areas).toHaveLength(1));
  const [{ xMin, xMax, yMin, yMax } = { xMin: 0, xMax: 0, yMin: 0, yMax: 0 }] = areas;
  expect([xMin, xMax].map((x) => Math.round(x / 10))).toEqual([3, 6]);
  expect(yMin).toBeGreaterThan(0);
  expect(yMax).toBeGreaterThan(yMin + 4);
  expect(points.drawn()).toEqual(before);
});
