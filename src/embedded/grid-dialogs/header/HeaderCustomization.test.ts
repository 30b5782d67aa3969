import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../../sample-server/dataSets.ts";
import { openGrid } from "../../host/viewerFixture.ts";
import type { HeaderConfiguration } from "./HeaderConfiguration.ts";
import { HeaderCustomization } from "./HeaderCustomization.ts";

afterEach(() => vi.unstubAllGlobals());

const firstBy = { type: "firstBy", group: "breadcrumb", keyId: 2, keyName: "Product" };
const ofDates = (dateSetupId: string) => ({
  type: "filterWidget",
  group: "date",
  dateSetupId,
  keyId: Number(dateSetupId) + 10,
  keyName: `Of ${dateSetupId}`,
});
const region = { type: "filterWidget", group: "widget", keyId: 1, dimId: 1 };
const REGION = { ...region, keyName: "Store", dimName: "Region" };

async function openHeader(previous?: object, appliedFilters: readonly object[] = [REGION]) {
  const grid = await openGrid("Several Dates", "Regions, at Three Times", DATA_SET.strict);
  const saved: HeaderConfiguration[] = [];
  const dialog = new HeaderCustomization({
    previousCustomHeaderConfig: previous,
    dateSetupIndex: 0,
    dateSetupId: "1",
    appliedFilters: appliedFilters as Record<string, unknown>[],
  });
  const save = () =>
    dialog.save(async (dateSetupIndex, configuration) => {
      saved.push(configuration);
      await grid.handle({
        action: "setCustomDateHeader",
        dateSetupIndex,
        customHeaderConfiguration: JSON.stringify(configuration),
      });
    });
  return { grid, dialog, saved, save };
}

test("a header without valid settings starts with the default ones, and these are saved", async () => {
  const { dialog, saved, save } = await openHeader({
    delimiter: "star",
    dateOption: 7,
    // This must not be sent back, because servers refuse unknown fields.
    isBold: true,
  });
  await dialog.exchange.load();
  expect(await save()).toBe(true);
  expect(saved).toEqual([
    {
      dateOption: "auto",
      userDefinedDateOptionLabel: "",
      filterOption: "none",
      userDefinedFilterOptionLabel: "",
      prependKeyDimName: false,
      delimiter: "pipe",
      selectedFilterKeyDims: [],
    },
  ]);
});

test("the dialog offers each filter of these dates and of the dashboard once", async () => {
  const { dialog } = await openHeader(undefined, [
    firstBy,
    ofDates("1"),
    ofDates("2"),
    REGION,
    REGION,
  ]);
  await dialog.exchange.load();
  const names = dialog.availableFilters.map(({ name }) => name);
  expect(names).toEqual(["Of 1", "Store, Region", "Product, Department"]);
});

test("a filter has the name that users know, or else its most readable one", async () => {
  const ids = { type: "filterWidget", group: "widget", keyId: "3", dimId: null };
  const nameOf = async (filter: object) => {
    const { dialog } = await openHeader(undefined, [{ ...ids, ...filter }]);
    return dialog.availableFilters.map(({ name }) => name);
  };
  const described = { dimId: 1, keyDescription: "Customer", dimensionDescription: "Region" };
  expect(await nameOf({ ...described, keyName: "CUST", dimName: "REG" })).toEqual([
    "Customer, Region",
  ]);
  expect(await nameOf({ keyDescription: "Customer", keyName: null })).toEqual(["Customer"]);
  expect(await nameOf({ name: "Region" })).toEqual(["Region"]);
  expect(await nameOf({})).toEqual(["3"]);
});

test("the header shows the chosen dates and filters, and the dialog opens with them again", async () => {
  const { grid, dialog, save } = await openHeader();
  await dialog.exchange.load();
  dialog.changeConfiguration({
    dateOption: "userDefined",
    userDefinedDateOptionLabel: "This season",
  });
  dialog.changeConfiguration({ filterOption: "auto", prependKeyDimName: true, delimiter: "colon" });
  expect(await save()).toBe(false);
  expect(dialog.isFilterMissing).toBe(true);
  dialog.changeConfiguration({ filterOption: "none" });
  expect(dialog.isFilterMissing).toBe(false);
  dialog.changeConfiguration({ filterOption: "auto" });
  expect(await save()).toBe(false);
  // The last of these filters belongs to the dashboard, not to the widget.
  dialog.selectFilters(dialog.availableFilters.slice(-1));
  expect(dialog.isFilterMissing).toBe(false);
  expect(await save()).toBe(true);
  const { headerMap } = grid.widget.swapGrid.columns;
  expect(headerMap.this?.text).toBe("This season: Department: All");

  const { dateSetupInfos } = grid.widget.context;
  const again = await openHeader(dateSetupInfos[0]?.customHeaderConfiguration);
  await again.dialog.exchange.load();
  expect(again.dialog.selectedFilters.map(({ name }) => name)).toEqual(["Product, Department"]);
  expect(again.dialog.configuration).toEqual(dialog.configuration);
});

test("if the server doesn't list the dashboard's filters, the selected filters are still saved", async () => {
  const selectedFilterKeyDims = [
    { keyId: 1, dimId: "1" },
    { keyId: 3, dimId: -1 },
  ];
  const { grid, dialog, saved, save } = await openHeader({
    filterOption: "auto",
    selectedFilterKeyDims,
  });
  grid.server.fail("viewer/api/dashboards/*/filter-dimensions", { status: 404 });
  await dialog.exchange.load();
  expect(dialog.exchange.message).toBeUndefined();
  expect(dialog.selectedFilters.map(({ name }) => name)).toEqual(["Store, Region"]);
  expect(await save()).toBe(true);
  expect(saved).toMatchObject([{ selectedFilterKeyDims }]);
});

test("if the server refuses the settings, they stay in the dialog", async () => {
  const { dialog, save } = await openHeader();
  await dialog.exchange.load();
  const text = "x".repeat(201);
  dialog.changeConfiguration({ dateOption: "userDefined", userDefinedDateOptionLabel: text });
  expect(await save()).toBe(false);
  expect(dialog.exchange.message).toBe("A header has at most 200 letters.");
  expect(dialog.configuration.userDefinedDateOptionLabel).toBe(text);
});
