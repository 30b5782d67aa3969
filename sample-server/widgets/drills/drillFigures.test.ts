import { describe, expect, it } from "vitest";
import type { Collection, Entry } from "../../collections/Collections.ts";
import { makeCollectionDimensions } from "../../collections/collectionDimensions.ts";
import { makeSampleCollections } from "../../collections/sampleCollections.ts";
import { resolveDateChoice } from "../../company/calendar.ts";
import { makeCompany } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { MEASURES } from "../../company/measures.ts";
import { calculateMeasure, queryFigures } from "../../company/query.ts";
import type { DataWidget } from "../definition.ts";
import { describeDataWidget } from "../WidgetAnswer.ts";
import type { WidgetContext } from "../WidgetView.ts";
import { encodeHostCode } from "./hostCodes.ts";

const company = makeCompany();
const { region, store, category, product, segment } = company.dimensions;
const surroundings = { company, features: { newBreadcrumb: true }, filters: [] };

const common = {
  id: 1,
  title: "",
  measures: ["sales"],
  by: ["region", "store", "department"],
  dates: "lastYear",
} as const;

const isCollection = (entry: Entry): entry is Collection => entry.type === "collection";

interface Point {
  readonly y?: number;
  readonly value?: number;
  readonly parent?: string;
}

/** Adds up all figures that the chart shows. */
function addUp(
  widget: DataWidget,
  downLevels: readonly unknown[],
  around: WidgetContext = surroundings,
): number {
  const answer = describeDataWidget(widget, { downLevels }, around);
  const { series }: { series: { data: Point[] }[] } = JSON.parse(JSON.stringify(answer.chart));
  const points = series.flatMap(({ data }) => data).filter(({ parent }) => parent === undefined);
  // The last column of a waterfall is the sum of the others.
  const counted = widget.type === "waterfall" ? points.slice(-1) : points;
  return counted.reduce((sum, { y, value }) => sum + (y ?? value ?? 0), 0);
}

function salesOf(...members: (readonly [Dimension, string])[]): number {
  const filters = members.map(([dimension, hostCode]) => ({ dimension, hostCodes: [hostCode] }));
  const periods = [resolveDateChoice("lastYear", company.days)];
  const [row = new Float64Array()] = queryFigures(company, {
    measures: [MEASURES.sales],
    periods,
    filters,
  });
  return calculateMeasure(row, MEASURES.sales);
}

const intoBenelux = { keyId: 1, dimensionId: 1, hostCode: "R-2", memberDescription: "Benelux" };

it.each<Omit<DataWidget, "id" | "title" | "measures">>([
  { type: "comparative" },
  { type: "comparative", crossBy: "department" },
  { type: "comparative", crossBy: "store" },
  { type: "multicomparative" },
  { type: "comparativetimeseries" },
  { type: "sharetrend" },
  { type: "mix" },
  { type: "waterfall" },
  { type: "trend" },
  { type: "mmtrend" },
  { type: "gauge" },
  { type: "crosstab", crossBy: "department" },
  { type: "crosstab", crossBy: "segment", properties: { chartSeriesType: "column" } },
])("the figures below a member add up to its own: %o", (kind) => {
  const widget = { ...common, ...kind };
  expect(addUp(widget, []) / salesOf()).toBeCloseTo(1, 5);
  expect(addUp(widget, [intoBenelux]) / salesOf([region, "R-2"])).toBeCloseTo(1, 5);
  const back = [intoBenelux, { isUplevel: true }];
  expect(addUp(widget, back)).toBe(addUp(widget, []));
});

it.each(["comparative", "trend", "gauge", "crosstab"] as const)(
  "a %s widget that is grouped by a collection shows only its members",
  (type) => {
    const widget = { ...common, type, ...(type === "crosstab" && { crossBy: "segment" as const }) };
    const [collection] = makeSampleCollections(company).entries.filter(isCollection);
    const collectionDimensions = makeCollectionDimensions(company, collection ? [collection] : []);
    const answer = addUp(widget, [{ groupBys: [{ keyId: 1, collectionId: "1", drillOrder: 1 }] }], {
      ...surroundings,
      company: { ...company, collectionDimensions },
    });
    const capitals = collection?.members.map(({ hostCode }) => salesOf([store, hostCode])) ?? [];
    expect(capitals).toHaveLength(6);
    expect(answer / capitals.reduce((sum, sales) => sum + sales)).toBeCloseTo(1, 5);
  },
);

