import { isObject, type JsonObject, toObject, withoutNulls } from "../../shared/core/json.ts";
import type { MapOf } from "../../shared/core/readers.ts";
import { hasOtherDates, isTold, newsIn } from "./news.ts";
import { Widget, type WidgetContext } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";
import type { WidgetProperties } from "./WidgetProperties.ts";
import { typeOf } from "./widgetTypes.ts";

export interface MergeOptions {
  /** The rows that stand open are the client's: the answer only brings what was missing of them. */
  readonly keepExpansions?: boolean;
  /** The answer leads to a member: the chart stays at the page that it names. */
  readonly isGoto?: boolean;
  /** The answer brings the form that is not on show. Each widget goes on showing its own. */
  readonly useLocalMode?: boolean;
  /** With a complaint beside it, the widget is not what was asked for, and stays as it is. */
  readonly isAllOrNothing?: boolean;
}

type Answer = { [name: string]: unknown };

/** An answer holds its rows in one of these forms; only the first that is there counts. */
const GRIDS = ["grid", "swapGrid", "expandedGrid"];

/** These take each other's place: once one of a pair is told, what was told in the other is over. */
const PAIRS = [
  ["grid", "swapGrid"],
  ["customVisualizationHTML", "customVisualizationMessage"],
];

/** By the mode of a widget, where the figures of its other form stand. */
const OTHER_FORM: MapOf<readonly string[]> = {
  chart: ["grid", "swapGrid"],
  grid: ["chart", "geoData"],
};

const BOTH_FORMS = Object.values(OTHER_FORM).flat();

/** Parts of the context that are never mixed from an old and a new one. */
const WHOLE_IN_CONTEXT = ["selectedFirstBy", "selectedSecondBy", "crossBy", "parameters"];

const EXPANSIONS = ["expandedHostCodes", "expandedMembers"] as const;

/** Makes the record of a widget that the server describes for the first time. */
export function createWidget(answer: JsonObject, parameters: WidgetParameters): Widget {
  const widget = new Widget({ ...answer, chart: withoutSelection(answer.chart) });
  widget.isLoaded = newsIn(answer, widget) === "figures";
  // Until its figures come, a server may only tell how the widget was designed.
  const mode = widget.isLoaded ? undefined : parameters.getWidgetParameter(widget.id, "mode");
  if (mode) widget.properties = { ...widget.properties, mode };
  if (hasDynamicScaling(widget.properties)) widget.forceTickCalculations = true;
  for (const name of EXPANSIONS) {
    if (answer[name]) parameters.updateWidgetParameter(widget.id, name, toList(answer[name]));
  }
  return widget;
}

/** What says where a widget stands and how its place looks. Its successor takes that over. */
const OF_THE_PLACE = [
  "layoutConfig",
  "zIndex",
  "showBorder",
  "hideForPhone",
  "breakpoints",
] as const;

/**
 * Takes an answer over into a widget's record, or into that of its successor if it has become one of
 * another type. Gives the record that counts from now on.
 */
export function takeAnswer(
  widget: Widget,
  answer: JsonObject,
  parameters: WidgetParameters,
  options?: MergeOptions,
): Widget {
  if (answer.type && answer.type !== widget.type) {
    const properties = {
      ...placeIn(widget.properties ?? {}),
      ...withoutNulls(toObject(answer.properties)),
    };
    return createWidget({ ...answer, properties }, parameters);
  }
  mergeAnswer(widget, answer, parameters, options);
  return widget;
}

function placeIn(properties: WidgetProperties): WidgetProperties {
  const kept = OF_THE_PLACE.filter((name) => name in properties);
  return Object.fromEntries(kept.map((name) => [name, properties[name]]));
}

/** What the answer does not mention stays. */
export function mergeAnswer(
  widget: Widget,
  given: JsonObject,
  parameters: WidgetParameters,
  options: MergeOptions = {},
): void {
  const answer = withoutNulls(given);
  const grid = GRIDS.find((name) => isTold(answer, name));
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
    ...listEnded(told),
    ...listOver(widget, told, options),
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
  widget.merge({ ...taken, ...uncover(widget, answer, options) });
}

