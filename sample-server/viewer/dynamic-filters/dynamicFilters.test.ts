import { afterEach, expect, test, vi } from "vitest";
import { openGrid } from "../../../src/embedded/host/viewerFixture.ts";

afterEach(() => vi.unstubAllGlobals());

interface Rule {
  readonly measure: number;
  readonly figure?: string;
  readonly is: string;
  readonly value: string;
}

const post = async (path: string, body: object) => {
  const headers = { "Content-Type": "application/json" };
  return (await fetch(path, { method: "POST", headers, body: JSON.stringify(body) })).json();
};

function write({ measure, figure = "this", is, value }: Rule) {
  const left = { nodeType: "variable", id: `{{<:x:><:${measure}:><:${figure}:><:${figure}:>}}` };
  return { nodeType: is, left, right: { nodeType: "number", value } };
}

async function open(dashboard = "Grids", title = "Stores (Regular)") {
  const page = await openGrid(dashboard, title);
  /** Filters the whole dashboard or one widget. Returns the answer, or the message if it was refused. */
  const apply = async (
    rules: readonly Rule[],
    { widgetId, ...filter }: Record<string, unknown>,
  ) => {
    const criteria = { nodeType: "And", operands: rules.map(write) };
    const dynamicFilterData = { accumulateBy: { keyId: 1 }, criteria, ...filter };
    const body = { sid: page.sid, widgetId, dynamicFilterData };
    const { message, responseWithFilters } = await post("api/filters/apply", body);
    return message ?? responseWithFilters;
  };
  const membersIn = ({ widgets }: { widgets: { id: number; swapGrid: Grid }[] }) =>
    widgets.find(({ id }) => id === page.widgetId)?.swapGrid.records.map(({ member }) => member);
  return { page, apply, membersIn };
}

type Grid = { records: { member: string }[] };

test.each([
  ["a sum", "this_1", { measure: 1 }],
  ["a ratio", "this_8", { measure: 8 }],
  ["a change in percent", "change_1", { measure: 1, figure: "change" }],
  ["a change in points", "change_8", { measure: 8, figure: "change" }],
])("what the grid shows is found by a rule: %s", async (_, column, about) => {
  const { page, apply, membersIn } = await open();
  const shown = page.read(column);
  const [firstText = ""] = shown;
  const expected = page.read("member").filter((_member, row) => shown[row] === firstText);
  const value = firstText.replace(/[+%]/g, "");
  const find = async (is: string) => membersIn(await apply([{ ...about, is, value }], {}));
  expect(await find("equal")).toEqual(expected);
  expect(await find("lessThanOrEqual")).toEqual(expect.arrayContaining(expected));
  for (const member of expected) expect(await find("lessThan")).not.toContain(member);
});

test.each([
  ["Grids", "Stores (Regular)", "Store"],
  ["Sales Overview", "Best-Selling Products", "Product"],
])("what a widget lists is proposed for its rules: %s, %s", async (dashboard, title, proposed) => {
  const { page } = await open(dashboard, title);
  const about = { dashboardSID: page.sid, widgetId: page.widgetId, cubeId: 1 };
  const [first] = await post("api/querycontext/availablekeys", about);
  expect(first.label).toBe(proposed);
});

test("who has fallen further below plan has not grown", async () => {
  const { apply, membersIn } = await open();
  const below = { measure: 3, is: "lessThan", value: "0" };
  const rule = (is: string, figure: string) => ({ measure: 3, figure, is, value: "0" });
  const fallen = membersIn(await apply([below, rule("lessThan", "diff")], {}));
  expect(fallen?.length).toBeGreaterThan(0);
  expect(membersIn(await apply([below, rule("lessThan", "change")], {}))).toEqual(fallen);
});

test("the filters of recipients count where a rule says so", async () => {
  const { page, apply, membersIn } = await open();
  const dimensions = await (await fetch("api/keydimensions")).json();
  const { keyId, dimId } = dimensions.find(
    ({ displayText }: { displayText: string }) => displayText === "Department",
  );
  const query = new URLSearchParams({ keyId, dimId: dimId ?? -1, search: "Garden" });
  const [garden] = (await (await fetch(`api/members?${query}`)).json()).records;
  const item = { keyId, dimId, members: [{ value: garden.hostcode }] };
  const address = `api/dashboards/${page.sid}/recipient-filters`;
  const { widgets } = await post(address, { filterItems: [item] });
  const grid = widgets.find(({ id }: { id: number }) => id === page.widgetId).swapGrid;
  const limit = 1_500_000;
  const large = grid.records
    .filter(({ this_1 }: { this_1: string }) => Number(this_1.replaceAll(",", "")) > limit)
    .map(({ member }: { member: string }) => member);
  const rules = [{ measure: 1, is: "greaterThan", value: String(limit) }];
  expect(large.length).toBeGreaterThan(0);
  expect(membersIn(await apply(rules, {}))?.length).toBeGreaterThan(large.length);
  const dynamicallyAppliedFilters = ["recipient"];
  expect(membersIn(await apply(rules, { dynamicallyAppliedFilters }))).toEqual(large);
});

test("rules leave a widget its other filters", async () => {
  const { page, apply } = await open("Sales Overview", "Best-Selling Products");
  const listNames = (filters: unknown) =>
    (filters as { group: string; name: string }[])
      .filter(({ group }) => group === "widget")
      .map(({ name }) => name);
  const before = listNames(page.widget.filters);
  const rules = [{ measure: 1, is: "greaterThan", value: "1,000,000" }];
  const filter = { widgetId: page.widgetId, accumulateBy: { keyId: 2 } };
  const { filters } = await apply(rules, filter);
  expect(before.length).toBeGreaterThan(1);
  expect(listNames(filters).sort()).toEqual(["Product", ...before].sort());
});

test("a filter tells the rules that it stands for, until its members are chosen by hand", async () => {
  const { page, apply } = await open("Sales Overview", "Best-Selling Products");
  const rules = [{ measure: 1, figure: "change", is: "lessThan", value: "1" }];
  const texts = (answer: Record<string, unknown>) =>
    (answer.filters as { group: string; displayText: string; filterTreeFilter?: object }[])
      .filter(({ filterTreeFilter }) => filterTreeFilter)
      .map(({ group, displayText }) => `${group}: ${displayText}`);
  expect(texts(await apply(rules, { widgetId: page.widgetId }))).toEqual([
    "widget: Sales change < 1",
  ]);
  const { filterList, widgets } = await apply(rules, { dynamicFilterName: "Slow" });
  expect(texts({ filters: filterList })).toEqual(["workspace: Slow"]);
  const own = widgets.find(({ id }: { id: number }) => id === page.widgetId);
  expect(texts(own)).toEqual(["workspace: Slow", "widget: Sales change < 1"]);
  const path = `api/dashboards/${page.sid}/widgets/${page.widgetId}/filters`;
  const byHand = await post(path, { dimension: { "1 -1": [{ value: "S-01" }] } });
  expect(texts(byHand)).toEqual(["workspace: Slow"]);
});
