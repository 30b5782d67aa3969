import type { ComponentType } from "react";
import type { Widget } from "./Widget.ts";
import type { WidgetHost } from "./WidgetHost.ts";

export interface WidgetContentProps {
  readonly widget: Widget;
  readonly host: WidgetHost;
}

/**
 * The views for the contents of widgets, by widget type in lower case. There are three more: `grid` for all
 * widgets in grid mode, `customView` for pages that designers have written, and `viewerPath` for the drill
 * path above each content. `app/widgetViews.tsx` lists them, so that dashboards don't depend on features.
 */
export type WidgetViews = { readonly [type: string]: ComponentType<WidgetContentProps> };
