import type { JsonObject } from "../../shared/core/json.ts";
import type { Option } from "../controls/choices/Select.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import type { FilterItem } from "./filterItems.ts";

export interface Equivalent extends Option {
  readonly id?: unknown;
}

/** Dates as the page describes them. */
export interface DateSetup extends JsonObject {
  readonly name?: string;
}

/** What the page's dialogs for filters and dates report to. */
export interface FilterUpdateProxy {
  applySelections(
    selections: { readonly filterItems?: readonly FilterItem[] },
    onDone?: () => void,
  ): void;
  filtersEqual(one: FilterItem, other: FilterItem): boolean;
  useClientManagedFilters(): boolean;
  setDynamicDateSetup(dateSetup?: DateSetup | null): void;
  /** Of these, it takes over the `selected` ones, and drops the others. */
  setFilters(items: readonly FilterItem[]): void;
}

/** The page's dialog for filters, as long as it is open. */
export interface OpenFiltersDialog {
  readonly isDestroyed?: boolean;
  setFilterItems?(items: readonly FilterItem[]): void;
}

/** Calls back with what became of it, and gives the server's answer, or false. */
export type SaveFilter = (
  body: object,
  onDone?: (isSaved: boolean, response?: Response, answer?: unknown) => void,
) => Promise<unknown>;

/** What the page tells of a dynamic filter that is made or changed, and what it does itself. */
export interface FilterHost {
  /** As the server keeps it. Absent for a new one. */
  readonly existingDynamicFilter?: JsonObject | null;
  readonly availableCubeOptions?: readonly Option<unknown>[];
  readonly cubeId?: unknown;
  readonly equivs?: readonly Equivalent[];
  readonly dateSetupId?: unknown;
  /** Absent for a filter of the whole dashboard. */
  readonly widgetId?: WidgetId | null;
  readonly dashboardId?: unknown;
  readonly autoApply?: boolean;
  readonly existingWidgetFiltersList?: readonly FilterItem[];
  readonly existingDashboardFiltersList?: readonly FilterItem[];
  readonly useDashboardFilters?: boolean;
  readonly applyDafToDynamicFilters?: boolean;
  readonly isTrendWidget?: boolean;
  /** The filter that is changed, as it stands among those of the widget. */
  readonly existingDynamicFilterNodeItem?: FilterItem;
  openFilters?(
    items: readonly FilterItem[],
    proxy: FilterUpdateProxy,
    cubeId: unknown,
  ): OpenFiltersDialog | undefined;
  editDate?(dateSetups: readonly DateSetup[], proxy: FilterUpdateProxy): unknown;
  closeView(): void;
  /** The page asks for a name, and has the filter saved under it. */
  onSaveDynamicFilterButtonClick?(body: object, save: SaveFilter): void;
  onAdvancedOptionsVisibilityStateChanged?(isShown: boolean): void;
}