/**
 * What an answer ends without a word of it. Whether those that a widget is about are several may end so, too
 * (strict: `silent`).
 */
function listEnded(told: Answer): Answer {
  const names = PAIRS.filter((pair) => pair.some((name) => told[name] !== undefined)).flat();
  if (told.memberList) names.push("isFocusControlledByAnyCollection");
  return Object.fromEntries(names.map((name) => [name, undefined]));
}

/**
 * Once a widget shows other dates than before, its other form has yet to be worked out for them. A server that
 * has just got newer figures need not say so.
 */
function listOver(
  { tooltipData }: Widget,
  told: Answer,
  { keepExpansions, useLocalMode }: MergeOptions,
): Answer {
  const isShown = BOTH_FORMS.some((form) => told[form]) && !keepExpansions && !useLocalMode;
  if (!isShown || !hasOtherDates(tooltipData, told.tooltipData)) return {};
  return Object.fromEntries(BOTH_FORMS.map((form) => [form, undefined]));
}

/** A message stands in place of data until an answer brings some, or word that it is over. */
function messageAfter(widget: Widget, answer: JsonObject, options: MergeOptions): unknown {
  return newsIn(answer, widget, options) === "name" ? widget.message : answer.message;
}

/** What is said in place of the form that is not on show covers nothing, but that form has no figures. */
function uncover(widget: Widget, answer: Answer, { useLocalMode }: MergeOptions): Answer {
  const { isLoaded, message, properties } = widget;
  const hidden = OTHER_FORM[properties?.mode ?? ""];
  if (!useLocalMode || !answer.message || !isLoaded || !hidden) return {};
  return { message, ...Object.fromEntries(hidden.map((name) => [name, answer[name]])) };
}

function toList(value: unknown): readonly unknown[] | undefined {
  return Array.isArray(value) ? value : undefined;
}

/** The page of a chart that was chosen for one member does not outlive the next answer. */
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

/** A setting that is not sent is off. Only buttons are told what has changed of them. */
function mergeProperties(widget: Widget, answer: Answer, options: MergeOptions): WidgetProperties {
  const { chartDirty, kind, properties: current = {} } = widget;
  const given: WidgetProperties = withoutNulls(toObject(answer.properties));
  // A server that says nothing of stale charts (strict: `leaveOutAge`) does not know which mode the
  // user has chosen.
  const knowsMode =
    !options.useLocalMode &&
    ((answer.chartDirty ?? chartDirty) !== undefined || given.mode === "other");
  // A map may come without a mode as long as it shows as one (strict: `leaveOutMode`).
  const usual = options.useLocalMode && typeOf(widget).isMap ? "chart" : undefined;
  const { mode = usual, widgetContent: { isPinned } = {} } = current;
  return {
    ...(kind === "button" ? { ...current, filtersAreApplied: false } : placeIn(current)),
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
  // Beside single rows, null may stand for all that nothing is said of (strict: `hasNulls`).
  const given = keepExpansions ? withoutNulls(told) : told;
  const whole = WHOLE_IN_CONTEXT.filter((name) => given[name] !== undefined);
  // With what a widget is grouped by, servers need not say that it is no key list (strict: `silent`).
  const isPlain = given.selectedFirstBy !== undefined && !given.keyList;
  return {
    ...mergeDeep(current, given),
    ...(isPlain && { keyList: undefined }),
    ...Object.fromEntries(whole.map((name) => [name, given[name]])),
  };
}

/** Objects are mixed name by name; all else, lists too, is replaced. */
function mergeDeep(current: JsonObject, given: JsonObject): JsonObject {
  const merged = Object.entries(given).map(([name, value]) => {
    const before = Object.hasOwn(current, name) ? current[name] : undefined;
    return [name, isObject(before) && isObject(value) ? mergeDeep(before, value) : value];
  });
  return { ...current, ...Object.fromEntries(merged) };
}
