import type { DateChoice, DateRange, TimeUnit } from "../company/calendar.ts";
import type { DimensionId } from "../company/dimensions.ts";
import type { MeasureId } from "../company/measures.ts";
import type { ConversionId } from "./conversions.ts";
import type { DataTypeName } from "./dataTypes.ts";
import type { DateSetup } from "./dates/DateSetup.ts";
import type { Columns } from "./grids/columns.ts";
import type { WidgetView } from "./view.ts";

interface Widget {
  readonly id: number;
  readonly title: string;
  /** Display properties that go to the client as they are. */
  readonly properties?: Readonly<Record<string, unknown>>;
  /** Dashboards that tell more, by their paths in the catalogue. */
  readonly dashboardLinks?: readonly { readonly title: string; readonly path: string }[];
  /** Takes the place of what the server would answer otherwise. */
  readonly answer?: Readonly<Record<string, unknown>>;
}

/** A page that a designer wrote for the figures of one widget. */
interface CustomPage {
  readonly name: string;
  readonly write: (view: WidgetView) => string;
}

/** A widget that shows figures of the company, as a chart or a grid. */
export interface DataWidget extends Widget {
  readonly type: DataTypeName;
  readonly measures: readonly [MeasureId, ...MeasureId[]];
  /** All that a user has in the list of measures, the hidden ones too, in order. */
  readonly listedMeasures?: readonly MeasureId[];
  /** Those that showed before the widget became one with room for a single measure. */
  readonly measuresBefore?: readonly MeasureId[] | undefined;
  /** How many of the user's steps these lists know already. */
  readonly measureSteps?: number;
  /** What it is grouped by, followed by the levels that drilling down leads to. */
  readonly by?: readonly DimensionId[];
  /** By its name, a collection whose members alone count as long as the widget is grouped by the first. */
  readonly collection?: string;
  /** A second breakdown of each member: stacked columns, the inner cells of a cross tab. */
  readonly crossBy?: DimensionId;
  /** The year to date, if nothing else is said. */
  readonly dates?: DateChoice | DateRange;
  /** Further dates, each with figures of its own. For widgets that know of several. */
  readonly moreDates?: readonly (DateChoice | DateRange)[];
  /** What a user has made of these dates. */
  readonly dateSetups?: readonly DateSetup[];
  /** Has the same dates as all others of the dashboard that say so. */
  readonly sharesDates?: boolean;
  /** Steps of a time axis, or the columns of a grid. */
  readonly unit?: TimeUnit;
  /** Shows the same days of the year before beside each figure. */
  readonly isCompared?: boolean;
  readonly members?: Readonly<Partial<Record<DimensionId, readonly string[]>>>;
  /** By what a user can filter this widget alone, beside `members`. */
  readonly filters?: readonly DimensionId[];
  /** Widgets whose focused members this one is about. */
  readonly linkedTo?: readonly number[];
  /** What is set for the whole dashboard does not count here. */
  readonly ignoresDates?: boolean;
  readonly ignoresFilters?: boolean;
  readonly conversions?: readonly ConversionId[];
  readonly mode?: "grid";
  /** How a measure is drawn that differs from the chart's own form. */
  readonly drawnAs?: Readonly<Partial<Record<MeasureId, "line" | "column" | "area" | "marker">>>;
  /** Fixed limits of the first value axis. */
  readonly limits?: { readonly min?: number; readonly max?: number };
  /** An exception widget counts which members of a finer dimension reach a target. */
  readonly target?: { readonly atLeast: number; readonly counted: DimensionId };
  /** Whether those who pass or fail are left out. */
  readonly hiddenExceptions?: readonly string[];
  /** Where the scale of a gauge begins, turns yellow, turns green and ends. */
  readonly scale?: readonly [number, number, number, number];
  readonly grid?: {
    readonly isSwapped?: boolean;
    readonly pinned?: readonly string[];
    readonly pageSize?: number;
    /** So many of those below an expanded member come at first. */
    readonly mostChildren?: number;
    /** Adds rows that compare the page with all members. */
    readonly hasAllSummaries?: boolean;
    /** The headers offer what else can be shown. For grids that compare two periods. */
    readonly hasMenus?: boolean;
    /** Products have a column with what stands on them for scanners. */
    readonly hasArticleNumbers?: boolean;
    /** By data index, columns that a user has switched on or off. */
    readonly columns?: Readonly<Record<string, boolean>>;
    /** Measures that are followed by what they are worked out from. */
    readonly expanded?: readonly string[];
    /** Changes its columns as a user wants them. */
    readonly arrange?: (columns: Columns, view: WidgetView) => Columns;
  };
  /** The page that draws it in place of a chart. Its other face is a grid. */
  readonly page?: CustomPage;
  /** Draws a small chart for each member of a dimension, line by line. */
  readonly trellis?: {
    readonly by: DimensionId;
    readonly rows: number;
    readonly columns: number;
    readonly hasBorder?: boolean;
  };
  /** The text with which the server refuses to compute this widget. */
  readonly failure?: string;
}

export interface ContentWidget extends Widget {
  readonly type: "content" | "html" | "image";
  readonly content: string;
}

export interface ButtonWidget extends Widget {
  readonly type: "button";
  readonly navigationUrl?: string;
  /** The dashboard to which it leads, by its path in the catalogue. */
  readonly opens?: string;
  /** What the button applies to the whole dashboard. */
  readonly dates?: DateChoice;
  readonly members?: Readonly<Partial<Record<DimensionId, readonly string[]>>>;
}

export interface TabWidget extends Widget {
  readonly type: "tabWidget";
  readonly tabs: readonly {
    readonly tabName: string;
    readonly widgets: readonly number[];
    /** Its background. */
    readonly properties?: Readonly<Record<string, unknown>>;
  }[];
}

export type WidgetDefinition = DataWidget | ContentWidget | ButtonWidget | TabWidget;
