import { isObject, type JsonObject, toObject, withoutNulls } from "../../shared/core/json.ts";
import type { MapOf } from "../../shared/core/readers.ts";
import { classifyAnswer, hasField, haveDatesChanged } from "./news.ts";
import { Widget, type WidgetContext } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";
import type { WidgetProperties } from "./WidgetProperties.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

export interface MergeOptions {
  /** The answer only contains rows that were missing. The rows that the user has expanded stay expanded. */
  readonly keepExpansions?: boolean;
  /** The user searched a member. The chart stays on the page of the answer, which contains this member. */
  readonly isGoto?: boolean;
  /** The answer is about the mode that is not visible, chart or grid. The widget doesn't switch to it. */
  readonly useLocalMode?: boolean;
  /**
   * An answer with an error message changes nothing and counts as a failure, even if it also contains
   * figures.
   */
  readonly isAllOrNothing?: boolean;
}

type Answer = { [name: string]: unknown };

/**
 * An answer contains the grid's rows in one of these fields. If there are several, only the first one counts.
 */
const GRIDS = ["grid", "swapGrid", "expandedGrid"];

/** The fields of a pair exclude each other: when one is sent, the other no longer applies. */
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

/** Parts of the context that are replaced as a whole, not merged. */
const REPLACED_IN_CONTEXT = ["selectedFirstBy", "selectedSecondBy", "crossBy", "parameters"];

const EXPANSIONS = ["expandedHostCodes", "expandedMembers"] as const;

export function createWidget(answer: JsonObject, parameters: WidgetParameters): Widget {
  const widget = new Widget({ ...answer, chart: withoutSelection(answer.chart) });
  widget.isLoaded = classifyAnswer(answer, widget) === "figures";
  // Before the figures have loaded, the server may send the designer's mode, not the user's.
  const mode = widget.isLoaded ? undefined : parameters.getWidgetParameter(widget.id, "mode");
  if (mode) widget.properties = { ...widget.properties, mode };
  if (hasDynamicScaling(widget.properties)) widget.forceTickCalculations = true;
  for (const name of EXPANSIONS) {
    if (answer[name]) parameters.updateWidgetParameter(widget.id, name, toList(answer[name]));
  }
  return widget;
}

/** The position of a widget and the look of its cell. They stay when the widget changes its type. */
const PLACE_FIELDS = [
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
      ...pickPlaceFields(widget.properties ?? {}),
      ...withoutNulls(toObject(answer.properties)),
    };
    return createWidget({ ...answer, properties }, parameters);
  }
  mergeAnswer(widget, answer, parameters, options);
  return widget;
}

function pickPlaceFields(properties: WidgetProperties): WidgetProperties {
  const kept = PLACE_FIELDS.filter((name) => name in properties);
  return Object.fromEntries(kept.map((name) => [name, properties[name]]));
}

/** Fields that are missing in the answer stay unchanged. */
export function mergeAnswer(
  widget: Widget,
  given: JsonObject,
  parameters: WidgetParameters,
  options: MergeOptions = {},
): void {
  const answer = withoutNulls(given);
  const grid = GRIDS.find((name) => hasField(answer, name));
  const ignored: readonly string[] = [
    "id",
    "type",
    ...GRIDS.filter((name) => name !== grid),
    ...(options.keepExpansions ? EXPANSIONS : []),
  ];
  const told: Answer = Object.fromEntries(
    Object.entries(answer).filter(([name]) => !ignored.includes(name)),
  );
  const message = messageAfter(widget, answer, options);
  const taken: Answer = {
    ...clearedFields(told),
    ...outdatedFields(widget, told, options),
    ...told,
    message,
  };

  if ("chart" in taken && !options.isGoto) taken.chart = withoutSelection(taken.chart);
  if (isObject(taken.properties)) {
    if (hasDynamicScaling(taken.properties)) widget.forceTickCalculations = true;
    taken.properties = mergeProperties(widget, taken, options);
  } else {
    delete taken.properties;
  }
  if (isObject(taken.context)) {
    taken.context = mergeContext(widget.context, taken.context, options);
  }
  for (const name of EXPANSIONS) {
    if (name in taken) parameters.updateWidgetParameter(widget.id, name, toList(taken[name]));
  }
  widget.merge({ ...taken, ...fieldsOfHiddenMode(widget, answer, options) });
}

/**
 * Returns fields that no longer apply after this answer, with the value undefined. A server may leave out
 * `isFocusControlledByAnyCollection` if it is false. It then sends a new `memberList` (strict: `silent`).
 */
