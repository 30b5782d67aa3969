import type { DateChoice, DateRange, TimeUnit } from "../company/calendar.ts";
import type { DimensionId } from "../company/dimensions.ts";
import type { MeasureId } from "../company/measures.ts";
import type { ConversionId } from "./conversions.ts";
import type { DataTypeName } from "./dataTypes.ts";
import type { DateSetup } from "./dates/DateSetup.ts";
import type { Columns } from "./grids/columns.ts";
import type { WidgetView } from "./WidgetView.ts";

interface Widget {
  readonly id: number;
  readonly title: string;
  /** Display properties, which clients get unchanged. */
  readonly properties?: Readonly<Record<string, unknown>>;
  /** Links to other dashboards, with their paths in the catalogue. */
  readonly dashboardLinks?: readonly { readonly title: string; readonly path: string }[];
  /** Fields that replace those of the server's usual answer. */
  readonly replacedFields?: Readonly<Record<string, unknown>>;
}

/** A page that a designer has written to show the figures of a widget. */
interface CustomPage {
  readonly name: string;
  readonly write: (view: WidgetView) => string;
}

/** A widget that shows figures of the company, as a chart or a grid. */
export interface DataWidget extends Widget {
  readonly type: DataTypeName;
  readonly measures: readonly [MeasureId, ...MeasureId[]];
  /** All measures in the user's list, including hidden ones, in this order. */
  readonly listedMeasures?: readonly MeasureId[];
  /** The measures that were visible before the widget got a type that shows a single one. */
  readonly measuresBeforeTypeChange?: readonly MeasureId[] | undefined;
  /** The number of the user's steps that `measures` and `listedMeasures` already contain. */
  readonly includedMeasureSteps?: number;
  /** The dimension by which the widget is grouped, followed by the levels for drilling down. */
  readonly by?: readonly DimensionId[];
  /**
   * The name of a collection. As long as the widget is grouped by its first dimension, only the members of
   * this collection count.
   */
  readonly collection?: string;
  /**
   * A second dimension, which divides each member: into parts of stacked columns, or into the inner cells of
   * a cross tab.
   */
  readonly crossBy?: DimensionId;
  /** By default, the year to date. */
  readonly dates?: DateChoice | DateRange;
  /** Further dates with their own figures, for types of widgets that can show several. */
  readonly moreDates?: readonly (DateChoice | DateRange)[];
  /** The dates after the user's changes. */
  readonly dateSetups?: readonly DateSetup[];
  /** All widgets of the dashboard with this property have the same dates. */
  readonly sharesDates?: boolean;
  /** The unit of the time axis, or of the columns in a grid. */
  readonly unit?: TimeUnit;
  /** Compares each figure with that of the same days a year before. */
  readonly isCompared?: boolean;
  readonly members?: Readonly<Partial<Record<DimensionId, readonly string[]>>>;
  /** Dimensions by which users can filter this widget, in addition to those of `members`. */
  readonly filters?: readonly DimensionId[];
  /** Widgets whose focused member this one follows. */
  readonly linkedTo?: readonly number[];
  /** The dates and filters of the whole dashboard don't apply to this widget. */
  readonly ignoresDates?: boolean;
  readonly ignoresFilters?: boolean;
  readonly conversions?: readonly ConversionId[];
  readonly mode?: "grid";
  /** Measures that are drawn differently from the rest of the chart. */
  readonly drawnAs?: Readonly<Partial<Record<MeasureId, "line" | "column" | "area" | "marker">>>;
  /** Fixed limits of the first value axis. */
  readonly axisLimits?: { readonly min?: number; readonly max?: number };
  /** For exception widgets: counts the members of a finer dimension that reach a target. */
  readonly target?: { readonly atLeast: number; readonly counted: DimensionId };
  /** Contains "passed" or "failed" if these members are left out. */
  readonly hiddenExceptions?: readonly string[];
  /** Where the scale of a gauge begins, turns yellow, turns green and ends. */
  readonly scale?: readonly [number, number, number, number];
  readonly grid?: {
    readonly isSwapped?: boolean;
    readonly pinned?: readonly string[];
    readonly pageSize?: number;
    /** The number of rows that are at first visible below an expanded one. */
    readonly maxChildren?: number;
    /** Adds rows that compare the page with all members. */
    readonly hasAllSummaries?: boolean;
    /** The headers have menus for choosing columns. Only for grids that compare two periods. */
    readonly hasMenus?: boolean;
    /** Grids of products have a column with the numbers of the barcodes. */
    readonly hasArticleNumbers?: boolean;
    /** Columns that a user has shown or hidden, by their data index. */
    readonly columns?: Readonly<Record<string, boolean>>;
    /** Columns that the user has expanded, to see the figures from which they are calculated. */
    readonly expanded?: readonly string[];
    /** Applies the user's column settings. */
    readonly arrange?: (columns: Columns, view: WidgetView) => Columns;
  };
  /** This page is shown instead of a chart. Users can still switch to the grid. */
  readonly customPage?: CustomPage;
  /** Draws a small chart for each member of a dimension, row by row. */
  readonly trellis?: {
    readonly by: DimensionId;
    readonly rows: number;
    readonly columns: number;
    readonly hasBorder?: boolean;
  };
  /** If set, the server refuses to calculate this widget, with this message. */
  readonly failure?: string;
}

export interface ContentWidget extends Widget {
  readonly type: "content" | "html" | "image";
  readonly content: string;
}

export interface ButtonWidget extends Widget {
  readonly type: "button";
  readonly navigationUrl?: string;
  readonly dashboardPath?: string;
  /** The dates and members that the button applies to the whole dashboard. */
  readonly dates?: DateChoice;
  readonly members?: Readonly<Partial<Record<DimensionId, readonly string[]>>>;
}

export interface TabWidget extends Widget {
  readonly type: "tabWidget";
  readonly tabs: readonly {
    readonly tabName: string;
    readonly widgets: readonly number[];
    /** The background of the tab. */
    readonly properties?: Readonly<Record<string, unknown>>;
  }[];
}

export type WidgetDefinition = DataWidget | ContentWidget | ButtonWidget | TabWidget;
