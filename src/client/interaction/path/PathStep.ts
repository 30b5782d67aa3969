import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { FilterToSearch, WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";

/** What the menu of a step offers. */
export interface PathCommand {
  readonly id: string;
  readonly text: string;
  /** What the server is asked for. Undefined where there is nothing to do it with. */
  readonly update?: () => WidgetUpdate | undefined | Promise<WidgetUpdate | undefined>;
  /** Leads to the members, of one of the widget's filters if it is given. */
  readonly search?: { readonly filter?: FilterToSearch };
  /** Leads to what the widget is grouped by. Where these are given, they are to choose from. */
  readonly groups?: { readonly bys?: readonly JsonObject[] };
  /** Asks first, which of these. */
  readonly choices?: readonly PathCommand[];
}

/** One step on the way to what a widget shows. */
export interface PathStep {
  readonly id: string;
  readonly text: string;
  readonly className: string;
  /** What it is grouped by now. */
  readonly isCurrent?: boolean;
  /** It begins with what matters most, and lists names. */
  readonly canShorten?: boolean;
  readonly tooltip?: string | undefined;
  /** Stands between this step and the one before. */
  readonly separator: string;
  /** Without any, the step is only text. */
  readonly commands: readonly PathCommand[];
}

/** The steps may concern several widgets, so the request names none. */
export const ofAllWidgets = { widgetId: undefined };

/** Leads to the groups of the widget; `bys` are to choose from, in place of what it has. */
export function viewBy(texts: Texts, bys?: readonly JsonObject[]): PathCommand {
  return { id: "viewBy", text: texts.ADVANCED_VIEWER_MENU_VIEW_BY, groups: bys ? { bys } : {} };
}

export function hasPath({ kind, properties }: Widget): boolean {
  return kind !== "button" && properties?.disableBreadcrumbPath !== true;
}

export type DescribePath = (widget: Widget, host: WidgetHost) => readonly PathStep[];
