import { afterEach, expect, test, vi } from "vitest";
import { DATA_SET } from "../../../sample-server/dataSets.ts";
import { openGrid } from "../host/viewerFixture.ts";
import { Benchmarking } from "./Benchmarking.ts";
import type { BenchmarkedFilter } from "./benchmarkingOptions.ts";

afterEach(() => vi.unstubAllGlobals());

const STORE = { keyId: 1 };
const saved = {
  benchmarkType: "namedCohort",
  cohortOption: "excludeFilteredMembers",
  cohortGroupId: 12,
  cohortGroupName: "Seaside Stores",
} as const;

async function open(filter: BenchmarkedFilter) {
  const { server } = await openGrid("Sales Overview", "Best-Selling Products", DATA_SET.strict);
  return { server, state: new Benchmarking(filter) };
}

test("the saved cohort group is not lost if the groups fail to load", async () => {
  const filter = { ...STORE, benchmarkingOptions: saved };
  const { server, state } = await open(filter);
  expect(state.applyToFilter().benchmarkingOptions).toEqual(saved);
  server.fail("viewer/api/cohorts", { status: 503 });
  await state.exchange.load();
  expect(state.exchange.canRetry).toBe(true);
  state.selectBenchmarkType("all");
  expect(state.applyToFilter()).toBe(filter);
  expect(filter.benchmarkingOptions).toEqual({ ...saved, benchmarkType: "all" });
});

test("the saved cohort group is not lost if the server doesn't support cohorts", async () => {
  const { server, state } = await open({ ...STORE, benchmarkingOptions: saved });
  server.fail("viewer/api/cohorts", { status: 404 });
  await state.exchange.load();
  expect(state.exchange).toMatchObject({ message: "Not offered", canRetry: false });
  expect(state.applyToFilter().benchmarkingOptions).toEqual(saved);
});

test.each([
  ["the saved group", STORE, "12", "12"],
  ["the saved group, whose id was a number,", STORE, 12, "12"],
  ["the first group in place of a deleted one", STORE, 99, "11"],
  ["no group of an empty list", { keyId: 3, dimId: 1 }, 12, undefined],
])(
  "once the cohort groups have loaded, %s is selected",
  async (_, dimension, cohortGroupId, chosen) => {
    const options = { ...saved, cohortGroupId };
    const { state } = await open({ ...dimension, benchmarkingOptions: options });
    await state.exchange.load();
    expect(state.exchange.message).toBeUndefined();
    expect(state.applyToFilter().benchmarkingOptions?.cohortGroupId).toBe(chosen);
  },
);
