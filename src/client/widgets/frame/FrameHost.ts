import type { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import type { DashboardLink } from "../WidgetProperties.ts";

/** The state of the request for a widget whose data is missing. */
export type LoadState = "loading" | { readonly failure: string };

/** What the frame around a widget can use of the dashboard. */
export interface FrameHost extends WidgetHost {
  /** Undefined if the widget is neither loading nor has failed to load. */
  loadStateOf(widget: Widget): LoadState | undefined;
  reloadFailedWidget(widget: Widget): Promise<void>;
  /** Whether widgets show their links to other dashboards. */
  readonly canOpenLinks: boolean;
  openLink(link: DashboardLink): void;
  /** Shows or hides the widget's list of links. */
  toggleLinks(widget: Widget): void;
}
