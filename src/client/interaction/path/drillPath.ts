import { isObject, type JsonObject, toObjects } from "../../../shared/core/json.ts";
import { readList } from "../../../shared/core/readers.ts";
import { type KeyDimension, readKeyDimension } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import {
  createClearMembersStep,
  createDrillAndRegroupSteps,
  createResetSteps,
  createUpLevelStepTo,
} from "../drill/steps.ts";
import {
  createGroupByCommand,
  type ListPathItems,
  type PathCommand,
  type PathItem,
} from "./PathItem.ts";

/**
 * Returns the path above a widget: the members that the user has drilled into, and its grouping. For servers
 * without the feature `newBreadcrumb`.
 */
export const listDrillPathItems: ListPathItems = (widget, host) => {
  const { viewerPathItems } = widget.viewerPath ?? {};
  return toObjects(viewerPathItems).flatMap((item, index) => {
    const pathItem = createPathItem(widget, host, item);
    return pathItem ? [{ ...pathItem, id: `pathItem${index + 1}`, separator: "|" }] : [];
  });
};

function createPathItem(
  widget: Widget,
  host: WidgetHost,
  item: JsonObject,
): Omit<PathItem, "id" | "separator"> | undefined {
  const keyDimension = readKeyDimension(item.keyDimension) ?? {};
  if (item.isByPathItem === false) {
    const text = String(item.memberName ?? "");
    return {
      text,
      className: "member-item",
      commands: createMemberCommands(widget, host, item, keyDimension),
    };
  }
  if (item.isByPathItem !== true) return undefined;
  const text = keyDimension.displayText ?? "";
  const commands = createGroupingCommands(widget, host, item, keyDimension);
  return { text, className: "byItem", isCurrent: true, commands };
}

function createMemberCommands(
  widget: Widget,
  host: WidgetHost,
  { menuOptions }: JsonObject,
  keyDimension: KeyDimension,
): readonly PathCommand[] {
  const { texts } = host;
  const options = isObject(menuOptions) ? menuOptions : {};
  const focusOn: PathCommand = {
    id: "focusOn",
    text: texts.ADVANCED_VIEWER_MENU_FOCUS_ON,
    createUpdate: () => ({
      downLevel: createUpLevelStepTo(keyDimension),
      affectsOtherWidgets: true,
    }),
  };
  const clearPath: PathCommand = {
    id: "clearPath",
    text: texts.ADVANCED_VIEWER_MENU_CLEAR_PATH,
    createUpdate: () => createClearDrillPathUpdate(widget, host),
  };
  return [
    ...(options.focusOn ? [focusOn] : []),
    ...(options.clearMember ? [createClearMemberCommand("clearMember", texts, keyDimension)] : []),
    ...(options.clearPath ? [clearPath] : []),
  ];
}

function createGroupingCommands(
  widget: Widget,
  host: WidgetHost,
  item: JsonObject,
  groupBy: KeyDimension,
): readonly PathCommand[] {
  const options = isObject(item.menuOptions) ? item.menuOptions : {};
  const isFocusVisible =
    widget.showsSingleMember || widget.properties?.disableFocusHighlighting !== true;
  const isGrid = widget.properties?.mode === "grid";
  const canChangeFilter = isGrid ? options.changeFilterGrid : options.changeFilterChart;
  const { firstByMembersList: groupBys } = item;
  const groupsCommand = createGroupByCommand(
    host.texts,
    Array.isArray(groupBys) ? groupBys.filter(isObject) : undefined,
  );
  const canGroup = options.viewBy === true;
  if (!options.clearMember && !canChangeFilter) return canGroup ? [groupsCommand] : [];
  const changeFilter: PathCommand = {
    id: "changeFilter",
    text: host.texts.ADVANCED_VIEWER_MENU_CHANGE_FILTER,
    searchOptions: {},
  };
  return [
    ...(canGroup ? [groupsCommand] : []),
    ...(options.drillIntoSelected && isFocusVisible
      ? [createDrillIntoFocusCommand(widget, host, item, groupBy)]
      : []),
    ...(canChangeFilter ? [changeFilter] : []),
    ...(options.clearMember
      ? [createClearMemberCommand("clearByMember", host.texts, groupBy)]
      : []),
  ];
}

/**
 * Returns the command that drills into the selected members, and groups the result by another key or
 * dimension.
 */
function createDrillIntoFocusCommand(
  widget: Widget,
  { parameters, texts }: WidgetHost,
  { hostCodes, secondByMembersList }: JsonObject,
  groupBy: KeyDimension,
): PathCommand {
  const isOne = Array.isArray(hostCodes) && hostCodes.length === 1;
  return {
    id: "drillIntoFocus",
    text: isOne
      ? `${texts.ADVANCED_VIEWER_MENU_DRILL_INTO}${groupBy.displayText ?? ""}`
      : texts.ADVANCED_VIEWER_MENU_DRILL_INTO_CHECKED,
    submenu: (readList(readKeyDimension)(secondByMembersList) ?? []).map((newGroupBy, index) => ({
      id: `drillIntoByOptions${index + 1}`,
      text: newGroupBy.displayText ?? "",
      createUpdate: () => {
        const steps = parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
        const drill = createDrillAndRegroupSteps(widget, steps, newGroupBy);
        return (
          drill && {
            parameters: { downLevels: drill.remainingSteps },
            downLevel: drill.newSteps,
            fields: { changeBy: "true" },
            affectsOtherWidgets: true,
          }
        );
      },
    })),
  };
}

function createClearMemberCommand(
  id: string,
  texts: WidgetHost["texts"],
  keyDimension: KeyDimension,
): PathCommand {
  const createUpdate = () => ({
    downLevel: createClearMembersStep(keyDimension),
    affectsOtherWidgets: true,
  });
  return { id, text: texts.ADVANCED_VIEWER_MENU_CLEAR_MEMBER, createUpdate };
}

/**
 * Returns the change that leads back to the first level of the widget. Also removes the members from the
 * dashboard's filters, because the server's answer may not contain the changed filters.
 */
function createClearDrillPathUpdate(widget: Widget, host: WidgetHost): WidgetUpdate {
  const downLevels = createResetSteps(widget.firstBy ?? {});
  const filters = host.filters.flatMap((each) => (each.collection ? [] : [each.withoutMembers()]));
  return { parameters: { downLevels }, filters, affectsOtherWidgets: true, skipFilters: true };
}
