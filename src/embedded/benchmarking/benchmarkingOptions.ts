const BENCHMARK_TYPES = ["none", "all", "allOthers", "namedCohort"] as const;
const COHORT_OPTIONS = ["nonModified", "includeFilteredMembers", "excludeFilteredMembers"] as const;

export type BenchmarkType = (typeof BENCHMARK_TYPES)[number];
export type CohortOption = (typeof COHORT_OPTIONS)[number];

/** What the members of a filter are compared with. */
interface BenchmarkingOptions {
  readonly benchmarkType: BenchmarkType;
  readonly cohortOption: CohortOption;
  readonly cohortGroupId?: number | string | null;
  readonly cohortGroupName?: string | null;
}

/** A filter of the host page. The dialog only changes its `benchmarkingOptions`. */
export interface BenchmarkedFilter {
  readonly keyId: number | string;
  readonly dimId?: number | string | null;
  readonly name?: string;
  /** Identifies the filter together with `dateSetupId`, because several filters can have the same name. */
  readonly widgetId?: unknown;
  readonly dateSetupId?: unknown;
  benchmarkingOptions?: BenchmarkingOptions | null;
}

export function readBenchmarkingOptions({ benchmarkingOptions }: BenchmarkedFilter) {
  const { benchmarkType, cohortOption, cohortGroupId, cohortGroupName } = benchmarkingOptions ?? {};
  return {
    type: BENCHMARK_TYPES.find((type) => type === benchmarkType) ?? "none",
    cohortOption: COHORT_OPTIONS.find((option) => option === cohortOption) ?? "nonModified",
    group: cohortGroupId == null ? null : { value: cohortGroupId, label: cohortGroupName ?? "" },
  };
}

/**
 * Returns the values that the benchmarking dialog shows. If the page passes a filter with other values, the
 * dialog starts again. The values that the dialog saves come first, in the order of its `draft`.
 */
export function listBenchmarkingValues(filter: BenchmarkedFilter): readonly unknown[] {
  const { type, cohortOption, group } = readBenchmarkingOptions(filter);
  const { keyId, dimId, name, widgetId, dateSetupId } = filter;
  const sourceIds = `${widgetId ?? ""} ${dateSetupId ?? ""}`;
  return [type, group?.value, cohortOption, keyId, dimId, name, sourceIds];
}
