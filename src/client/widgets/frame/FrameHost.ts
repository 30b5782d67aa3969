import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { DashboardLink } from "../WidgetProperties.ts";

/** The state of the request for a widget that came without data. */
export type LoadState = "loading" | { readonly failure: string };

/** What the frames around widgets can use of their dashboard. */
export interface FrameHost extends WidgetHost {
  /** Undefined if nothing is loading and nothing has failed. */
  loadStateOf(widget: Widget): LoadState | undefined;
  load(widget: Widget): Promise<void>;
  /** Other dashboards can be opened from here. */
  readonly canOpenLinks: boolean;
  openLink(link: DashboardLink): void;
  /** Shows or hides the list of a widget's links. */
  toggleLinks(widget: Widget): void;
}
