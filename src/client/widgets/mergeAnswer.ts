import { isObject, type JsonObject, toObject, withoutNulls } from "../../shared/core/json.ts";
import type { MapOf } from "../../shared/core/readers.ts";
import { classifyAnswer, hasField, haveDatesChanged } from "./classifyAnswer.ts";
import { Widget, type WidgetContext } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";
import type { WidgetProperties } from "./WidgetProperties.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

export interface MergeOptions {
  /** The answer only contains rows that were missing. The rows that the user has expanded stay expanded. */
  readonly keepExpansions?: boolean;
  /**
   * The user has searched a member. The chart opens the page with this member, whose position is in the
   * answer.
   */
  readonly showsSearchedMember?: boolean;
  /**
   * The answer is about the hidden mode: the grid if the chart is visible, or the reverse. The widget doesn't
   * switch to this mode.
   */
  readonly isForHiddenMode?: boolean;
  /**
   * An answer with an error message changes nothing and counts as a failure, even if it also contains
   * figures.
   */
  readonly treatsMessageAsFailure?: boolean;
}

type AnswerFields = { [name: string]: unknown };

/**
 * An answer contains the grid's rows in one of these fields. If there are several, only the first one counts.
 */
const GRID_FIELDS = ["grid", "swapGrid", "expandedGrid"];

/** The two fields of a pair exclude each other. When the server sends one, the other is no longer valid. */
const EXCLUSIVE_FIELDS = [
  ["grid", "swapGrid"],
  ["customVisualizationHTML", "customVisualizationMessage"],
];

/** For each mode, the fields with the figures of the other mode. */
const FIELDS_OF_OTHER_MODE: MapOf<readonly string[]> = {
  chart: ["grid", "swapGrid"],
  grid: ["chart", "geoData"],
};

const FIELDS_OF_BOTH_MODES = Object.values(FIELDS_OF_OTHER_MODE).flat();

/** The fields of a widget's `context` that an answer replaces as a whole. All other fields are merged. */
const REPLACED_IN_CONTEXT = ["selectedFirstBy", "selectedSecondBy", "crossBy", "parameters"];

const EXPANSION_FIELDS = ["expandedHostCodes", "expandedMembers"] as const;

export function createWidget(answer: JsonObject, parameters: WidgetParameters): Widget {
  const widget = new Widget({ ...answer, chart: withoutSearchedPosition(answer.chart) });
  widget.isLoaded = classifyAnswer(answer, widget) === "figures";
  // Until the figures have loaded, use the mode (chart or grid) that the user has selected. The server may
  // send the designer's.
  const mode = widget.isLoaded ? undefined : parameters.getWidgetParameter(widget.id, "mode");
  if (mode) widget.properties = { ...widget.properties, mode };
  if (hasDynamicScaling(widget.properties)) widget.forceTickCalculations = true;
  for (const name of EXPANSION_FIELDS) {
    if (answer[name]) parameters.updateWidgetParameter(widget.id, name, toList(answer[name]));
  }
  return widget;
}

/** The position of a widget and the look of its cell. They stay when the widget changes its type. */
const LAYOUT_FIELDS = [
  "layoutConfig",
  "zIndex",
  "showBorder",
  "hideForPhone",
  "breakpoints",
] as const;

/** Merges an answer into a widget, and returns the widget. If its type has changed, returns a new one. */
export function applyAnswer(
  widget: Widget,
  answer: JsonObject,
  parameters: WidgetParameters,
  options?: MergeOptions,
): Widget {
  if (answer.type && answer.type !== widget.type) {
    const properties = {
      ...pickLayoutFields(widget.properties ?? {}),
      ...withoutNulls(toObject(answer.properties)),
    };
    return createWidget({ ...answer, properties }, parameters);
  }
  mergeAnswer(widget, answer, parameters, options);
  return widget;
}

function pickLayoutFields(properties: WidgetProperties): WidgetProperties {
  const presentFields = LAYOUT_FIELDS.filter((name) => name in properties);
  return Object.fromEntries(presentFields.map((name) => [name, properties[name]]));
}

/** Applies an answer to the widget. Fields that are missing in the answer stay unchanged. */
export function mergeAnswer(
  widget: Widget,
  answerWithNulls: JsonObject,
  parameters: WidgetParameters,
  options: MergeOptions = {},
): void {
  const answer = withoutNulls(answerWithNulls);
  const grid = GRID_FIELDS.find((name) => hasField(answer, name));
  const ignored: readonly string[] = [
    "id",
    "type",
    ...GRID_FIELDS.filter((name) => name !== grid),
    ...(options.keepExpansions ? EXPANSION_FIELDS : []),
  ];
  const changes: AnswerFields = Object.fromEntries(
    Object.entries(answer).filter(([name]) => !ignored.includes(name)),
  );
  const message = messageAfter(widget, answer, options);
  const merged: AnswerFields = {
    ...clearedFields(changes),
    ...outdatedFields(widget, changes, options),
    ...changes,
    message,
  };

  if ("chart" in merged && !options.showsSearchedMember)
    merged.chart = withoutSearchedPosition(merged.chart);
  if (isObject(merged.properties)) {
    if (hasDynamicScaling(merged.properties)) widget.forceTickCalculations = true;
    merged.properties = mergeProperties(widget, merged, options);
  } else {
    delete merged.properties;
  }
  if (isObject(merged.context)) {
    merged.context = mergeContext(widget.context, merged.context, options);
  }
  for (const name of EXPANSION_FIELDS) {
    if (name in merged) parameters.updateWidgetParameter(widget.id, name, toList(merged[name]));
  }
  widget.merge({ ...merged, ...fieldsOfHiddenMode(widget, answer, options) });
}

