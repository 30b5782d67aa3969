import type { ComponentType } from "react";
import type { Widget } from "./Widget.ts";
import type { WidgetHost } from "./WidgetHost.ts";

export interface WidgetContentProps {
  readonly widget: Widget;
  readonly host: WidgetHost;
}

/**
 * The views for the contents of widgets, by widget type in lower case. There are two more: `grid` for all
 * widgets in grid mode, and `viewerPath` for the drill path above each content. Features add their views when
 * the app starts, so that dashboards don't depend on them.
 */
export type WidgetViews = { readonly [type: string]: ComponentType<WidgetContentProps> };
