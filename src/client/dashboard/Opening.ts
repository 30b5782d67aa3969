import type { JsonObject } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { ColorPalette } from "../connection/session/LoginResponse.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import type { DashboardState } from "./DashboardState.ts";
import type { Trail } from "./trail.ts";

/** What is known of a dashboard before the server describes it. */
export interface Opening {
  /** The fields by which all requests name the dashboard. */
  readonly names: RequestFields;
  readonly parameters: readonly WidgetParameter[];
  /** What was selected in the filters, as requests carry it. */
  readonly selections?: RequestFields | undefined;
  /** How the user left the widgets; if that is not known, the server tells. */
  readonly states?: readonly WidgetState[] | undefined;
  /** What led to it, where that is more than its id. */
  readonly trail?: Trail | undefined;
  /** The widget that a link has named. */
  readonly inFront?: number | undefined;
  /** The notification that led here. */
  readonly widgetAlert?: JsonObject | undefined;
  /** How its user had left it, which counts before all that. */
  readonly before?: DashboardState | undefined;
  /** It comes from this device, and there is no server to ask about it. */
  readonly copy?: CopySession | undefined;
}

/** What a copy brings along in place of a session. */
export interface CopySession {
  readonly features: Features;
  readonly colorPalettes: readonly ColorPalette[];
  readonly seriesColors: readonly string[] | undefined;
  readonly customViewScripts: readonly string[] | undefined;
  /** When its figures came; earlier clients did not keep that. */
  readonly savedAt: Date | undefined;
  /** The user whose rights its figures follow. */
  readonly savedFor: string | undefined;
  /** Where it is from, unless that is in use. Others may know something else by the same ids. */
  readonly elsewhere: string | undefined;
}
