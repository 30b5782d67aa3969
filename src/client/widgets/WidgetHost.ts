import type { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/session/LoginResponse.ts";
import type { User } from "../connection/User.ts";
import type { SavedScrollPosition } from "../data-grid/SavedScrollPositions.ts";
import type { DateRanges } from "./DateRanges.ts";
import type { CompleteFilter, Filter } from "./Filter.ts";
import type { MapAnchor, MapSelection } from "./MapSelection.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { TappedMember } from "./TappedMember.ts";
import type { Widget } from "./Widget.ts";
import type { ParameterChange, ParameterValues, WidgetParameters } from "./WidgetParameters.ts";

/** The element or area of the page beside which a panel opens. */
export type Anchor =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** An area of a scattergram, in the values of its axes. */
export interface SelectedArea {
  readonly xMin: number;
  readonly xMax: number;
  readonly yMin: number;
  readonly yMax: number;
}

export interface FilterToSearch {
  /** One of the widget's `filters`. */
  readonly item: JsonObject;
  /** The user can see the selected members, but not change them. */
  readonly isReadOnly: boolean;
}

export type WidgetEvents = {
  /** The user tapped the header of a widget. */
  widgettap: [widget: Widget, anchor: Anchor];
  /** The user tapped a member: a point or a label of a chart, or a row of a grid. */
  membertap: [widget: Widget, member: TappedMember, anchor: Anchor];
  /** The user opened the search for the members of the widget, or for those of one of its filters. */
  membersearch: [widget: Widget, anchor: Anchor, filter?: FilterToSearch];
  /**
   * The user wants to select another key and dimension by which the widget groups its figures. `bys` lists
   * the options. By default, the server lists them.
   */
  groupbytap: [widget: Widget, anchor: Anchor, bys?: readonly JsonObject[]];
  /** The user tapped a column header that has a menu. */
  headertap: [widget: Widget, column: JsonObject, anchor: Anchor];
  /** The user marked a range of dates on a chart, or removed a mark. */
  dateselection: [widget: Widget];
  /** The user drew a line around an area of a map. */
  mapselection: [widget: Widget, selection: MapSelection, anchor: MapAnchor];
  /** The user drew a box around points of a scattergram. */
  areaselection: [widget: Widget, area: SelectedArea];
  /**
   * The user selected or deselected a row for an action on several rows. Also fired for the row that is
   * focused when a grid appears.
   */
  gridrowselected: [widget: Widget, row: JsonObject, isSelected: boolean];
};

/** A change of a widget. It applies at once, and is reverted if the server refuses it. */
export interface WidgetUpdate extends ParameterChange {
  /** Further fields for the request, which always contains all parameters. */
  readonly fields?: RequestFields;
  /**
   * The change can affect other widgets, so the answer must describe all visible ones. By default, it only
   * describes the changed widget.
   */
  readonly affectsOtherWidgets?: boolean;
  /** Whether the server stores what `fields` change. If so, later requests don't send it again. */
  readonly isStoredByServer?: boolean;
  /** Sent if the user cancels, to revert what the server has stored. */
  readonly undo?: RequestFields | undefined;
  readonly mergeOptions?: MergeOptions;
  /** Parameters for this request only. */
  readonly oneTimeParameters?: ParameterValues;
  /** The dashboard's filters after the change. */
  readonly filters?: readonly Filter[];
  /**
   * Filters in which the server selects members because of this change. The answer contains these members.
   */
  readonly filtersChosenByServer?: readonly Filter[];
  /** The request ignores the dashboard's filters, and therefore returns the figures of all members. */
  readonly skipFilters?: boolean;
}

/** Actions that are not available at the moment, in any widget. */
export interface DisabledActions {
  readonly drilling?: true;
  readonly search?: true;
  readonly dateChange?: true;
  readonly gridView?: true;
  readonly chartView?: true;
  /** Marking dates on a chart, or points of a scattergram. */
  readonly chartSelection?: true;
}

export interface DashboardPreferences {
  readonly dashboardBackgroundColor?: unknown;
  readonly dashboardBackgroundImage?: unknown;
  readonly breakpointConfigs?: unknown;
  readonly layoutMode?: string;
  /** If true, users who can adapt the dashboard ("advanced viewers") have no more rights than others. */
  readonly enableAdvancedViewerLimits?: boolean;
  /** Whether members of `hostCodeDisplayDimensions` are shown by code, by name, or both. */
  readonly hostCodeDisplayOption?: string;
  readonly hostCodeDisplayDimensions?: readonly JsonObject[];
}

/** The class of the state behind a widget's content. The content's view is a separate component. */
type ContentStateClass<State> = new (widget: Widget, host: WidgetHost) => State;

/** What a widget's content can use of the dashboard that contains it. */
export interface WidgetHost {
  readonly texts: Texts;
  /** For numbers and dates, such as "de". */
  readonly locale: string;
  readonly messages: Messages;
  readonly features: Features;
  readonly user: User;
  readonly baseUrl: string;
  /** The palettes that designers can select for charts, from the sign-in response. */
  readonly colorPalettes: readonly ColorPalette[];
  /** The default colours of chart series, from the server's style settings. */
  readonly seriesColors: readonly string[] | undefined;
  /** The addresses of scripts that designers may use in their custom views. */
  readonly customViewScripts: readonly string[];
  readonly dateRanges: DateRanges;
  readonly parameters: WidgetParameters;
  /** The scroll positions of grids. They are restored when the user goes back to the dashboard. */
  readonly gridScrollPositions?: Map<string, SavedScrollPosition>;
  readonly widgets: readonly Widget[];
  /** The filters that apply to the whole dashboard. */
  readonly filters: readonly Filter[];
  readonly preferences: DashboardPreferences;
  /** The dashboard is an offline copy, so it sends no requests. */
  readonly isOffline: boolean;
  /**
   * The user can't change anything in the dashboard, because it is an offline copy or the preview of a
   * layout.
   */
  readonly isReadOnly: boolean;
  /** A drag scrolls the whole dashboard, even if it starts on a widget. */
  readonly isPanModeOn?: boolean;
  /** Widgets can't be scrolled, only the whole dashboard. */
  readonly blocksInnerScrolling?: boolean;
  /**
   * What users can't do at the moment. For example, they can't drill into any widget while they select rows
   * in one of them.
   */
  readonly disabledActions: DisabledActions;
  readonly events: EventEmitter<WidgetEvents>;
  /** Aborts when the dashboard closes. */
  readonly closed: AbortSignal;
  /**
   * Returns the state of the widget's content. It is created by the first call, and exists as long as the
   * widget.
   */
  contentOf<State extends object>(widget: Widget, stateClass: ContentStateClass<State>): State;
  /**
   * Sends a change of the widget, and applies the answer to all widgets that it describes. Returns false
   * after a failure. The user has then already seen a message.
   */
  update(widget: Widget, update?: WidgetUpdate): Promise<boolean>;
  /**
   * Returns the same filters with all their selected members. Servers may have listed only some of them.
   * Returns undefined after a failure. The user has then already seen a message.
   */
  loadCompleteFilters(
    filters: readonly Filter[],
    widget?: Widget,
  ): Promise<readonly CompleteFilter[] | undefined>;
  /** Opens a link to a dashboard within the client. */
  openDashboard(address: string): void;
  /**
   * Opens an address outside the client, for example in another browser tab. Ignores addresses of scripts.
   */
  openExternalPage(address: string): void;
  /** Stores the current state of the dashboard in the browser's history, so that going back restores it. */
  saveToHistory(): void;
}
