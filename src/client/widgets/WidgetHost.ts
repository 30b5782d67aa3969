import type { Events } from "../../shared/core/Events.ts";
import type { JsonObject } from "../../shared/core/json.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { Messages } from "../../shared/ui/Messages.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/session/LoginResponse.ts";
import type { User } from "../connection/User.ts";
import type { ReadPlace } from "../data-grid/ReadPlaces.ts";
import type { DateRanges } from "./DateRanges.ts";
import type { Filter, WholeFilter } from "./Filter.ts";
import type { MapSelection, MarkedPlace } from "./MapSelection.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { TappedMember } from "./TappedMember.ts";
import type { Widget } from "./Widget.ts";
import type { ParameterChange, Values, WidgetParameters } from "./WidgetParameters.ts";

/** Where a panel about something is to open. */
export type Anchor =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** The values at the edges of a box. */
export interface SelectedArea {
  readonly xMin: number;
  readonly xMax: number;
  readonly yMin: number;
  readonly yMax: number;
}

export interface FilterToSearch {
  /** One of the widget's `filters`. */
  readonly item: JsonObject;
  /** Its members are only looked at. */
  readonly isReadOnly: boolean;
}

export type WidgetEvents = {
  /** The header of a widget was tapped. */
  widgettap: [widget: Widget, anchor: Anchor];
  /** A member was tapped: a point or a label of a chart, a row of a grid. */
  membertap: [widget: Widget, member: TappedMember, anchor: Anchor];
  /** Members of the widget are looked for, or those of one of its filters. */
  membersearch: [widget: Widget, anchor: Anchor, filter?: FilterToSearch];
  /** What the widget is grouped by is to be changed; `bys` are to choose from, if they are given. */
  groupbytap: [widget: Widget, anchor: Anchor, bys?: readonly JsonObject[]];
  /** The header of a grid's column was tapped that has a menu. */
  headertap: [widget: Widget, column: JsonObject, anchor: Anchor];
  /** Dates were marked on a chart, or a mark was taken away. */
  dateselection: [widget: Widget];
  /** Places were marked on the map of a widget. */
  mapselection: [widget: Widget, selection: MapSelection, anchor: MarkedPlace];
  /** A box was drawn around points that two measures place. */
  areaselection: [widget: Widget, area: SelectedArea];
  /**
   * A row was chosen or is so no longer: one of several that something is to be done with, or the
   * one that the server leads to. The grid's `selection.isMultiple` tells them apart.
   */
  gridrowselected: [widget: Widget, row: JsonObject, isSelected: boolean];
};

/** What the user wants of a widget. The parameters change at once, and back if it is refused. */
export interface WidgetUpdate extends ParameterChange {
  /** What the request says beside the widget's id and all parameters. */
  readonly fields?: RequestFields;
  /** The server keeps what the fields change. No later request says it again. */
  readonly isKept?: boolean;
  /** What the fields have to say for the server to keep what it has, if the user gives the change up. */
  readonly undo?: RequestFields | undefined;
  readonly merge?: MergeOptions;
  /** Parameters that this request carries and no later one. */
  readonly once?: Values;
  /** What the filters of the dashboard become by it. */
  readonly filters?: readonly Filter[];
  /** Those of its filters in which the server is to choose others. Only the answer tells whom. */
  readonly chosenAnew?: readonly Filter[];
  /** The answer is to be about all members, whatever the dashboard's filters select. */
  readonly skipFilters?: boolean;
}

/** What the user can't do with widgets for the time being. */
export interface Disabled {
  readonly drilling?: true;
  readonly search?: true;
  readonly dateChange?: true;
  readonly gridView?: true;
  readonly chartView?: true;
  /** Marking dates, or points in a box. */
  readonly chartSelection?: true;
}

export interface DashboardPreferences {
  readonly dashboardBackgroundColor?: unknown;
  readonly dashboardBackgroundImage?: unknown;
  readonly breakpointConfigs?: unknown;
  readonly layoutMode?: string;
  /** Advanced viewers may do no more than others. */
  readonly enableAdvancedViewerLimits?: boolean;
  /** How members of these dimensions are named: by their codes, their names or both. */
  readonly hostCodeDisplayOption?: string;
  readonly hostCodeDisplayDimensions?: readonly JsonObject[];
}

/** The state of a widget's content, apart from the view that draws it. */
type ContentState<State> = new (widget: Widget, host: WidgetHost) => State;

/** What the content of a widget may use of the dashboard that it stands in. */
export interface WidgetHost {
  readonly texts: Texts;
  /** The language in which numbers and dates are written: "de". */
  readonly locale: string;
  readonly messages: Messages;
  readonly features: Features;
  readonly user: User;
  /** The address of the dashboard server, below which uploaded pictures lie. */
  readonly baseUrl: string;
  /** The palettes that the server sent at sign-in. */
  readonly colorPalettes: readonly ColorPalette[];
  /** The series colours of the server's style settings. */
  readonly seriesColors: readonly string[] | undefined;
  /** What the pages of custom views find loaded, by its addresses. */
  readonly customViewScripts: readonly string[];
  readonly dateRanges: DateRanges;
  readonly parameters: WidgetParameters;
  /** Where the lists of grids were left, if going back is to find them there. */
  readonly gridPlaces?: Map<string, ReadPlace>;
  /** All widgets of the dashboard. */
  readonly widgets: readonly Widget[];
  /** The filters of the whole dashboard. */
  readonly filters: readonly Filter[];
  readonly preferences: DashboardPreferences;
  /** Nothing can be asked of the server. */
  readonly isOffline: boolean;
  /** Nothing that the dashboard shows can be changed: it is a copy, or the preview of a layout. */
  readonly isReadOnly: boolean;
  /** A finger moves the whole dashboard, also where it lies on a widget. */
  readonly isPanned?: boolean;
  /** Nothing inside the page scrolls by itself. */
  readonly isHeld?: boolean;
  /** What can't be done with any widget while things are chosen in the dashboard. */
  readonly disabled: Disabled;
  readonly events: Events<WidgetEvents>;
  /** Ends when the dashboard is left. */
  readonly closed: AbortSignal;
  /**
   * The one state of this kind that a widget has. It is made when it is first asked for, and lasts
   * as long as the widget, whatever is shown meanwhile.
   */
  contentOf<State extends object>(widget: Widget, kind: ContentState<State>): State;
  /**
   * Has the server work out the widget anew, and takes over all that it answers, for whatever
   * widget. False after a failure, of which the user then knows.
   */
  update(widget: Widget, update?: WidgetUpdate): Promise<boolean>;
  /**
   * The same filters, of the dashboard or of a widget, with all members that are chosen in them.
   * Undefined if the server does not name all, of which the user then knows.
   */
  findWhole(
    filters: readonly Filter[],
    widget?: Widget,
  ): Promise<readonly WholeFilter[] | undefined>;
  /** Opens the dashboard that an address of the server names, in the client. */
  openDashboard(address: string): void;
  /** Opens an address beside the client, unless it would run something. */
  openPage(address: string): void;
  /** Keeps the present parameters in the history, so that going back finds them. */
  remember(): void;
}