describe("members with unusual host codes", () => {
  const unusual = [...category.members, ...product.members].filter(({ hostCode }) =>
    /[^\w-]/.test(hostCode),
  );
  const widget = { ...common, type: "mix", by: ["category", "product", "region"] } as const;

  it("include Japanese letters, an emoji and percent signs", () => {
    const codes = unusual.map(({ hostCode }) => hostCode);
    expect(codes).toEqual(["G-K%2FB", "G-珈琲・茶", "G-🍬", "P-100%"]);
  });

  it.each(unusual)("can be drilled into with steps of all formats: $hostCode", ({ hostCode }) => {
    const dimension: Dimension = hostCode.startsWith("G") ? category : product;
    const keyDim = { keyId: dimension.keyId, dimId: dimension.dimId };
    const ways = [
      { keyId: 2, dimensionId: dimension.dimId ?? null, hostCode },
      { drillActions: [{ ...keyDim, hostCode }] },
      { drillActions: [{ keyDim, encodedHostCode: encodeHostCode(hostCode) }] },
      { path: [{ keyDim, hostCodes: [hostCode] }] },
    ];
    for (const way of ways) {
      expect(addUp(widget, [way]) / salesOf([dimension, hostCode])).toBeCloseTo(1, 5);
    }
  });
});

it("drills into several members, and then groups by another dimension", () => {
  const intoTwo = {
    keyDimension: { keyId: 1, dimensionId: 1 },
    hostCodes: ["R-1", "R-2"],
    members: [{ hostCode: "R-1" }, { hostCode: "R-2" }],
  };
  const bySegment = { keyName: "Customer", dimensionName: segment.name, isViewBy: true };
  const widget = { ...common, type: "comparative" } as const;
  const expected = salesOf([region, "R-1"]) + salesOf([region, "R-2"]);
  const steps = [intoTwo, { ...bySegment, refreshSecondBy: true }];
  expect(addUp(widget, steps) / expected).toBeCloseTo(1, 5);
  expect(describeDataWidget(widget, { downLevels: steps }, surroundings)).toMatchObject({
    context: { selectedFirstBy: { displayText: "Segment" } },
    viewerPath: { viewerPathItems: [{ memberName: "2 members" }, { isByPathItem: true }] },
  });
});

it("stays on the lower level when the user selects all members again", () => {
  const cleared = { ...intoBenelux, hostCode: "*****ALL MEMBERS*****", hostCodes: [] };
  const widget = { ...common, type: "comparative" } as const;
  expect(addUp(widget, [cleared]) / salesOf()).toBeCloseTo(1, 5);
  expect(describeDataWidget(widget, { downLevels: [cleared] }, surroundings)).toMatchObject({
    context: { selectedFirstBy: { displayText: "Store" }, isDrillUpAllowed: false },
  });
});

it("names the only member that a chart shows, until the user drills into it", () => {
  const widget = { ...common, type: "gauge" } as const;
  const search = { keyId: 1, dimensionId: 1, isViewBy: true, isMemberSearch: true };
  const shown = [{ ...search, hostCodes: ["R-2"] }];
  const select = (downLevels: unknown[]) =>
    describeDataWidget(widget, { downLevels }, surroundings);
  expect(select(shown)).toMatchObject({
    chartProperties: { isSingleMemberWidget: true },
    gridProperties: { isSingleMemberWidget: false },
    memberList: { selectedMember: { hostCode: "R-2", name: "Benelux" } },
    viewerPath: { viewerPathItems: [{ hostCodes: ["R-2"], menuOptions: { clearMember: true } }] },
  });
  expect(select([...shown, intoBenelux])).toMatchObject({
    context: { selectedFirstBy: { displayText: "Store" } },
    memberList: { selectedMember: { hostCode: "*****ALL MEMBERS*****", name: "Benelux" } },
  });
});
