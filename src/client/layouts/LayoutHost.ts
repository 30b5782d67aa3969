import type { JsonObject } from "../../shared/core/json.ts";
import type { Interaction } from "../interaction/Interaction.ts";
import type { FrameHost } from "../widgets/frame/FrameHost.ts";

/** What the page around the widgets uses of their dashboard. */
export interface LayoutHost extends FrameHost {
  readonly interaction: Interaction;
  /** The notification that led to this dashboard, with the id of the widget that it is about. */
  readonly widgetAlert: JsonObject | undefined;
}
