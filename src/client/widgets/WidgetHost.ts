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
import type { Filter, WholeFilter } from "./Filter.ts";
import type { MapAnchor, MapSelection } from "./MapSelection.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { TappedMember } from "./TappedMember.ts";
import type { Widget } from "./Widget.ts";
import type { ParameterChange, ParameterValues, WidgetParameters } from "./WidgetParameters.ts";

/** Where a panel opens. */
export type Anchor =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** The values at the edges of the selected area. */
export interface SelectedArea {
  readonly xMin: number;
  readonly xMax: number;
  readonly yMin: number;
  readonly yMax: number;
}

export interface FilterToSearch {
  /** One of the widget's `filters`. */
  readonly item: JsonObject;
  /** The members can be viewed, but not chosen. */
  readonly isReadOnly: boolean;
}

export type WidgetEvents = {
  /** The user tapped the header of a widget. */
  widgettap: [widget: Widget, anchor: Anchor];
  /** The user tapped a member: a point or a label of a chart, or a row of a grid. */
  membertap: [widget: Widget, member: TappedMember, anchor: Anchor];
  /** The user searches the members of the widget, or those of one of its filters. */
  membersearch: [widget: Widget, anchor: Anchor, filter?: FilterToSearch];
  /** The user wants to change the grouping. `bys` are the options, if given. */
  groupbytap: [widget: Widget, anchor: Anchor, bys?: readonly JsonObject[]];
  /** The user tapped the header of a grid's column that has a menu. */
  headertap: [widget: Widget, column: JsonObject, anchor: Anchor];
  /** The user marked dates on a chart, or removed a mark. */
  dateselection: [widget: Widget];
  /** The user marked an area on a map. */
  mapselection: [widget: Widget, selection: MapSelection, anchor: MapAnchor];
  /** The user drew a box around points of a scattergram. */
  areaselection: [widget: Widget, area: SelectedArea];
  /**
   * A row was selected or deselected. With the grid's `selection.isMultiple`, the user selects rows for an
   * action. Otherwise, it is the row that the server leads to.
   */
  gridrowselected: [widget: Widget, row: JsonObject, isSelected: boolean];
};

/** A change of a widget. Its parameters apply at once, and are reverted if the server refuses it. */
export interface WidgetUpdate extends ParameterChange {
  /** Sent in addition to the widget's id and all parameters. */
  readonly fields?: RequestFields;
  /** The server stores what the fields change, so later requests don't send it again. */
  readonly isKept?: boolean;
  /** Replaces the fields to restore what the server has stored, if the user cancels. */
  readonly undo?: RequestFields | undefined;
  readonly merge?: MergeOptions;
  /** Parameters for this request only. */
  readonly once?: ParameterValues;
  /** The filters of the dashboard after the change. */
  readonly filters?: readonly Filter[];
  /** Filters whose members the server will choose. They are only known from its answer. */
  readonly filtersChosenByServer?: readonly Filter[];
  /** Requests the figures of all members, regardless of the dashboard's filters. */
  readonly skipFilters?: boolean;
}

/** What the user can't do with widgets at the moment. */
export interface DisabledActions {
  readonly drilling?: true;
  readonly search?: true;
  readonly dateChange?: true;
  readonly gridView?: true;
  readonly chartView?: true;
  /** Selecting dates, or points in a box. */
  readonly chartSelection?: true;
}

export interface DashboardPreferences {
  readonly dashboardBackgroundColor?: unknown;
  readonly dashboardBackgroundImage?: unknown;
  readonly breakpointConfigs?: unknown;
  readonly layoutMode?: string;
  /** Advanced viewers have no more rights than others. */
  readonly enableAdvancedViewerLimits?: boolean;
  /** How members of these dimensions are shown: by code, by name, or both. */
  readonly hostCodeDisplayOption?: string;
  readonly hostCodeDisplayDimensions?: readonly JsonObject[];
}

/** The class of a content's state, which is separate from the view that draws it. */
type ContentState<State> = new (widget: Widget, host: WidgetHost) => State;

/** What the content of a widget can use of its dashboard. */
export interface WidgetHost {
  readonly texts: Texts;
  /** The language for numbers and dates, such as "de". */
  readonly locale: string;
  readonly messages: Messages;
  readonly features: Features;
  readonly user: User;
  /** The address of the dashboard server. */
  readonly baseUrl: string;
  /** The colour palettes that the server sent at sign-in. */
  readonly colorPalettes: readonly ColorPalette[];
  /** The series colours from the server's style settings. */
  readonly seriesColors: readonly string[] | undefined;
  /** The addresses of the scripts that are loaded into custom views. */
  readonly customViewScripts: readonly string[];
  readonly dateRanges: DateRanges;
  readonly parameters: WidgetParameters;
  /** The scroll positions of grids, which are restored when the user goes back. */
  readonly gridPlaces?: Map<string, SavedScrollPosition>;
  readonly widgets: readonly Widget[];
  /** The filters of the whole dashboard. */
  readonly filters: readonly Filter[];
  readonly preferences: DashboardPreferences;
  /** The dashboard is a copy on the device, so it sends no requests. */
  readonly isOffline: boolean;
  /** Nothing in the dashboard can be changed: it is a copy on the device, or the preview of a layout. */
  readonly isReadOnly: boolean;
  /** A drag scrolls the whole dashboard, even if it starts on a widget. */
  readonly isPanned?: boolean;
  /** The contents of widgets don't scroll. */
  readonly isHeld?: boolean;
  /** What is not possible in any widget while something is selected in the dashboard. */
  readonly disabled: DisabledActions;
  readonly events: EventEmitter<WidgetEvents>;
  /** Aborts when the dashboard closes. */
  readonly closed: AbortSignal;
  /**
   * Returns the widget's state of this class. It is created at the first call and kept as long as the widget.
   */
  contentOf<State extends object>(widget: Widget, kind: ContentState<State>): State;
  /**
   * Sends a change of the widget, and applies the answer to all widgets that it describes. Returns false
   * after a failure, about which the user has been told.
   */
  update(widget: Widget, update?: WidgetUpdate): Promise<boolean>;
  /**
   * Returns the same filters with complete choices. Returns undefined if the server doesn't list all members,
   * about which the user has been told.
   */
  loadWholeFilters(
    filters: readonly Filter[],
    widget?: Widget,
  ): Promise<readonly WholeFilter[] | undefined>;
  /** Opens the dashboard of a server address within the client. */
  openDashboard(address: string): void;
  /** Opens an address outside of the client, unless it would run a script. */
  openPage(address: string): void;
  /** Stores the current parameters in the browser's history, so that going back restores them. */
  saveToHistory(): void;
}
