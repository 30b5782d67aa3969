import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { FilterToSearch, WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";

/** An item in the menu of a step. */
export interface PathCommand {
  readonly id: string;
  readonly text: string;
  /** Returns the change for the server, or undefined if there is nothing to change. */
  readonly update?: () => WidgetUpdate | undefined | Promise<WidgetUpdate | undefined>;
  /** Opens a search for members. With `filter`, it finds those of one of the widget's filters. */
  readonly search?: { readonly filter?: FilterToSearch };
  /**
   * Opens the dialog that changes the widget's groups. With `bys`, it offers these instead of the widget's
   * own.
   */
  readonly groups?: { readonly bys?: readonly JsonObject[] };
  /** When the user taps this command, the menu shows these commands instead. */
  readonly choices?: readonly PathCommand[];
}

/** One part of the path above a widget, such as a filter or a member that the user has drilled into. */
export interface PathStep {
  readonly id: string;
  readonly text: string;
  readonly className: string;
  /** This step is the current grouping of the widget. */
  readonly isCurrent?: boolean;
  /** The text is a list of names, whose end can be cut off. */
  readonly canShorten?: boolean;
  readonly tooltip?: string | undefined;
  /** The character between this step and the previous one. */
  readonly separator: string;
  /** Without commands, the step is plain text. */
  readonly commands: readonly PathCommand[];
}

/** For changes that can affect several widgets. The request must then not name a single one. */
export const ofAllWidgets = { widgetId: undefined };

/**
 * The command that opens the dialog for the widget's groups. With `bys`, it offers these instead of the
 * widget's own.
 */
export function viewByCommand(texts: Texts, bys?: readonly JsonObject[]): PathCommand {
  return { id: "viewBy", text: texts.ADVANCED_VIEWER_MENU_VIEW_BY, groups: bys ? { bys } : {} };
}

export function hasPath({ kind, properties }: Widget): boolean {
  return kind !== "button" && properties?.disableBreadcrumbPath !== true;
}

export type DescribePath = (widget: Widget, host: WidgetHost) => readonly PathStep[];
