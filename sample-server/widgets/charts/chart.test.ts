import { describe, expect, it } from "vitest";
import { shiftOneYearBack, toDay } from "../../company/calendar.ts";
import { makeCompany } from "../../company/company.ts";
import { MEASURES } from "../../company/measures.ts";
import { calculateMeasure, type Filter, queryFigures } from "../../company/query.ts";
import { RESOLUTION, type Resolution } from "../dates/periods.ts";
import type { DataWidget } from "../definition.ts";
import type { Fields } from "../json.ts";
import { COLORS } from "../memberColors.ts";
import { makeWidgetView, type WidgetView } from "../WidgetView.ts";
import { makeTreeMap } from "./crossTab.ts";
import { makeExceptionChart, makeExceptionTrendChart } from "./exceptionCharts.ts";
import { describeColoredRanges, makeGaugeChart } from "./gauge.ts";
import { makeGroupedChart, makeMemberChart } from "./memberCharts.ts";
import { makeMixChart, makeWaterfallChart } from "./partCharts.ts";
import { makeScattergram } from "./scattergram.ts";
import { makeMemberTrendChart, makeTrendChart } from "./timeCharts.ts";

const company = makeCompany();
const { region, store, department } = company.dimensions;

function look(widget: Partial<DataWidget>, parameter: Fields = {}): WidgetView {
  const common = { id: 7, type: "comparative", title: "", measures: ["sales"] } as const;
  const surroundings = { company, features: {}, filters: [] };
  return makeWidgetView({ ...common, ...widget }, parameter, surroundings);
}

/** The company's sales in the range of a widget. */
function readSales({ range }: WidgetView, filters: Filter[] = []): number {
  const measures = [MEASURES.sales];
  const [row = new Float64Array()] = queryFigures(company, { measures, periods: [range], filters });
  return calculateMeasure(row, MEASURES.sales);
}

function sum(points: readonly { readonly y: number | null }[] = []): number {
  return points.reduce((total, { y }) => total + (y ?? 0), 0);
}

describe("charts by member", () => {
  it("show each member once, with the host code for drilling", () => {
    const view = look({ by: ["region", "store"], isCompared: true });
    const { xAxis, series } = makeMemberChart(view, region);
    expect(series.map(({ name, yAxis }) => [name, yAxis])).toEqual([
      ["Sales", 0],
      ["Sales, last year", 0],
    ]);
    expect(xAxis[0]?.categories[0]).toBe("Benelux");
    expect(atob(xAxis[0]?.categoryEncodedHostCodes[0] ?? "")).toBe("R-2");
    expect(series[0]?.data[0]).toEqual({ y: 32541611, description: "€32.54M", hostCode: "R-2" });
    expect(sum(series[0]?.data) / readSales(view)).toBeCloseTo(1, 6);
  });

  it("show members in pages, and open the page of the member that the user has searched for", () => {
    const { product } = company.dimensions;
    const draw = (goToHostcode?: string) =>
      makeMemberChart(look({ by: ["product"] }, { goToHostcode }), product);
    const first = draw();
    expect(first.paging).toEqual({ selectedIndex: -1, pageSize: 50 });
    expect(draw(first.series[0]?.data[3]?.hostCode).paging.selectedIndex).toBe(3);
    const shown = new Set(first.series[0]?.data.map(({ hostCode }) => hostCode));
    const hidden = product.members.find(({ hostCode }) => !shown.has(hostCode))?.hostCode;
    const far = draw(hidden);
    const place = far.paging.selectedIndex % 50;
    expect(far.paging.selectedIndex).toBeGreaterThanOrEqual(50);
    expect(far.series[0]?.data[place]?.hostCode).toBe(hidden);
  });

  it("return the index of the member that the user has searched for, whatever their type", () => {
    const view = look({ by: ["region", "store"] }, { goToHostcode: "R-2" });
    const pie = makeMixChart(view, region);
    expect(pie.series[0]?.data[pie.paging.selectedIndex]).toMatchObject({ hostCode: "R-2" });
    const { xAxis, paging } = makeExceptionChart(view, region);
    expect(xAxis[0]?.categories[paging.selectedIndex]).toBe("Benelux");
    expect(makeGroupedChart(view, region).paging.selectedIndex).toBeGreaterThan(0);
  });

  it("have an axis for each unit, and the limits that the designer has set", () => {
    const measures = ["sales", "marginRate", "cost"] as const;
    const view = look({ measures, by: ["region"], axisLimits: { max: 5 } });
    const { yAxis, series } = makeMemberChart(view, region);
    expect(yAxis).toMatchObject([{ max: 5, autoMax: false }, { opposite: true }]);
    expect(series.map((each) => each.yAxis)).toEqual([0, 1, 0]);
  });

  it("stack the members of a second dimension", () => {
    const view = look({ by: ["region"], crossBy: "department" });
    const { series } = makeMemberChart(view, region);
    expect(series).toHaveLength(10);
    const benelux = series.map(({ data }) => data.filter(({ hostCode }) => hostCode === "R-2"));
    const filter = { dimension: region, hostCodes: ["R-2"] };
    expect(sum(benelux.flat()) / readSales(view, [filter])).toBeCloseTo(1, 6);
  });

  it("group the members of a second level below those of the first", () => {
    const { xAxis, series } = makeGroupedChart(look({ by: ["region", "store"] }), region);
    expect(xAxis[0]).toMatchObject({
      groupedCategories: {
        categories: expect.arrayContaining([
          { name: "Iberia", categories: ["Lisbon", "Porto", "Madrid", "Valencia"] },
        ]),
      },
    });
    expect(series[0]?.data).toHaveLength(25);
  });
});