function clearedFields(told: Answer): Answer {
  const names = EXCLUSIVE_FIELDS.filter((pair) =>
    pair.some((name) => told[name] !== undefined),
  ).flat();
  if (told.memberList) names.push("isFocusControlledByAnyCollection");
  return Object.fromEntries(names.map((name) => [name, undefined]));
}

/**
 * If the dates have changed, the figures of the hidden mode are outdated, although the server doesn't always
 * say so. Returns these fields with the value undefined.
 */
function outdatedFields(
  { tooltipData }: Widget,
  told: Answer,
  { keepExpansions, useLocalMode }: MergeOptions,
): Answer {
  const isShown =
    FIELDS_OF_BOTH_MODES.some((form) => told[form]) && !keepExpansions && !useLocalMode;
  if (!isShown || !haveDatesChanged(tooltipData, told.tooltipData)) return {};
  return Object.fromEntries(FIELDS_OF_BOTH_MODES.map((form) => [form, undefined]));
}

/** A message replaces the figures until an answer contains new figures, or clears the message. */
function messageAfter(widget: Widget, answer: JsonObject, options: MergeOptions): unknown {
  return classifyAnswer(answer, widget, options) === "name" ? widget.message : answer.message;
}

/**
 * A message about the hidden mode doesn't replace the visible figures. It only removes those of the hidden
 * mode.
 */
function fieldsOfHiddenMode(
  widget: Widget,
  answer: Answer,
  { useLocalMode }: MergeOptions,
): Answer {
  const { isLoaded, message, properties } = widget;
  const hidden = FIELDS_OF_OTHER_MODE[properties?.mode ?? ""];
  if (!useLocalMode || !answer.message || !isLoaded || !hidden) return {};
  return { message, ...Object.fromEntries(hidden.map((name) => [name, answer[name]])) };
}

function toList(value: unknown): readonly unknown[] | undefined {
  return Array.isArray(value) ? value : undefined;
}

/**
 * Removes the position of the member that the user searched, because the chart should page to it only once.
 */
function withoutSelection(chart: unknown): unknown {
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
 * Settings that are missing in the answer are off. For buttons, the server only sends settings that have
 * changed.
 */
function mergeProperties(widget: Widget, answer: Answer, options: MergeOptions): WidgetProperties {
  const { chartDirty, kind, properties: current = {} } = widget;
  const given: WidgetProperties = withoutNulls(toObject(answer.properties));
  // Servers that never send `chartDirty` (strict: `leaveOutAge`) don't know which mode the user has selected,
  // so ignore the mode that they send.
  const knowsMode =
    !options.useLocalMode &&
    ((answer.chartDirty ?? chartDirty) !== undefined || given.mode === "other");
  // Servers may leave out the mode of a widget that shows a map (strict: `leaveOutMode`).
  const usual = options.useLocalMode && widgetTypeOf(widget).isMap ? "chart" : undefined;
  const { mode = usual, widgetContent: { isPinned } = {} } = current;
  return {
    ...(kind === "button" ? { ...current, filtersAreApplied: false } : pickPlaceFields(current)),
    ...given,
    ...(!options.isGoto && { disableFocusHighlighting: true }),
    ...(mode && !(knowsMode && given.mode) && { mode }),
    ...(isPinned !== undefined && { widgetContent: { ...given.widgetContent, isPinned } }),
  };
}

function mergeContext(
  current: WidgetContext | undefined,
  told: JsonObject,
  { keepExpansions }: MergeOptions,
): JsonObject {
  if (!current) return told;
  // An answer with more rows may contain null for all parts of the context that it leaves out (strict:
  // `hasNulls`).
  const given = keepExpansions ? withoutNulls(told) : told;
  const whole = REPLACED_IN_CONTEXT.filter((name) => given[name] !== undefined);
  // After a change of the grouping, servers may leave out `keyList` if the widget no longer shows the members
  // of a key (strict: `silent`).
  const isPlain = given.selectedFirstBy !== undefined && !given.keyList;
  return {
    ...mergeDeep(current, given),
    ...(isPlain && { keyList: undefined }),
    ...Object.fromEntries(whole.map((name) => [name, given[name]])),
  };
}

/** Merges objects recursively. Everything else, including lists, is replaced. */
function mergeDeep(current: JsonObject, given: JsonObject): JsonObject {
  const merged = Object.entries(given).map(([name, value]) => {
    const before = Object.hasOwn(current, name) ? current[name] : undefined;
    return [name, isObject(before) && isObject(value) ? mergeDeep(before, value) : value];
  });
  return { ...current, ...Object.fromEntries(merged) };
}
