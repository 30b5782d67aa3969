import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { filterItemStep } from "../drill/steps.ts";
import { clearFiltersUpdate, clearPathUpdate } from "./clearWidget.ts";
import { createFilterFormatter } from "./memberNames.ts";
import {
  type DescribePath,
  ofAllWidgets,
  type PathCommand,
  type PathStep,
  viewByCommand,
} from "./PathStep.ts";

/**
 * The groups of filters, in their order in the path. `separator` is the character between the filters of one
 * group.
 */
const GROUPS = [
  { group: "workspace", className: "filter-item workspace-filter-item", separator: "●" },
  { group: "widget", className: "filter-item widget-filter-item", separator: "┃" },
  { group: "widgetLinking", className: "filter-item widget-linking-filter-item", separator: "●" },
  { group: "breadcrumb", className: "filter-item breadcrumb-item", separator: "❯" },
];
const BETWEEN_GROUPS = "‖";

/**
 * Returns the path of a widget: its filters, the members that the user has drilled into, and its grouping.
 * For servers with the feature `newBreadcrumb`.
 */
export const describeBreadcrumb: DescribePath = (widget, host) => {
  const shown = (widget.filters ?? []).filter(
    ({ showInBreadcrumb, type }) => showInBreadcrumb && type !== "customGroup",
  );
  const nameOf = createFilterFormatter(widget, host);
  const textOf = (item: JsonObject) =>
    String((item.type === "firstBy" && item.expandedDisplayText) || nameOf(item)).trim();
  return GROUPS.flatMap(({ group, className, separator }) =>
    shown
      .filter((item) => item.group === group)
      .map((item) => ({ item, text: textOf(item) }))
      .filter(({ text }) => text !== "")
      .map(({ item, text }, index): PathStep => {
        const isCurrent = item.type === "firstBy";
        const canShorten = toList(item.members).length > 1;
        return {
          id: `${group}${index + 1}`,
          text: canShorten ? addNonBreakingSpaces(text, item) : text,
          canShorten,
          className: isCurrent ? "filter-item firstby-item" : className,
          isCurrent,
          tooltip: typeof item.tooltip === "string" ? item.tooltip : undefined,
          separator: index === 0 ? BETWEEN_GROUPS : separator,
          commands: commandsOf(widget, host, item),
        };
      }),
  );
};

/** Joins a word such as "Not" with the name after it. Otherwise, a narrow path would show only "Not". */
function addNonBreakingSpaces(text: string, { isExclude, members }: JsonObject): string {
  const [first] = toList<JsonObject>(members);
  const start = isExclude === true ? text.indexOf(String(first?.name ?? "")) : 0;
  return start > 0 ? text.slice(0, start).replaceAll(" ", "\u00a0") + text.slice(start) : text;
}

/** Returns the commands in the order in which the server lists the permissions. */
function commandsOf(widget: Widget, host: WidgetHost, item: JsonObject): readonly PathCommand[] {
  const { texts } = host;
  if (item.type === "firstBy") return [viewByCommand(texts)];
  if (item.group === "widgetLinking") return [];
  const change = (action: Parameters<typeof filterItemStep>[0]) => () => ({
    downLevel: filterItemStep(action, item),
    fields: ofAllWidgets,
  });
  const search = (isReadOnly: boolean) => ({ filter: { item, isReadOnly } });
  const known = new Map<string, Omit<PathCommand, "id">>([
    ["canView", { text: texts.IDS_MENU_VIEW, search: search(true) }],
    ["edit", { text: texts.IDS_MENU_EDIT, search: search(false) }],
    ["clearFilters", { text: texts.CLEAR_FILTERS, update: () => clearFiltersUpdate(widget, host) }],
    [
      "clearPath",
      {
        text: texts.ADVANCED_VIEWER_MENU_CLEAR_PATH,
        update: () => clearPathUpdate(widget, host),
      },
    ],
    ["remove", { text: texts.IDS_BTN_REMOVE_R, update: change("removefilteritem") }],
    [
      "uplevelToHere",
      { text: texts.ADVANCED_VIEWER_MENU_FOCUS_ON, update: change("upleveltofilteritem") },
    ],
  ]);
  const permissions = toObject(item.permissions);
  // The editor also shows the members, so it replaces the command to view them.
  if (permissions.edit === true) known.delete("canView");
  return Object.entries(permissions).flatMap(([id, isAllowed]) => {
    const command = isAllowed === true && known.get(id);
    return command ? [{ id, ...command }] : [];
  });
}
