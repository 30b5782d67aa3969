import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { DashboardLink } from "../WidgetProperties.ts";

/** How far the server's data of a widget is that came without any. */
export type LoadState = "loading" | { readonly failure: string };

/** What the frames around the widgets use of their dashboard. */
export interface FrameHost extends WidgetHost {
  /** Undefined while there is nothing to wait for. */
  loadStateOf(widget: Widget): LoadState | undefined;
  load(widget: Widget): Promise<void>;
  /** Other dashboards can be opened from here. */
  readonly canOpenLinks: boolean;
  openLink(link: DashboardLink): void;
  /** Shows or hides the list of a widget's links. */
  toggleLinks(widget: Widget): void;
}
