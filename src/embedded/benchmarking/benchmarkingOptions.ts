const BENCHMARK_TYPES = ["none", "all", "allOthers", "namedCohort"] as const;
const COHORT_OPTIONS = ["nonModified", "includeFilteredMembers", "excludeFilteredMembers"] as const;

export type BenchmarkType = (typeof BENCHMARK_TYPES)[number];
export type CohortOption = (typeof COHORT_OPTIONS)[number];

/** With whom the members of a filter are compared. */
interface BenchmarkingOptions {
  readonly benchmarkType: BenchmarkType;
  readonly cohortOption: CohortOption;
  readonly cohortGroupId?: number | string | null;
  readonly cohortGroupName?: string | null;
}

/** One of the page's filters, of which a dialog changes this field alone. */
export interface BenchmarkedFilter {
  readonly keyId: number | string;
  readonly dimId?: number | string | null;
  readonly name?: string;
  /** Each widget may have a filter of this name, and each of its dates. */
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
 * All that a filter tells the dialog, beginning with what that saves. The page's object may change
 * between two drawings.
 */
export function describeBenchmarked(filter: BenchmarkedFilter): readonly unknown[] {
  const { type, cohortOption, group } = readBenchmarkingOptions(filter);
  const { keyId, dimId, name, widgetId, dateSetupId } = filter;
  const place = `${widgetId ?? ""} ${dateSetupId ?? ""}`;
  return [type, group?.value, cohortOption, keyId, dimId, name, place];
}
