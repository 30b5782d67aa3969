import type { JsonObject } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/session/LoginResponse.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import type { DashboardState } from "./DashboardState.ts";
import type { Trail } from "./trail.ts";

/** What the client knows about a dashboard before the server has described it. */
export interface InitialDashboardState {
  /** Identifies the dashboard in all requests: by its id, or by the path or name with which it is opened. */
  readonly identifyingFields: RequestFields;
  readonly parameters: readonly WidgetParameter[];
  /** The selected filters, in the format of requests. */
  readonly filterFields?: RequestFields | undefined;
  /**
   * How each widget looks, for example whether it shows a chart or a grid. If undefined, the server decides.
   */
  readonly widgetStates?: readonly WidgetState[] | undefined;
  /** The requests that create the dashboard again, if opening it by its id is not enough. */
  readonly trail?: Trail | undefined;
  /** The widget to which the user has followed a link. It is shown first. */
  readonly firstWidgetId?: number | undefined;
  /** The alert from which the user has opened the dashboard. */
  readonly widgetAlert?: JsonObject | undefined;
  /** How the user left the dashboard. If set, it takes precedence over all other fields. */
  readonly restoredState?: DashboardState | undefined;
  /** Only set for an offline copy of a dashboard. */
  readonly offlineSession?: OfflineSession | undefined;
}

/** What the offline copy of a dashboard uses in place of the session. It is stored with the copy. */
export interface OfflineSession {
  readonly features: Features;
  readonly colorPalettes: readonly ColorPalette[];
  readonly seriesColors: readonly string[] | undefined;
  readonly customViewScripts: readonly string[] | undefined;
  /** When the figures were loaded. Older versions of the client didn't store this. */
  readonly savedAt: Date | undefined;
  /** The user who was signed in when the copy was saved. The figures depend on this user's rights. */
  readonly userName: string | undefined;
  /**
   * The data set and the server of the copy, as a text for the user. Undefined if they are the current ones.
   */
  readonly otherSource: string | undefined;
}
