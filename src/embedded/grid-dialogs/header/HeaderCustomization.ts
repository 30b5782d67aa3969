import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList } from "../../../shared/core/readers.ts";
import { getMessageOrRedirect } from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { optionalAddresses, requestIfSupported } from "../../host/optionalAddresses.ts";
import { getSid } from "../../host/page.ts";
import { DialogExchange } from "../../window/DialogExchange.ts";
import { type HeaderConfiguration, readHeaderConfiguration } from "./HeaderConfiguration.ts";
import {
  isSameKeyDimension,
  type NamedKeyDimension,
  readNamedKeyDimension,
} from "./KeyDimension.ts";

export interface HeaderTarget {
  readonly previousCustomHeaderConfig?: unknown;
  readonly dateSetupIndex: number;
  readonly dateSetupId: unknown;
  readonly appliedFilters?: readonly JsonObject[] | undefined;
}

/** May return a promise. If this rejects, the dialog stays open and shows the reason. */
export type OnSave = (dateSetupIndex: number, configuration: HeaderConfiguration) => unknown;

/**
 * The state of the dialog in which users define the header that spans all columns with the same dates. It can
 * contain the dates and the names of filters.
 */
export class HeaderCustomization {
  readonly exchange = new DialogExchange((signal) => this.#loadDashboardFilters(signal));
  configuration: HeaderConfiguration;
  /**
   * Whether the user has tried to save a header that should contain filters, without selecting any filter.
   */
  isFilterMissing = false;
  readonly #target: HeaderTarget;
  /**
   * The dimensions by which the dashboard can be filtered. Undefined until they have loaded, or if the server
   * can't list them.
   */
  dashboardFilters: readonly NamedKeyDimension[] | undefined = undefined;

  constructor(target: HeaderTarget) {
    this.#target = target;
    this.configuration = readHeaderConfiguration(target.previousCustomHeaderConfig);
    observeFields(this);
  }

  /** The filters whose names the header can contain. */
  get availableFilters(): readonly NamedKeyDimension[] {
    const { dashboardFilters = [] } = this;
    const { appliedFilters, dateSetupId } = this.#target;
    const own = appliedFilters?.filter((filter) => appliesToDates(filter, dateSetupId));
    const all = [...(readList(readNamedKeyDimension)(own) ?? []), ...dashboardFilters];
    const isAlike = (one: NamedKeyDimension, other: NamedKeyDimension) =>
      one.name === other.name || isSameKeyDimension(one, other);
    return all.filter((one, index) => all.findIndex((other) => isAlike(one, other)) === index);
  }

  /** In the order in which the user has selected them. */
  get selectedFilters(): readonly NamedKeyDimension[] {
    const { availableFilters } = this;
    return this.configuration.selectedFilterKeyDims.flatMap(
      (keyDim) => availableFilters.find((choice) => isSameKeyDimension(choice, keyDim)) ?? [],
    );
  }

  changeConfiguration(change: Partial<HeaderConfiguration>): void {
    this.isFilterMissing = false;
    this.configuration = { ...this.configuration, ...change };
  }

  selectFilters(filters: readonly NamedKeyDimension[]): void {
    this.changeConfiguration({
      selectedFilterKeyDims: filters.map(({ name: _, ...keyDim }) => keyDim),
    });
  }

  async save(onSave: OnSave): Promise<boolean> {
    // Remove selected filters that the dashboard no longer has.
    if (this.dashboardFilters) this.selectFilters(this.selectedFilters);
    const { filterOption, selectedFilterKeyDims } = this.configuration;
    if (filterOption === "auto" && selectedFilterKeyDims.length === 0) {
      this.isFilterMissing = true;
      return false;
    }
    return this.exchange.save(async () => onSave(this.#target.dateSetupIndex, this.configuration));
  }

  /** If this fails, there is no message, because the dialog can still offer the filters of the widget. */
  async #loadDashboardFilters(signal: AbortSignal): Promise<void> {
    try {
      const answer = await requestIfSupported(optionalAddresses.filterDimensions(getSid() ?? ""), {
        signal,
      });
      const keyDims = toList(answer).map((entry) => toObject(entry).keyDimension);
      this.dashboardFilters = readList(readNamedKeyDimension)(keyDims) ?? [];
    } catch (failure) {
      getMessageOrRedirect(failure);
    }
  }
}

/**
 * Whether the filter affects the columns for these dates. A date filter only affects those of its own dates.
 */
function appliesToDates(
  { type, group, dateSetupId }: JsonObject,
  currentSetupId: unknown,
): boolean {
  return type !== "firstBy" && (group !== "date" || isSameId(dateSetupId, currentSetupId));
}
