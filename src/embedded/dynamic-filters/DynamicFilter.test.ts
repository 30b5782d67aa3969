import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { withOperator } from "./criteria/Formula.ts";
import { DynamicFilter } from "./DynamicFilter.ts";
import type { FilterHost } from "./FilterHost.ts";

afterEach(() => vi.unstubAllGlobals());

const cubes = [
  { value: 1, label: "Retail Sales" },
  { value: 2, label: "Visits and Stock" },
];

async function open(host: Partial<FilterHost> = {}) {
  const page = await openGrid("Grids", "Stores (Regular)", DATA_SET.strict);
  const shown: { widgets: { id: number; swapGrid: { records: { member: string }[] } }[] }[] = [];
  vi.stubGlobal("GlobalEvents", { fireEvent: (_: string, answer: never) => shown.push(answer) });
  const closeView = vi.fn();
  const filter = new DynamicFilter({ availableCubeOptions: cubes, cubeId: 1, closeView, ...host });
  const posted = (operation: string) =>
    page.server.requests.filter(({ path }) => path.endsWith(operation)).at(-1)?.json as {
      dynamicFilterData: Record<string, unknown>;
    };
  return { page, filter, closeView, shown, posted };
}

test.each(["availablekeys", "measures"])(
  'a new filter has one rule for the first measure of its key, even if the answer "%s" arrives last',
  async (last) => {
    const { page, filter } = await open({ cubeId: 2 });
    page.server.delay(`viewer/api/querycontext/${last}`, 20);
    await filter.exchange.load();
    expect(filter.key?.label).toBe("Product");
    expect(filter.rows.map(({ rule }) => rule.tested.label)).toEqual(["Stock"]);
    expect(filter.canSave).toBe(true);
  },
);

test("the dialog also works if the page passes a cube, but no list of cubes", async () => {
  const { filter } = await open({ cubeId: 2, availableCubeOptions: [] });
  await filter.exchange.load();
  expect(filter.exchange.message).toBeUndefined();
  expect(filter.key?.label).toBe("Product");
});

test("an applied filter leaves only the members whose figures match its rules", async () => {
  const { page, filter, closeView, shown, posted } = await open();
  const sales = new Map(page.read("member").map((name, row) => [name, page.read("this_1")[row]]));
  const isLarge = (text = "") => Number(text.replaceAll(",", "")) > 5_000_000;
  const large = [...sales].filter(([, value]) => isLarge(value)).map(([name]) => name);
  await filter.exchange.load();
  const [row] = filter.rows;
  if (row) filter.changeRule(row, (rule) => ({ ...rule, value: "5,000,000" }));
  await filter.applyAndClose();
  expect(filter.exchange.message).toBeUndefined();
  expect(closeView).toHaveBeenCalledOnce();
  expect(posted("filters/apply").dynamicFilterData).toMatchObject({ isDynamic: true, cubeId: 1 });
  const grid = shown[0]?.widgets.find(({ id }) => id === page.widgetId)?.swapGrid;
  expect(large.length).toBeGreaterThan(3);
  expect(grid?.records.map(({ member }) => member)).toEqual(large);
});

test("rules apply to the dashboard in which the user wrote them, even if another one is open now", async () => {
  const { page, filter, closeView, shown, posted } = await open();
  await filter.exchange.load();
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  await filter.applyAndClose();
  expect(closeView).toHaveBeenCalledOnce();
  expect(posted("filters/apply")).toMatchObject({ sid: page.sid });
  expect(shown).toEqual([]);
});

test("rules only apply to the filter's own dates, and to the members of its included filters", async () => {
  const { page, filter, shown } = await open({
    editDate: (_, proxy) =>
      proxy.setDynamicDateSetup({ firstDay: "2025-01-01", lastDay: "2025-12-31" }),
    openFilters(_, proxy) {
      const members = [{ value: "R-2", name: "Benelux" }];
      const region = { collectionSubType: "anonymous", keyId: 1, dimId: 1, members };
      proxy.setFilters([{ ...region, selected: true }]);
      return undefined;
    },
  });
  const address = `api/dashboards/${page.sid}/widgets/${page.widgetId}/dates`;
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ date: "Last year" });
  const { swapGrid } = await (await fetch(address, { method: "POST", headers, body })).json();
  const cities = ["Amsterdam", "Antwerp", "Ghent", "Rotterdam", "Utrecht"];
  const isLarge = ({ member = "", this_1 = "" }: Record<string, string>) =>
    cities.includes(member) && Number(this_1.replaceAll(",", "")) > 6_000_000;
  const large = swapGrid.records.filter(isLarge);

  await filter.exchange.load();
  filter.openFiltersDialog();
  filter.openDateDialog();
  await vi.waitFor(() => expect(filter.exchange.isReady).toBe(true));
  const [row] = filter.rows;
  if (row) filter.changeRule(row, (rule) => ({ ...rule, value: "6,000,000" }));
  await filter.applyAndClose();
  const grid = shown[0]?.widgets.find(({ id }) => id === page.widgetId)?.swapGrid;
  expect(large.length).toBeGreaterThan(0);
  expect(large.length).toBeLessThan(cities.length);
  expect(grid?.records.map(({ member }) => member)).toEqual(
    large.map(({ member }: { member: string }) => member),
  );
});