describe("charts over time", () => {
  it("show last year's figures at this year's dates", () => {
    const view = look({ type: "trend", dates: "last12Months", isCompared: true });
    const { xAxis, series } = makeTrendChart(view);
    expect(xAxis[0]).toMatchObject({ type: "datetime", timeUnit: "monthly" });
    const [now, before] = series;
    expect(before?.data.map(({ x }) => x)).toEqual(now?.data.map(({ x }) => x));
    expect(before?.data[0]?.dateString).toBe("Jan 2025");
    expect(sum(now?.data) / readSales(view)).toBeCloseTo(1, 6);
    const lastYear = { ...view, range: shiftOneYearBack(view.range) };
    expect(sum(before?.data) / readSales(lastYear)).toBeCloseTo(1, 6);
  });

  it("compare whole weeks with whole weeks", () => {
    const view = look({ type: "trend", dates: "last13Weeks", unit: "week", isCompared: true });
    const [now, before] = makeTrendChart(view).series;
    expect(before?.data.map(({ x }) => x)).toEqual(now?.data.map(({ x }) => x));
    const { first } = shiftOneYearBack(view.range);
    const firstWeek = { ...view, range: { first, last: first + 6 } };
    expect(sum(before?.data.slice(0, 1)) / readSales(firstWeek)).toBeCloseTo(1, 6);
  });

  it("have a point for each period that the user has selected, up to the last day with figures", () => {
    const draw = (resolution: Resolution) => {
      const range = { first: toDay("2026-10-01"), last: toDay("2026-12-31") };
      const setup = { id: "1", resolution, weekEnding: 6, preset: 0, range, isComplete: false };
      const view = look({ type: "trend", unit: "week", dateSetups: [setup] });
      return makeTrendChart(view).series[0]?.data ?? [];
    };
    const months = draw(RESOLUTION.month);
    expect(months.map(({ dateString }) => dateString)).toEqual([
      "Oct 2026",
      "Nov 2026",
      "Dec 2026",
    ]);
    const days = draw(RESOLUTION.day);
    expect(days).toHaveLength(company.days.last - toDay("2026-10-01") + 1);
    expect(days.every(({ y }) => Number(y) > 0)).toBe(true);
  });

  it("send the names of quarters and years, because clients have no format for them", () => {
    const { xAxis, series } = makeTrendChart(look({ dates: "allYears", unit: "quarter" }));
    expect(xAxis[0]).toMatchObject({ timeUnit: "period" });
    expect(xAxis[0]?.periodData).toHaveLength(16);
    expect(xAxis[0]?.periodData?.[0]).toMatchObject({
      first: series[0]?.data[0]?.x,
      period: "Q1 2023",
    });
  });

  it("combine small shares, so that the sum stays the same", () => {
    const view = look({ type: "sharetrend", by: ["department"] });
    const { series } = makeMemberTrendChart(view, department);
    expect(series.map(({ name }) => name).at(-1)).toBe("Others");
    expect(series.at(-1)).not.toHaveProperty("hostCode");
    // These colours are reserved for departments.
    expect(COLORS).not.toContain(series.at(-1)?.color ?? COLORS[0]);
    expect(sum(series.flatMap(({ data }) => data)) / readSales(view)).toBeCloseTo(1, 6);
  });
});

it("gives a member the same colour in a stack and in a pie", () => {
  const view = look({ by: ["region"], crossBy: "department" });
  const stacks = makeMemberChart(view, region).series.map(({ name, ...series }) => [name, series]);
  const { data } = makeMixChart(look({ type: "mix" }), department).series[0] ?? {};
  const slices = (data ?? []).map(({ name, color }) => [name, expect.objectContaining({ color })]);
  expect(stacks).toEqual(expect.arrayContaining(slices));
});

