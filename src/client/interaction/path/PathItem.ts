import type { JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { FilterToSearch, WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";

/** A command in the menu that opens when the user taps an item of the path. */
export interface PathCommand {
  readonly id: string;
  readonly text: string;
  /** Returns the change that the command makes in the widget. Undefined if there is nothing to change. */
  readonly createUpdate?: () => WidgetUpdate | undefined | Promise<WidgetUpdate | undefined>;
  /**
   * Set if the command opens a search for members. Without `filter`, these are the members by which the
   * widget is grouped.
   */
  readonly searchOptions?: { readonly filter?: FilterToSearch };
  /**
   * Set if the command opens the dialog for group-bys. `groupBys` are those that the user can choose there.
   */
  readonly groupByDialogOptions?: { readonly groupBys?: readonly JsonObject[] };
  readonly submenu?: readonly PathCommand[];
}

/** An item of the path above a widget, such as a filter or a member that the user has drilled into. */
export interface PathItem {
  readonly id: string;
  readonly text: string;
  readonly className: string;
  /** Whether this item is the current grouping of the widget. */
  readonly isCurrent?: boolean;
  /** Whether the text is a list of names, whose end can be cut off. */
  readonly canShorten?: boolean;
  readonly tooltip?: string | undefined;
  /** The character between this item and the previous one. */
  readonly separator: string;
  /** If empty, the user can't tap this item. */
  readonly commands: readonly PathCommand[];
}

/**
 * Returns the command that opens the dialog for group-bys. `groupBys` are those that the user can choose
 * there.
 */
export function createGroupByCommand(texts: Texts, groupBys?: readonly JsonObject[]): PathCommand {
  return {
    id: "viewBy",
    text: texts.ADVANCED_VIEWER_MENU_VIEW_BY,
    groupByDialogOptions: groupBys ? { groupBys } : {},
  };
}

export function showsWidgetPath({ kind, properties }: Widget): boolean {
  return kind !== "button" && properties?.disableBreadcrumbPath !== true;
}

export type ListPathItems = (widget: Widget, host: WidgetHost) => readonly PathItem[];
