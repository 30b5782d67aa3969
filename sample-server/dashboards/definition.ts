import type { DateChoice } from "../company/calendar.ts";
import type { DimensionId } from "../company/dimensions.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import type { FixedLayout } from "./layouts.ts";
import type { WidgetParameters } from "./parameters.ts";

/** What stands on a dashboard. */
export interface DashboardContent {
  readonly widgets: readonly WidgetDefinition[];
  readonly layout: FixedLayout | "dl";
  /** The widgets of each slot of a fixed layout, in order. */
  readonly slots: readonly (readonly number[])[];
  /** By which dimensions the whole dashboard can be filtered. */
  readonly filters?: readonly DimensionId[];
  /** Those of them that users may take off the dashboard. */
  readonly removableFilters?: readonly DimensionId[];
  /** Filters with the same heading stand below it together. */
  readonly filterHeadings?: Readonly<Partial<Record<DimensionId, string>>>;
  /** Its filters and their members come as from a server that has grown old. */
  readonly hasUntidyFilters?: boolean;
  readonly header?: string;
  readonly background?: string;
  /** One of the uploaded pictures. */
  readonly backgroundImage?: string;
  /** With this text the server refuses to open it. */
  readonly errorMessage?: string;
  readonly isExploring?: boolean;
  /** What had been done to the widgets when the dashboard was saved or spawned. */
  readonly parameters?: WidgetParameters;
  /** The year at whose prices everything was shown then, and the dates. */
  readonly savedPrices?: number | undefined;
  readonly savedDates?: DateChoice | undefined;
}