/**
 * Returns the fields that are no longer valid after this answer, with the value undefined. A new `memberList`
 * also ends `isFocusControlledByAnyCollection`, because servers may leave that out when it is false (strict:
 * `omittedIfEmpty`).
 */
function clearedFields(changes: AnswerFields): AnswerFields {
  const names = EXCLUSIVE_FIELDS.filter((pair) =>
    pair.some((name) => changes[name] !== undefined),
  ).flat();
  if (changes.memberList) names.push("isFocusControlledByAnyCollection");
  return Object.fromEntries(names.map((name) => [name, undefined]));
}

/**
 * If the dates have changed, returns all fields with figures, with the value undefined. Otherwise, the hidden
 * mode (chart or grid) would keep its old figures, because servers don't always mark them as outdated.
 */
function outdatedFields(
  { tooltipData }: Widget,
  changes: AnswerFields,
  { keepExpansions, isForHiddenMode }: MergeOptions,
): AnswerFields {
  const isShown =
    FIELDS_OF_BOTH_MODES.some((form) => changes[form]) && !keepExpansions && !isForHiddenMode;
  if (!isShown || !haveDatesChanged(tooltipData, changes.tooltipData)) return {};
  return Object.fromEntries(FIELDS_OF_BOTH_MODES.map((form) => [form, undefined]));
}

/**
 * Returns the message that the widget shows instead of figures after this answer. If the answer contains
 * neither figures nor a message, the old message stays.
 */
function messageAfter(widget: Widget, answer: JsonObject, options: MergeOptions): unknown {
  return classifyAnswer(answer, widget, options) === "name" ? widget.message : answer.message;
}

/**
 * A message about the hidden mode doesn't replace the visible figures. It only removes those of the hidden
 * mode.
 */
function fieldsOfHiddenMode(
  widget: Widget,
  answer: AnswerFields,
  { isForHiddenMode }: MergeOptions,
): AnswerFields {
  const { isLoaded, message, properties } = widget;
  const hidden = FIELDS_OF_OTHER_MODE[properties?.mode ?? ""];
  if (!isForHiddenMode || !answer.message || !isLoaded || !hidden) return {};
  return { message, ...Object.fromEntries(hidden.map((name) => [name, answer[name]])) };
}

function toList(value: unknown): readonly unknown[] | undefined {
  return Array.isArray(value) ? value : undefined;
}

/**
 * Removes the position of the member that the user searched, because the chart should page to it only once.
 */
function withoutSearchedPosition(chart: unknown): unknown {
  if (!isObject(chart) || !isObject(chart.widgetInfo) || !isObject(chart.widgetInfo.paging)) {
    return chart;
  }
  const paging = { ...chart.widgetInfo.paging, selectedIndex: -1 };
  return { ...chart, widgetInfo: { ...chart.widgetInfo, paging } };
}

function hasDynamicScaling(properties: object | undefined): boolean {
  return properties !== undefined && "dynamicAxisScaling" in properties;
}

/**
 * Returns the widget's new properties. Settings that are missing in the answer are off. Only buttons keep
 * them, because the server sends only the changed settings of a button.
 */
function mergeProperties(
  widget: Widget,
  answer: AnswerFields,
  options: MergeOptions,
): WidgetProperties {
  const { chartDirty, kind, properties: current = {} } = widget;
  const newProperties: WidgetProperties = withoutNulls(toObject(answer.properties));
  // Whether the server knows which mode (chart or grid) the user has selected. Servers that never send
  // `chartDirty` (strict: `leaveOutDirtyFlags`) don't, so ignore their mode.
  const isServerModeCurrent =
    !options.isForHiddenMode &&
    ((answer.chartDirty ?? chartDirty) !== undefined || newProperties.mode === "other");
  // Servers may leave out the mode of a widget that shows a map (strict: `leaveOutMode`). The mode is then
  // "chart".
  const defaultMode = options.isForHiddenMode && widgetTypeOf(widget).isMap ? "chart" : undefined;
  const { mode = defaultMode, widgetContent: { isPinned } = {} } = current;
  return {
    ...(kind === "button" ? { ...current, filtersAreApplied: false } : pickLayoutFields(current)),
    ...newProperties,
    ...(!options.showsSearchedMember && { disableFocusHighlighting: true }),
    ...(mode && !(isServerModeCurrent && newProperties.mode) && { mode }),
    ...(isPinned !== undefined && { widgetContent: { ...newProperties.widgetContent, isPinned } }),
  };
}

function mergeContext(
  current: WidgetContext | undefined,
  newContext: JsonObject,
  { keepExpansions }: MergeOptions,
): JsonObject {
  if (!current) return newContext;
  // An answer with more rows may contain null for all fields of the context that it leaves out (strict:
  // `hasNulls`). These fields stay unchanged.
  const changes = keepExpansions ? withoutNulls(newContext) : newContext;
  const replacedNames = REPLACED_IN_CONTEXT.filter((name) => changes[name] !== undefined);
  // If an answer changes the grouping and has no `keyList`, the widget no longer shows the members of a key
  // (strict: `omittedIfEmpty`).
  const endsKeyList = changes.selectedFirstBy !== undefined && !changes.keyList;
  return {
    ...mergeDeep(current, changes),
    ...(endsKeyList && { keyList: undefined }),
    ...Object.fromEntries(replacedNames.map((name) => [name, changes[name]])),
  };
}

/** Merges objects recursively. Everything else, including lists, is replaced. */
function mergeDeep(current: JsonObject, changes: JsonObject): JsonObject {
  const merged = Object.entries(changes).map(([name, value]) => {
    const before = Object.hasOwn(current, name) ? current[name] : undefined;
    return [name, isObject(before) && isObject(value) ? mergeDeep(before, value) : value];
  });
  return { ...current, ...Object.fromEntries(merged) };
}
