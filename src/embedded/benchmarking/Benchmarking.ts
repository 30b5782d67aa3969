import { toObjects } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import { readTextOrNumber } from "../../shared/core/readers.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { optionalAddresses, requestIfSupported } from "../host/optionalAddresses.ts";
import { DialogExchange } from "../window/DialogExchange.ts";
import {
  type BenchmarkedFilter,
  type BenchmarkType,
  type CohortOption,
  readBenchmarkingOptions,
} from "./benchmarkingOptions.ts";

type CohortGroup = Option<number | string>;

/** The settings in the benchmarking dialog. The filter only changes when the user saves them. */
export class Benchmarking {
  filter: BenchmarkedFilter;
  readonly exchange = new DialogExchange((signal) => this.#loadCohortGroups(signal));
  type: BenchmarkType;
  cohortOption: CohortOption;
  groups: readonly CohortGroup[] = [];
  /** The selected group. Until `groups` has loaded, this is the saved one. */
  group: CohortGroup | null;

  constructor(filter: BenchmarkedFilter) {
    this.filter = filter;
    const { type, cohortOption, group } = readBenchmarkingOptions(filter);
    this.type = type;
    this.cohortOption = cohortOption;
    this.group = group;
    observeFields(this);
  }

  get isCohortSelectable(): boolean {
    return this.type === "namedCohort";
  }

  selectBenchmarkType(type: BenchmarkType): void {
    this.type = type;
  }

  selectCohortOption(option: CohortOption): void {
    this.cohortOption = option;
  }

  selectCohortGroup(group: CohortGroup): void {
    this.group = group;
  }

  /** Changes and returns the host page's own filter object, not a copy. */
  applyToFilter(): BenchmarkedFilter {
    const { type, cohortOption, group } = this;
    this.filter.benchmarkingOptions = {
      benchmarkType: type,
      cohortOption,
      ...(group && { cohortGroupId: group.value, cohortGroupName: group.label }),
    };
    return this.filter;
  }

  async #loadCohortGroups(signal: AbortSignal): Promise<void> {
    const { keyId, dimId } = this.filter;
    const answer = await requestIfSupported(optionalAddresses.cohorts(keyId, dimId ?? -1), {
      signal,
    });
    this.groups = toObjects(answer).map(({ id, name }) => ({
      value: id as number | string,
      label: readTextOrNumber(name) ?? "",
    }));
    const saved = this.groups.find(({ value }) => String(value) === String(this.group?.value));
    this.group = saved ?? this.groups[0] ?? null;
  }
}
