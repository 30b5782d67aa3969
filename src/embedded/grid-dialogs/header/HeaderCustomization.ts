import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList } from "../../../shared/core/readers.ts";
import { extras, requestExtra } from "../../host/extras.ts";
import { settleFailure } from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { getSid } from "../../host/page.ts";
import { Exchange } from "../../window/Exchange.ts";
import { type HeaderConfiguration, readConfiguration } from "./HeaderConfiguration.ts";
import { isSameKeyDim, type NamedKeyDim, readNamedKeyDim } from "./keyDims.ts";

export interface HeaderTarget {
  readonly previousCustomHeaderConfig?: unknown;
  readonly dateSetupIndex: number;
  readonly dateSetupId: unknown;
  /** The filters of the widget. */
  readonly appliedFilters?: readonly JsonObject[] | undefined;
}

/** Where it gives a promise that is rejected, the dialog stays open and says why. */
export type OnSave = (dateSetupIndex: number, configuration: HeaderConfiguration) => unknown;

/** What the header above the columns of some dates says: about the dates, and about filters. */
export class HeaderCustomization {
  readonly exchange = new Exchange((signal) => this.#readDashboardFilters(signal));
  configuration: HeaderConfiguration;
  /** It was to be saved with filters that nobody has chosen. */
  lacksFilters = false;
  readonly #target: HeaderTarget;
  /** By what the whole dashboard can be filtered, now or later. Undefined where nobody tells. */
  dashboardFilters: readonly NamedKeyDim[] | undefined = undefined;

  constructor(target: HeaderTarget) {
    this.#target = target;
    this.configuration = readConfiguration(target.previousCustomHeaderConfig);
    observeFields(this);
  }

  /** What the header can name filters of. */
  get choices(): readonly NamedKeyDim[] {
    const { dashboardFilters = [] } = this;
    const { appliedFilters, dateSetupId } = this.#target;
    const own = appliedFilters?.filter((filter) => isAbout(filter, dateSetupId));
    const all = [...(readList(readNamedKeyDim)(own) ?? []), ...dashboardFilters];
    const isAlike = (one: NamedKeyDim, other: NamedKeyDim) =>
      one.name === other.name || isSameKeyDim(one, other);
    return all.filter((one, index) => all.findIndex((other) => isAlike(one, other)) === index);
  }

  /** In the order in which they were chosen. */
  get selected(): readonly NamedKeyDim[] {
    const { choices } = this;
    return this.configuration.selectedFilterKeyDims.flatMap(
      (keyDim) => choices.find((choice) => isSameKeyDim(choice, keyDim)) ?? [],
    );
  }

  change(change: Partial<HeaderConfiguration>): void {
    this.lacksFilters = false;
    this.configuration = { ...this.configuration, ...change };
  }

  select(chosen: readonly NamedKeyDim[]): void {
    this.change({ selectedFilterKeyDims: chosen.map(({ name: _, ...keyDim }) => keyDim) });
  }

  async save(onSave: OnSave): Promise<boolean> {
    // One that can't be chosen any more is gone.
    if (this.dashboardFilters) this.select(this.selected);
    const { filterOption, selectedFilterKeyDims } = this.configuration;
    if (filterOption === "auto" && selectedFilterKeyDims.length === 0) {
      this.lacksFilters = true;
      return false;
    }
    return this.exchange.save(async () => onSave(this.#target.dateSetupIndex, this.configuration));
  }

  /** They only add to the choice, so the dialog does without them after a failure. */
  async #readDashboardFilters(signal: AbortSignal): Promise<void> {
    try {
      const answer = await requestExtra(extras.filterDimensions(getSid() ?? ""), { signal });
      const keyDims = toList(answer).map((entry) => toObject(entry).keyDimension);
      this.dashboardFilters = readList(readNamedKeyDim)(keyDims) ?? [];
    } catch (failure) {
      settleFailure(failure);
    }
  }
}

/** Filters of other dates don't count for these. */
function isAbout({ type, group, dateSetupId }: JsonObject, wanted: unknown): boolean {
  return type !== "firstBy" && (group !== "date" || isSameId(dateSetupId, wanted));
}
