import type { JsonObject } from "../../shared/core/json.ts";
import type { SummarySettings } from "../data-grid/rows/listRows.ts";

/**
 * The display properties of a widget, as the server names them. There are more than these, and their types
 * vary: check the type of an `unknown` one before use.
 */
export interface WidgetProperties extends SummarySettings, ButtonProperties, PlaceProperties {
  readonly mode?: "chart" | "grid" | "other";
  readonly showChartType?: unknown;
  /** The text, page or image of a content widget. */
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

/** The position of a widget in a free layout, and the look of its cell. */
interface PlaceProperties {
  readonly breakpoints?: unknown;
  readonly hideForPhone?: unknown;
  readonly layoutConfig?: unknown;
  readonly showBorder?: unknown;
  /** For tab widgets: each tab has one widget, whose title is the name of the tab. */
  readonly singleWidget?: unknown;
  readonly zIndex?: unknown;
}

/** Settings for the links to other dashboards. */
interface WidgetContentProperties {
  readonly isPinned?: boolean;
  readonly showNavigationLinks?: boolean;
  readonly contentTitle?: string;
  /** Used if the widget has no links of its own. */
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
