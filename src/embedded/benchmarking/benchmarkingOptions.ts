const BENCHMARK_TYPES = ["none", "all", "allOthers", "namedCohort"] as const;
const COHORT_OPTIONS = ["nonModified", "includeFilteredMembers", "excludeFilteredMembers"] as const;

export type BenchmarkType = (typeof BENCHMARK_TYPES)[number];
export type CohortOption = (typeof COHORT_OPTIONS)[number];

/** The members with which those of a filter are compared. */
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
  /** Several widgets may have a filter with the same name, and so may several dates of one widget. */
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
 * Returns everything that the dialog shows about a filter. The first values are those that it saves, in the
 * order of its `draft`. They are copies, because the page may modify its own object.
 */
export function listBenchmarkingValues(filter: BenchmarkedFilter): readonly unknown[] {
  const { type, cohortOption, group } = readBenchmarkingOptions(filter);
  const { keyId, dimId, name, widgetId, dateSetupId } = filter;
  const place = `${widgetId ?? ""} ${dateSetupId ?? ""}`;
  return [type, group?.value, cohortOption, keyId, dimId, name, place];
}
