import type { ComponentType } from "react";
import type { Widget } from "./Widget.ts";
import type { WidgetHost } from "./WidgetHost.ts";

export interface WidgetContentProps {
  readonly widget: Widget;
  readonly host: WidgetHost;
}

/**
 * The content views by widget type in lower case. `grid` shows any widget whose mode is "grid", and
 * `viewerPath` stands above every content: the way that led to it.
 * Features above put theirs in when the app is made, so that a dashboard knows none of them.
 */
export type WidgetViews = { readonly [type: string]: ComponentType<WidgetContentProps> };
