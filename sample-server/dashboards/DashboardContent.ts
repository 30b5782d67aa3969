import type { DateChoice } from "../company/calendar.ts";
import type { DimensionId } from "../company/dimensions.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import type { FixedLayout } from "./layouts.ts";
import type { WidgetParameters } from "./widgetParameters.ts";

export interface DashboardContent {
  readonly widgets: readonly WidgetDefinition[];
  readonly layout: FixedLayout | "dl";
  /** The ids of the widgets in each slot of a fixed layout. */
  readonly slots: readonly (readonly number[])[];
  /** The dimensions by which the whole dashboard can be filtered. */
  readonly filters?: readonly DimensionId[];
  readonly removableFilters?: readonly DimensionId[];
  /** Filters with the same title are listed together, below this title. */
  readonly filterGroupTitles?: Readonly<Partial<Record<DimensionId, string>>>;
  /** Filters and members have the flaws of old servers, such as missing names and repeated members. */
  readonly hasUntidyFilters?: boolean;
  readonly header?: string;
  readonly background?: string;
  /** The name of an uploaded image. */
  readonly backgroundImage?: string;
  /** If set, the server refuses to open the dashboard with this message. */
  readonly errorMessage?: string;
  readonly isExploring?: boolean;
  /** The state of the widgets when the dashboard was saved, or when the user started to explore it. */
  readonly parameters?: WidgetParameters;
  /** The year whose prices the whole dashboard used when it was saved. */
  readonly savedPriceYear?: number | undefined;
  readonly savedDates?: DateChoice | undefined;
}