test("a filter that includes itself is refused", async () => {
  const { filter } = await open();
  const stored = await (await fetch("api/filters/get/dynamic/1/1/")).json();
  const itself = { filterTreeFilter: { filterId: 1 }, name: "Itself" };
  const onSaved = vi.fn();
  const again = new DynamicFilter({
    ...filter.host,
    existingDynamicFilter: { ...stored, filterItems: [itself] },
    onSaveDynamicFilterButtonClick: (body, save) => void save(body, onSaved),
  });
  await again.exchange.load();
  await again.askNameAndSave();
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalled());
  await again.applyAndClose();
  expect(again.exchange.message).toBe('"Large or growing stores" is a part of itself.');
});

test("the reason why a cube has no keys is shown, even if the answer also contains a list of keys", async () => {
  const { page, filter } = await open();
  const body = JSON.stringify({ errorMessage: "This cube is being rebuilt.", keys: [] });
  page.server.fail("viewer/api/querycontext/availablekeys", { status: 200, body });
  await filter.exchange.load();
  expect(filter.exchange.message).toBe("This cube is being rebuilt.");
  await filter.exchange.load();
  expect(filter.key?.label).toBe("Store");
});

test("if the server refuses a filter, the dialog stays open and shows the reason", async () => {
  const { filter, closeView, shown } = await open();
  await filter.exchange.load();
  const [row] = filter.rows;
  if (row) filter.changeRule(row, (rule) => ({ ...rule, value: "999,999,999,999" }));
  await filter.applyAndClose();
  expect(filter.exchange.message).toBe("No Store fulfils these rules.");
  expect([closeView.mock.calls, shown, filter.canSave]).toEqual([[], [], true]);
});

test("a filter with an empty id counts as new, and can be applied", async () => {
  const { filter, posted } = await open({ existingDynamicFilter: { filterId: "", cubeId: 1 } });
  expect(filter.wasSaved).toBe(false);
  await filter.exchange.load();
  await filter.applyAndClose();
  expect(posted("filters/apply").dynamicFilterData.filterId).toBeNull();
});

test.each([1, 2, 3])(
  "the unchanged stored filter %i is saved with the same formula as before",
  async (id) => {
    const { filter, page, posted } = await open();
    const existingDynamicFilter = await (await fetch(`api/filters/get/dynamic/1/${id}/`)).json();
    const onSaved = vi.fn();
    const again = new DynamicFilter({
      ...filter.host,
      existingDynamicFilter,
      onSaveDynamicFilterButtonClick: (body, save) => void save(body, onSaved),
    });
    await again.exchange.load();
    expect([again.wasSaved, again.canSave]).toEqual([true, true]);
    await again.askNameAndSave();
    await vi.waitFor(() => expect(onSaved.mock.calls[0]?.[0]).toBe(true));
    const { criteria, dynamicFilterName } = posted("filters/save").dynamicFilterData;
    expect(criteria).toEqual(existingDynamicFilter.criteria);
    expect(dynamicFilterName).toBe(existingDynamicFilter.dynamicFilterName);
    expect(page.server.requests.at(-1)?.path).toContain("filters/save");
  },
);

test("if the server refuses to save a filter, the page can read the reason", async () => {
  const { filter, page } = await open();
  await filter.exchange.load();
  const refusal = { errorMessage: "The name is taken." };
  page.server.fail("viewer/api/filters/save", { status: 400, body: refusal });
  const onSaved = vi.fn();
  filter.host = {
    ...filter.host,
    onSaveDynamicFilterButtonClick: (body, save) => void save(body, onSaved),
  };
  await filter.askNameAndSave();
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  const [isSaved, response] = onSaved.mock.lastCall ?? [];
  expect([isSaved, await response.json()]).toEqual([false, refusal]);
});