describe("exception charts", () => {
  const target = { atLeast: 100, counted: "store" } as const;

  it("count the members that reach the target and those that miss it", () => {
    const view = look({ measures: ["planRate"], by: ["region"], target });
    const { series } = makeExceptionChart(view, region);
    // Clients recognise these series by their colours.
    expect(series.map(({ color }) => color)).toEqual(["#66cc66", "#ef2f41"]);
    const counts = region.members.map((_, index) =>
      sum(series.map(({ data }) => data[index] ?? { y: 0 })),
    );
    expect(counts).toEqual([5, 4, 4, 4, 4, 4]);
    expect(series[1]?.data[0]?.y).toBeGreaterThan(0);
  });

  it("are sorted like their grid", () => {
    const sort = { item1: "ASCENDING", item2: "de_passed" };
    const view = look({ measures: ["planRate"], by: ["region"], target }, { sort });
    const passed = makeExceptionChart(view, region).series[0]?.data.map(({ y }) => y) ?? [];
    expect(passed).toEqual(passed.toSorted((one, other) => one - other));
  });

  it("leave out members that have no plan in a period", () => {
    const view = look({ measures: ["planRate"], dates: "allYears", unit: "year", target });
    const { series, tooltipDataMap } = makeExceptionTrendChart(view);
    const counts = [0, 1, 2, 3].map((index) =>
      sum(series.map(({ data }) => data[index] ?? { y: 0 })),
    );
    // The store in Porto opened in 2025, so it isn't counted in the first two years.
    expect(counts).toEqual([24, 24, 25, 25]);
    const key = series[0]?.data[0]?.dateStringDataIndex ?? "";
    expect(tooltipDataMap[key]).toMatchObject([{ key: "Passed" }, { key: "Failed" }]);
  });
});

it("combines the small parts of a pie, so that the sum stays the same", () => {
  const view = look({ type: "mix", properties: { chartSeriesType: "doughnut" } });
  const [pie] = makeMixChart(view, store).series;
  expect(pie).toMatchObject({ type: "pie", stacking: "normal" });
  expect(pie?.data).toHaveLength(10);
  expect(pie?.data.at(-1)).toMatchObject({ name: "Others", isHostCodePersistent: false });
  expect(sum(pie?.data) / readSales(view)).toBeCloseTo(1, 6);
});

it("starts a waterfall with last year's total, and ends it with this year's", () => {
  const [{ data } = { data: [] }] = makeWaterfallChart(look({}), department).series;
  expect(data).toHaveLength(12);
  expect(sum(data.slice(0, -1)) / (data.at(-1)?.y ?? 0)).toBeCloseTo(1, 6);
});

it("limits the value of a gauge to its scale, but writes the exact one", () => {
  const view = look({ type: "gauge", measures: ["marginRate"], scale: [0, 10, 20, 30] });
  const { series, yAxis } = makeGaugeChart(view);
  const [point] = series[0]?.data ?? [];
  expect(yAxis).toEqual([{ min: 0, max: 30 }]);
  expect(point).toMatchObject({ y: 30, uncappedY: 37.7, dataLabelString: "37.7%" });
  expect(point?.description).toMatch(/^Margin %<br \/><br \/>This year: 37\.7%<br \/>/);
  expect(describeColoredRanges(view)?.yellow).toEqual({ display: true, min: 10, max: 20 });
});

it("nests the cells of a cross tab in those of the first dimension", () => {
  const view = look({ by: ["region"], crossBy: "store", isCompared: true });
  const { series, xAxis } = makeTreeMap(view, region, store);
  const data = series[0]?.data ?? [];
  const inner = data.filter((cell) => "parent" in cell && cell.parent === "R-2");
  const outer = data.find(({ id }) => id === "R-2");
  expect(inner.map(({ name }) => name)).toContain("Antwerp");
  const total = inner.reduce((size, { value }) => size + value, 0);
  expect(total / (outer?.value ?? 0)).toBeCloseTo(1, 6);
  expect(data.map(({ name }) => name)).toEqual(xAxis[0]?.names);
});

it("describes a point of a scattergram with one line for each value", () => {
  const view = look({ measures: ["sales", "marginRate"] });
  const [{ data } = { data: [] }] = makeScattergram(view, store).series;
  expect(data).toHaveLength(25);
  expect(data[0]?.description).toMatch(
    /^S-\d\d<br \/>[A-Z]\w+<br \/>Store<br \/>Sales: [\d,]+<br \/>Margin %: [\d.]+%$/,
  );
});
