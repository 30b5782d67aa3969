import type { JsonObject } from "../../shared/core/json.ts";
import type { SummarySettings } from "../data-grid/rows/listRows.ts";

/**
 * Display properties of a widget, by the server's names for them. It sends more than are read here,
 * and not always with the type that one expects: whoever reads an unknown one looks at that first.
 */
export interface WidgetProperties extends SummarySettings, ButtonProperties, PlaceProperties {
  readonly mode?: "chart" | "grid" | "other";
  readonly showChartType?: unknown;
  /** What somebody wrote for a widget of text. */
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

/** Where a widget stands on a free grid, and how its place looks. */
interface PlaceProperties {
  readonly breakpoints?: unknown;
  readonly hideForPhone?: unknown;
  readonly layoutConfig?: unknown;
  readonly showBorder?: unknown;
  /** Of a tab widget: each tab has one widget, which gives it its name. */
  readonly singleWidget?: unknown;
  readonly zIndex?: unknown;
}

/** How the links to other dashboards are shown. */
interface WidgetContentProperties {
  readonly isPinned?: boolean;
  readonly showNavigationLinks?: boolean;
  readonly contentTitle?: string;
  /** The links, if the widget has none of its own. */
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