test("a rule is invalid while the selected key lacks its measure", async () => {
  const { filter } = await open({ cubeId: 2 });
  await filter.exchange.load();
  const [product, store] = filter.keys;
  if (!product || !store) throw new Error("There are no keys.");
  filter.setKey(store);
  filter.addRule();
  expect(filter.rows.map(({ rule }) => rule.tested.label)).toEqual(["Stock", "Visitors"]);
  filter.setKey(product);
  expect(filter.rows.map(({ rule }) => filter.isMeasureUnavailable(rule))).toEqual([false, true]);
  expect(filter.canSave).toBe(false);
  filter.setKey(store);
  expect(filter.canSave).toBe(true);
});

test("a cube without the key of the stored filter is invalid, until the user selects another cube", async () => {
  const { filter } = await open({
    existingDynamicFilter: { cubeId: 2, accumulateBy: { keyId: 3 } },
  });
  await filter.exchange.load();
  // The advanced options open, because the user can choose another cube there.
  expect([filter.isCubeInvalid, filter.areAdvancedOptionsShown, filter.canSave]).toEqual([
    true,
    true,
    false,
  ]);
  const [retail] = cubes;
  if (retail) filter.setCube(retail);
  await vi.waitFor(() => expect(filter.exchange.isReady).toBe(true));
  expect([filter.isCubeInvalid, filter.key?.label]).toEqual([false, "Customer"]);
});

test("if a cube lacks the selected key, another key replaces it, and stays for the next cube", async () => {
  const { filter } = await open({ cubeId: 1 });
  await filter.exchange.load();
  const keyIn = async (cube: (typeof cubes)[number] | undefined) => {
    if (cube) filter.setCube(cube);
    await vi.waitFor(() => expect(filter.exchange.isReady).toBe(true));
    return filter.key?.label;
  };
  const [retail, visits] = cubes;
  const customer = filter.keys.find(({ label }) => label === "Customer");
  if (customer) filter.setKey(customer);
  expect([await keyIn(visits), await keyIn(retail)]).toEqual(["Product", "Product"]);
});

test("a rule is shown and stored with the current name of its measure", async () => {
  const id = "{{<:undefined:><:2:><:last:><:last:>}}";
  const existingDynamicFilter = {
    keyDimension: { keyId: 1 },
    criteria: { operands: [{ nodeType: "equal", left: { id }, right: { value: 0.0000001 } }] },
  };
  const { filter, posted } = await open({ existingDynamicFilter });
  await filter.exchange.load();
  const [row] = filter.rows;
  if (!row) throw new Error("The rule is gone.");
  expect([filter.findMeasure(row.rule.tested).label, row.rule.value]).toEqual([
    "Plan",
    "0.0000001",
  ]);
  filter.changeRule(row, (rule) => ({ ...rule, value: "3" }));
  await filter.applyAndClose();
  expect(posted("filters/apply").dynamicFilterData.criteria).toMatchObject({
    operands: [{ left: { id: "{{<:Plan:><:2:><:last:><:last:>}}" }, right: { value: "3" } }],
  });
});

test("late answers about the previously selected cube are ignored", async () => {
  const { page, filter } = await open({ cubeId: 2 });
  page.server.delay("viewer/api/querycontext/measures", 60, 1);
  const slow = filter.exchange.load();
  // Wait until the server has received the request.
  await new Promise((resolve) => setTimeout(resolve, 20));
  const [retail] = cubes;
  if (retail) filter.setCube(retail);
  await slow;
  await vi.waitFor(() => expect(filter.exchange.isReady).toBe(true));
  await new Promise((resolve) => setTimeout(resolve, 80));
  expect(filter.keys.map(({ label }) => label)).toEqual(["Store", "Product", "Customer"]);
  expect(filter.rows.map(({ rule }) => rule.tested.label)).toEqual(["Sales"]);
  expect(filter.exchange.isLoading).toBe(false);
});

test("after a failed request, the rules are still there, and the user can retry", async () => {
  const { page, filter } = await open();
  await filter.exchange.load();
  const [row] = filter.rows;
  if (row) filter.changeRule(row, (rule) => withOperator({ ...rule, value: "7" }, "between"));
  page.server.fail("viewer/api/querycontext/measures", { status: 500 });
  const [, visits] = cubes;
  if (visits) filter.setCube(visits);
  await vi.waitFor(() => expect(filter.exchange.canRetry).toBe(true));
  expect(filter.exchange.isLoading).toBe(false);
  expect(filter.rows.map(({ rule }) => rule.min)).toEqual(["7"]);
  await filter.exchange.load();
  expect([filter.exchange.isReady, filter.exchange.message]).toEqual([true, undefined]);
});

