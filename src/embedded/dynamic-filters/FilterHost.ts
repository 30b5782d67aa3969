import type { JsonObject } from "../../shared/core/json.ts";
import type { Option } from "../controls/choices/Select.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { FilterItem } from "./filterItems.ts";

export interface PriceBasis extends Option {
  readonly id?: unknown;
}

/** A selection of dates, in the page's own format. */
export interface DateSetup extends JsonObject {
  readonly name?: string;
}

/** The host page's dialogs for filters and dates pass the user's choices to this object. */
export interface FilterUpdateProxy {
  applySelections(
    selections: { readonly filterItems?: readonly FilterItem[] },
    onDone?: () => void,
  ): void;
  filtersEqual(one: FilterItem, other: FilterItem): boolean;
  useClientManagedFilters(): boolean;
  setDynamicDateSetup(dateSetup?: DateSetup | null): void;
  /**
   * Adds or replaces the given filters, but removes those without `selected: true`. All other filters stay.
   */
  setFilters(items: readonly FilterItem[]): void;
}

/** The host page's dialog for filters, while it is open. */
export interface OpenFiltersDialog {
  readonly isDestroyed?: boolean;
  setFilterItems?(items: readonly FilterItem[]): void;
}

/**
 * Saves the filter, and calls `onDone` with the result. Returns the server's answer, or false if there was
 * none.
 */
export type SaveFilter = (
  body: object,
  onDone?: (isSaved: boolean, response?: Response, answer?: unknown) => void,
) => Promise<unknown>;

/** What the host page provides for a dynamic filter. */
export interface FilterHost {
  /** In the server's format. Missing for a new filter. */
  readonly existingDynamicFilter?: JsonObject | null;
  readonly availableCubeOptions?: readonly Option<unknown>[];
  readonly cubeId?: unknown;
  readonly equivs?: readonly PriceBasis[];
  readonly dateSetupId?: unknown;
  /** Missing for a filter of the whole dashboard. */
  readonly widgetId?: WidgetId | null;
  readonly dashboardId?: unknown;
  readonly autoApply?: boolean;
  readonly existingWidgetFiltersList?: readonly FilterItem[];
  readonly existingDashboardFiltersList?: readonly FilterItem[];
  readonly useDashboardFilters?: boolean;
  readonly applyDafToDynamicFilters?: boolean;
  readonly isTrendWidget?: boolean;
  /** The dynamic filter itself, as it appears in `existingWidgetFiltersList`. */
  readonly existingDynamicFilterNodeItem?: FilterItem;
  openFilters?(
    items: readonly FilterItem[],
    proxy: FilterUpdateProxy,
    cubeId: unknown,
  ): OpenFiltersDialog | undefined;
  editDate?(dateSetups: readonly DateSetup[], proxy: FilterUpdateProxy): unknown;
  closeView(): void;
  /** Asks the user for a name, and calls `save`. */
  onSaveDynamicFilterButtonClick?(body: object, save: SaveFilter): void;
  onAdvancedOptionsVisibilityStateChanged?(isShown: boolean): void;
}
