import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { FilterToSearch, WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";

/** An item in the menu of a path step. */
export interface PathCommand {
  readonly id: string;
  readonly text: string;
  /** Returns the change that the command makes, or undefined if there is nothing to change. */
  readonly createUpdate?: () => WidgetUpdate | undefined | Promise<WidgetUpdate | undefined>;
  /**
   * Set if the command opens a search for members. Without `filter`, it searches those by which the widget is
   * grouped.
   */
  readonly searchOptions?: { readonly filter?: FilterToSearch };
  /**
   * Set if the command opens the dialog for the widget's groups. `groupBys` replaces the options in this
   * dialog.
   */
  readonly groupsDialogOptions?: { readonly groupBys?: readonly JsonObject[] };
  readonly submenu?: readonly PathCommand[];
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
  /** If there are no commands, the step is plain text. */
  readonly commands: readonly PathCommand[];
}

/** Fields of requests that can change several widgets. They must not contain the id of a single widget. */
export const withoutWidgetId = { widgetId: undefined };

/**
 * Returns the command that opens the dialog for the widget's groups. `groupBys` replaces the options in this
 * dialog.
 */
export function createViewByCommand(texts: Texts, groupBys?: readonly JsonObject[]): PathCommand {
  return {
    id: "viewBy",
    text: texts.ADVANCED_VIEWER_MENU_VIEW_BY,
    groupsDialogOptions: groupBys ? { groupBys } : {},
  };
}

export function isPathVisible({ kind, properties }: Widget): boolean {
  return kind !== "button" && properties?.disableBreadcrumbPath !== true;
}

export type DescribePath = (widget: Widget, host: WidgetHost) => readonly PathStep[];
