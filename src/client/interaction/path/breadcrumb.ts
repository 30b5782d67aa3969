import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { createFilterItemStep } from "../drill/steps.ts";
import { createClearFiltersUpdate, createClearPathUpdate } from "./clearUpdates.ts";
import { createFilterFormatter } from "./createFilterFormatter.ts";
import {
  createGroupByCommand,
  type ListPathItems,
  type PathCommand,
  type PathItem,
} from "./PathItem.ts";

/**
 * The kinds of filters, in the order in which the path shows them. `separator` is the character between two
 * filters of the same kind.
 */
const FILTER_GROUPS = [
  { group: "workspace", className: "filter-item workspace-filter-item", separator: "●" },
  { group: "widget", className: "filter-item widget-filter-item", separator: "┃" },
  { group: "widgetLinking", className: "filter-item widget-linking-filter-item", separator: "●" },
  { group: "breadcrumb", className: "filter-item breadcrumb-item", separator: "❯" },
];
const GROUP_SEPARATOR = "‖";

/**
 * Returns the path above a widget: its filters, the members that the user has drilled into, and its grouping.
 * For servers with the feature `newBreadcrumb`.
 */
export const listBreadcrumbItems: ListPathItems = (widget, host) => {
  const visibleFilters = (widget.filters ?? []).filter(
    ({ showInBreadcrumb, type }) => showInBreadcrumb && type !== "customGroup",
  );
  const formatFilter = createFilterFormatter(widget, host);
  const formatItem = (item: JsonObject) =>
    String((item.type === "firstBy" && item.expandedDisplayText) || formatFilter(item)).trim();
  return FILTER_GROUPS.flatMap(({ group, className, separator }) =>
    visibleFilters
      .filter((item) => item.group === group)
      .map((item) => ({ item, text: formatItem(item) }))
      .filter(({ text }) => text !== "")
      .map(({ item, text }, index): PathItem => {
        const isCurrent = item.type === "firstBy";
        const canShorten = toList(item.members).length > 1;
        return {
          id: `${group}${index + 1}`,
          text: canShorten ? addNonBreakingSpaces(text, item) : text,
          canShorten,
          className: isCurrent ? "filter-item firstby-item" : className,
          isCurrent,
          tooltip: typeof item.tooltip === "string" ? item.tooltip : undefined,
          separator: index === 0 ? GROUP_SEPARATOR : separator,
          commands: createCommands(widget, host, item),
        };
      }),
  );
};

/**
 * Keeps a word such as "Not" on the same line as the name after it. Otherwise, a narrow path would show only
 * "Not".
 */
function addNonBreakingSpaces(text: string, { isExclude, members }: JsonObject): string {
  const [first] = toList<JsonObject>(members);
  const start = isExclude === true ? text.indexOf(String(first?.name ?? "")) : 0;
  return start > 0 ? text.slice(0, start).replaceAll(" ", "\u00a0") + text.slice(start) : text;
}

/** Returns the commands that the server permits for a filter, in the server's order. */
function createCommands(
  widget: Widget,
  host: WidgetHost,
  item: JsonObject,
): readonly PathCommand[] {
  const { texts } = host;
  if (item.type === "firstBy") return [createGroupByCommand(texts)];
  if (item.group === "widgetLinking") return [];
  const createFilterUpdate = (action: Parameters<typeof createFilterItemStep>[0]) => () => ({
    downLevel: createFilterItemStep(action, item),
    affectsOtherWidgets: true,
  });
  const createSearchOptions = (isReadOnly: boolean) => ({ filter: { item, isReadOnly } });
  const commandsByPermission = new Map<string, Omit<PathCommand, "id">>([
    ["canView", { text: texts.IDS_MENU_VIEW, searchOptions: createSearchOptions(true) }],
    ["edit", { text: texts.IDS_MENU_EDIT, searchOptions: createSearchOptions(false) }],
    [
      "clearFilters",
      { text: texts.CLEAR_FILTERS, createUpdate: () => createClearFiltersUpdate(widget, host) },
    ],
    [
      "clearPath",
      {
        text: texts.ADVANCED_VIEWER_MENU_CLEAR_PATH,
        createUpdate: () => createClearPathUpdate(widget, host),
      },
    ],
    [
      "remove",
      { text: texts.IDS_BTN_REMOVE_R, createUpdate: createFilterUpdate("removefilteritem") },
    ],
    [
      "uplevelToHere",
      {
        text: texts.ADVANCED_VIEWER_MENU_FOCUS_ON,
        createUpdate: createFilterUpdate("upleveltofilteritem"),
      },
    ],
  ]);
  const permissions = toObject(item.permissions);
  // The user also sees the members when editing them, so a command to view them isn't needed.
  if (permissions.edit === true) commandsByPermission.delete("canView");
  return Object.entries(permissions).flatMap(([id, isAllowed]) => {
    const command = isAllowed === true && commandsByPermission.get(id);
    return command ? [{ id, ...command }] : [];
  });
}
