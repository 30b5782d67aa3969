import type { JsonObject } from "../../shared/core/json.ts";
import type { SummarySettings } from "../data-grid/rows/listRows.ts";

/**
 * How a widget is displayed. The names come from the server, which also sends other properties. Fields of the
 * type `unknown` may contain anything, so check their values.
 */
export interface WidgetProperties extends SummarySettings, ButtonProperties, GridCellProperties {
  readonly mode?: "chart" | "grid" | "other";
  readonly showChartType?: unknown;
  /** The text, the markup or the image file that the designer has put into the widget. */
  readonly content?: string;
  readonly widgetContent?: WidgetContentProperties;

  readonly chartSeriesType?: string;
  readonly chartSelectMode?: unknown;
  readonly doughnutHoleSize?: unknown;
  readonly dynamicAxisScaling?: unknown;
  readonly enableChartDataLabels?: unknown;
  readonly enableChartNameLabels?: unknown;
  readonly graphOrientation?: unknown;
  readonly hideLegend?: unknown;
  readonly hideXAxis?: unknown;
  readonly hideYAxis?: unknown;
  readonly isSolid?: unknown;
  readonly selectedChartPalette?: unknown;
  readonly showPercent?: unknown;

  readonly columnsGroupedBy?: unknown;
  readonly rowsGroupedBy?: unknown;
  readonly gridPaging?: unknown;
  readonly keyPaging?: unknown;
  readonly disableFocusHighlighting?: unknown;

  readonly customVisualizationModeEnabled?: unknown;
  readonly customVisualizationOptions?: JsonObject;
  readonly customVisualizationTPL?: unknown;

  readonly allowViewerWidgetModeToggling?: unknown;
  readonly disableBreadcrumbPath?: unknown;
  readonly showDateIcon?: unknown;
  readonly showFiltersIcon?: unknown;
  readonly useDateSelector?: unknown;
}

interface ButtonProperties {
  readonly actionType?: unknown;
  readonly appliedFilters?: unknown;
  readonly dashboardPath?: unknown;
  readonly filtersAreApplied?: unknown;

  readonly backgroundColor?: unknown;
  readonly borderColor?: unknown;
  readonly borderShape?: unknown;
  readonly borderSize?: unknown;
  readonly buttonText?: unknown;
  readonly fontFamily?: unknown;
  readonly fontStyle?: unknown;
  readonly fontWeight?: unknown;
  readonly iconFile?: unknown;
  readonly iconHeight?: unknown;
  readonly iconPosition?: unknown;
  readonly iconWidth?: unknown;
  readonly labelColor?: unknown;
  readonly labelSize?: unknown;
}

/** The position of a widget in a free grid, and the look of its cell. */
interface GridCellProperties {
  readonly breakpoints?: unknown;
  readonly hideForPhone?: unknown;
  readonly layoutConfig?: unknown;
  readonly showBorder?: unknown;
  /** For a tab widget: each tab has only one widget, and shows the widget's title as its name. */
  readonly singleWidget?: unknown;
  readonly zIndex?: unknown;
}

/** Settings for the links to other dashboards that a widget shows. */
interface WidgetContentProperties {
  readonly isPinned?: boolean;
  readonly showNavigationLinks?: boolean;
  readonly contentTitle?: string;
  /** Only used if the widget itself has no `dashboardLinks`. */
  readonly dashboardLinks?: readonly DashboardLink[];
}

export interface DashboardLink {
  readonly title?: string;
  readonly name?: string;
  readonly categoryId?: number;
  readonly dashboardId?: string;
  readonly url?: string;
  readonly isInvalid?: boolean;
}