test("removing one of several unsaved filters leaves the others", async () => {
  const { filter } = await open({
    openFilters: (_items, proxy) => {
      const own = { collectionSubType: "anonymous", selected: true, keyId: 1 };
      proxy.setFilters([
        { ...own, dimId: 1, name: "Region" },
        { ...own, name: "Store" },
        { isDynamic: true, selected: true, name: "Rules" },
      ]);
      proxy.setFilters([{ ...own, name: "Other stores" }]);
      // Pages may pass copies of their filters.
      const rules = { name: "More rules", selected: true, filterTreeFilter: {} };
      proxy.setFilters([rules]);
      proxy.setFilters([{ ...rules }]);
      return undefined;
    },
  });
  filter.openFiltersDialog();
  const names = () => filter.includedFilters.items.map(({ name }) => name);
  expect(names()).toEqual(["Region", "Rules", "Other stores", "More rules"]);
  const [region] = filter.includedFilters.items;
  if (region) filter.includedFilters.remove(region);
  expect(names()).toEqual(["Rules", "Other stores", "More rules"]);
});

test("included filters for keys that a cube lacks return with the next cube that has them", async () => {
  const filterItems = [
    { keyId: 3, name: "Customers" },
    { keyId: "2", name: "Garden" },
  ];
  const { filter } = await open({ existingDynamicFilter: { cubeId: 1, filterItems } });
  await filter.exchange.load();
  const namesIn = async (cube: (typeof cubes)[number] | undefined) => {
    if (cube) filter.setCube(cube);
    await vi.waitFor(() => expect(filter.exchange.isReady).toBe(true));
    return filter.includedFilters.items.map(({ name }) => name).sort();
  };
  const [retail, visits] = cubes;
  expect(await namesIn(visits)).toEqual(["Garden"]);
  expect(await namesIn(retail)).toEqual(["Customers", "Garden"]);
  await namesIn(visits);
  filter.includedFilters.clear();
  expect(await namesIn(retail)).toEqual([]);
});

test("if the answer only says why nothing was saved, the page gets it, and the changes stay unsaved", async () => {
  const onSaveDynamicFilterButtonClick =
    vi.fn<NonNullable<FilterHost["onSaveDynamicFilterButtonClick"]>>();
  const { page, filter } = await open({ onSaveDynamicFilterButtonClick });
  await filter.exchange.load();
  const { unsavedInput } = filter.exchange;
  unsavedInput.startTracking();
  await filter.askNameAndSave();
  const [body = {}, save] = onSaveDynamicFilterButtonClick.mock.lastCall ?? [];
  const refusal = { message: "This folder is read-only." };
  page.server.fail("viewer/api/filters/save", { status: 200, body: JSON.stringify(refusal) });
  const onDone = vi.fn();
  expect(await save?.(body, onDone)).toEqual(refusal);
  expect(onDone).toHaveBeenCalledExactlyOnceWith(true, expect.any(Response), refusal);
  unsavedInput.draft = filter.draft;
  expect([filter.exchange.message, unsavedInput.hasChanges]).toEqual([refusal.message, true]);
});

test.each<[string, (filter: DynamicFilter) => void]>([
  [
    "a rule",
    (filter) => {
      const [row] = filter.rows;
      if (row) filter.changeRule(row, (rule) => ({ ...rule, value: "77" }));
    },
  ],
  ["the cube", (filter) => cubes[1] && filter.setCube(cubes[1])],
])(
  "if the user changes %s while the page asks for a name, this change stays unsaved",
  async (_, change) => {
    const onSaveDynamicFilterButtonClick =
      vi.fn<NonNullable<FilterHost["onSaveDynamicFilterButtonClick"]>>();
    const { filter } = await open({ onSaveDynamicFilterButtonClick });
    await filter.exchange.load();
    await filter.askNameAndSave();
    const [body, save] = onSaveDynamicFilterButtonClick.mock.lastCall ?? [];
    change(filter);
    const { dynamicFilterData } = body as { dynamicFilterData: object };
    const named = { ...dynamicFilterData, dynamicFilterName: "Large" };
    expect(await save?.({ ...body, dynamicFilterData: named })).toMatchObject({
      dynamicFilterName: "Large",
    });
    const { unsavedInput } = filter.exchange;
    unsavedInput.draft = filter.draft;
    expect(unsavedInput.hasChanges).toBe(true);
  },
);
