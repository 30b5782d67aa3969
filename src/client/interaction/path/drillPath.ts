import { isObject, type JsonObject, toObjects } from "../../../shared/core/json.ts";
import { readList } from "../../../shared/core/readers.ts";
import { type KeyDimension, readKeyDimension } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import {
  clearAllSteps,
  clearMemberStep,
  drillAndRegroupSteps,
  upLevelStepTo,
} from "../drill/steps.ts";
import {
  type DescribePath,
  ofAllWidgets,
  type PathCommand,
  type PathStep,
  viewByCommand,
} from "./PathStep.ts";

/**
 * Returns the members that the user has drilled into, and the widget's grouping. For servers without the
 * feature `newBreadcrumb`.
 */
export const describeDrillPath: DescribePath = (widget, host) => {
  const { viewerPathItems } = widget.viewerPath ?? {};
  return toObjects(viewerPathItems).flatMap((item, index) => {
    const step = describeItem(widget, host, item);
    return step ? [{ ...step, id: `pathItem${index + 1}`, separator: "|" }] : [];
  });
};

function describeItem(
  widget: Widget,
  host: WidgetHost,
  item: JsonObject,
): Omit<PathStep, "id" | "separator"> | undefined {
  const by = readKeyDimension(item.keyDimension) ?? {};
  if (item.isByPathItem === false) {
    const text = String(item.memberName ?? "");
    return { text, className: "member-item", commands: commandsOfMember(widget, host, item, by) };
  }
  if (item.isByPathItem !== true) return undefined;
  const text = by.displayText ?? "";
  const commands = commandsOfBy(widget, host, item, by);
  return { text, className: "byItem", isCurrent: true, commands };
}

function commandsOfMember(
  widget: Widget,
  host: WidgetHost,
  { menuOptions }: JsonObject,
  by: KeyDimension,
): readonly PathCommand[] {
  const { texts } = host;
  const options = isObject(menuOptions) ? menuOptions : {};
  const focusOn: PathCommand = {
    id: "focusOn",
    text: texts.ADVANCED_VIEWER_MENU_FOCUS_ON,
    update: () => ({ downLevel: upLevelStepTo(by), fields: ofAllWidgets }),
  };
  const clearPath: PathCommand = {
    id: "clearPath",
    text: texts.ADVANCED_VIEWER_MENU_CLEAR_PATH,
    update: () => clearWholePathUpdate(widget, host),
  };
  return [
    ...(options.focusOn ? [focusOn] : []),
    ...(options.clearMember ? [clearMemberCommand("clearMember", texts, by)] : []),
    ...(options.clearPath ? [clearPath] : []),
  ];
}

function commandsOfBy(
  widget: Widget,
  host: WidgetHost,
  item: JsonObject,
  by: KeyDimension,
): readonly PathCommand[] {
  const options = isObject(item.menuOptions) ? item.menuOptions : {};
  const isMarked = widget.isSingleMember || widget.properties?.disableFocusHighlighting !== true;
  const isGrid = widget.properties?.mode === "grid";
  const canChange = isGrid ? options.changeFilterGrid : options.changeFilterChart;
  const { firstByMembersList: bys } = item;
  const groups = viewByCommand(host.texts, Array.isArray(bys) ? bys.filter(isObject) : undefined);
  const canGroup = options.viewBy === true;
  if (!options.clearMember && !canChange) return canGroup ? [groups] : [];
  const changeFilter: PathCommand = {
    id: "changeFilter",
    text: host.texts.ADVANCED_VIEWER_MENU_CHANGE_FILTER,
    search: {},
  };
  return [
    ...(canGroup ? [groups] : []),
    ...(options.drillIntoSelected && isMarked
      ? [drillIntoFocusCommand(widget, host, item, by)]
      : []),
    ...(canChange ? [changeFilter] : []),
    ...(options.clearMember ? [clearMemberCommand("clearByMember", host.texts, by)] : []),
  ];
}

/**
 * Returns the command that drills into the selected members, and groups the result by another key or
 * dimension.
 */
function drillIntoFocusCommand(
  widget: Widget,
  { parameters, texts }: WidgetHost,
  { hostCodes, secondByMembersList }: JsonObject,
  by: KeyDimension,
): PathCommand {
  const isOne = Array.isArray(hostCodes) && hostCodes.length === 1;
  return {
    id: "drillIntoFocus",
    text: isOne
      ? `${texts.ADVANCED_VIEWER_MENU_DRILL_INTO}${by.displayText ?? ""}`
      : texts.ADVANCED_VIEWER_MENU_DRILL_INTO_CHECKED,
    choices: (readList(readKeyDimension)(secondByMembersList) ?? []).map((second, index) => ({
      id: `drillIntoByOptions${index + 1}`,
      text: second.displayText ?? "",
      update: () => {
        const steps = parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
        const drill = drillAndRegroupSteps(widget, steps, second);
        return (
          drill && {
            parameters: { downLevels: drill.downLevels },
            downLevel: drill.added,
            fields: { ...ofAllWidgets, changeBy: "true" },
          }
        );
      },
    })),
  };
}

function clearMemberCommand(id: string, texts: WidgetHost["texts"], by: KeyDimension): PathCommand {
  const update = () => ({ downLevel: clearMemberStep(by), fields: ofAllWidgets });
  return { id, text: texts.ADVANCED_VIEWER_MENU_CLEAR_MEMBER, update };
}

/**
 * Returns the change that leads back to the first level of the widget. It also clears the dashboard's
 * filters, because the answer may not contain them.
 */
function clearWholePathUpdate(widget: Widget, host: WidgetHost): WidgetUpdate {
  const downLevels = clearAllSteps(widget.firstBy ?? {});
  const filters = host.filters.flatMap((each) => (each.collection ? [] : [each.withoutMembers()]));
  return { parameters: { downLevels }, filters, fields: ofAllWidgets, skipFilters: true };
}
