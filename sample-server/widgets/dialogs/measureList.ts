import { MEASURES, type MeasureId } from "../../company/measures.ts";
import { DATA_TYPES } from "../dataTypes.ts";
import { getSetupName } from "../dates/DateSetup.ts";
import type { DataWidget } from "../definition.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";
import type { WidgetView } from "../WidgetView.ts";

const MEASURE_IDS = Object.keys(MEASURES) as MeasureId[];
const EXCEPTION_TYPES = ["passed", "failed"] as const;
const GROUP_ID = 1;

/** The measures in a widget's list, and those that are visible. */
interface MeasureList {
  readonly listed: readonly MeasureId[];
  readonly shown: readonly MeasureId[];
  /** Contains "passed" or "failed" if an exception widget leaves out these members. */
  readonly hiddenExceptions: readonly string[];
}

function getMeasureList({
  hiddenExceptions = [],
  listedMeasures = [],
  measures,
}: DataWidget): MeasureList {
  // Users may also have added measures elsewhere, for example in the menu of a grid.
  const listed = [...new Set([...listedMeasures, ...measures])];
  return { listed, shown: measures, hiddenExceptions };
}

/** Returns the widget with the measures that the user has selected in its steps. */
export function applyMeasures(widget: DataWidget, parameter: Fields): DataWidget {
  const steps = toList(parameter.downLevels)
    .map(toFields)
    .slice(widget.includedMeasureSteps ?? 0);
  const changedList = steps
    .filter(({ measures }) => Array.isArray(measures))
    .reduce(
      (list, { measures }) => changeList(widget, list, toList(measures)),
      getMeasureList(widget),
    );
  const list = hideMeasures(widget, changedList, toList(parameter.viewerMeasures).map(toFields));
  const { listed, shown, hiddenExceptions } = list;
  const [first, ...more] = shown;
  const isEmpty = !first || hiddenExceptions.length === EXCEPTION_TYPES.length;
  if (isEmpty) return { ...widget, failure: "A widget needs at least one measure." };
  const changed = first === widget.measures[0] ? widget : dropSettingsOfMeasure(widget, first);
  return { ...changed, listedMeasures: listed, measures: [first, ...more], hiddenExceptions };
}

/**
 * Removes the scale, which belongs to the previous measure. A gauge also gets a new title, because nothing
 * else names its measure.
 */
function dropSettingsOfMeasure(widget: DataWidget, measure: MeasureId): DataWidget {
  const { scale, ...others } = widget;
  return widget.type === "gauge" ? { ...others, title: MEASURES[measure].name } : others;
}

/** Stores the result of the steps about measures in the widget, so that other changes can follow. */
export function storeMeasureSteps(widget: DataWidget, parameter: Fields): DataWidget {
  const includedMeasureSteps = toList(parameter.downLevels).length;
  return { ...applyMeasures(widget, parameter), includedMeasureSteps };
}

/** Applies a list of measures that a client has sent. Unknown measures are dropped. */
function changeList(
  widget: DataWidget,
  before: MeasureList,
  entries: readonly unknown[],
  newVisible?: MeasureId,
): MeasureList {
  const sentEntries = entries.map(toFields);
  const listed = findListedMeasures(sentEntries);
  const shown = listed.filter((id) => isMeasureShown(sentEntries, id, before.shown.includes(id)));
  const exceptions = sentEntries.filter(({ type }) => type === "exception");
  const hidden = exceptions.filter(({ isHidden }) => isHidden === true);
  return {
    listed,
    shown: limitToType(widget, shown, newVisible),
    // Clients leave out the exceptions if the change is about measures.
    hiddenExceptions:
      exceptions.length > 0
        ? hidden.map(({ exceptionType }) => String(exceptionType))
        : before.hiddenExceptions,
  };
}

/**
 * All dates of a widget show the same measures. If one is removed from the group of some dates, it is removed
 * from all groups.
 */
function findListedMeasures(sentEntries: readonly Fields[]): readonly MeasureId[] {
  const groups = sentEntries.filter(({ type }) => type === "group").length;
  const isComplete = (id: MeasureId) => {
    const entries = sentEntries.filter((entry) => findMeasure(entry) === id);
    // A new measure doesn't belong to a group yet.
    return entries.length >= groups || entries.some(({ groupId }) => (groupId ?? null) === null);
  };
  return [...new Set(sentEntries.flatMap((entry) => findMeasure(entry) ?? []))].filter(isComplete);
}

/** If a measure is hidden or shown in one group, this applies to all groups. */
function isMeasureShown(allEntries: readonly Fields[], id: MeasureId, wasShown: boolean): boolean {
  const entries = allEntries.filter((entry) => findMeasure(entry) === id);
  return entries.some(({ isHidden }) => (isHidden !== true) !== wasShown) ? !wasShown : wasShown;
}

/**
 * Without `mobileSupportsSettingMeasures`, clients can only hide and show measures. The one that was shown
 * last is at the end.
 */
function hideMeasures(
  widget: DataWidget,
  list: MeasureList,
  choices: readonly Fields[],
): MeasureList {
  if (choices.length === 0) return list;
  const idOf = ({ id }: Fields) => findMeasure({ measureId: id });
  const hidden = choices.filter(({ isVisible }) => isVisible === false).map(idOf);
  const shown = list.listed.filter((id) => !hidden.includes(id));
  const last = choices.filter(({ isVisible }) => isVisible === true).map(idOf);
  return { ...list, shown: limitToType(widget, shown, last.at(-1)) };
}

/**
 * Adapts the measures after a change of the widget's type. If the new type shows a single measure, the others
 * stay in the list, but hidden. The next type that can show several makes them visible again.
 */
export function fitMeasuresToType(widget: DataWidget): DataWidget {
  const { listedMeasures, measures, measuresBeforeTypeChange = measures, type } = widget;
  const [shown] = measures;
  if (DATA_TYPES[type].hasOneMeasure) {
    const listed = listedMeasures ?? measures;
    return { ...widget, listedMeasures: listed, measures: [shown], measuresBeforeTypeChange };
  }
  // If the user has since selected another measure or removed some, keep that.
  const isSame = measures.length === 1 && measuresBeforeTypeChange.includes(shown);
  const [first = shown, ...more] = isSame
    ? measuresBeforeTypeChange.filter((id) => listedMeasures?.includes(id) ?? true)
    : measures;
  return { ...widget, measures: [first, ...more], measuresBeforeTypeChange: undefined };
}

function limitToType(
  { type }: DataWidget,
  shown: readonly MeasureId[],
  onlyMeasure = shown.at(-1),
): readonly MeasureId[] {
  return DATA_TYPES[type].hasOneMeasure ? shown.filter((id) => id === onlyMeasure) : shown;
}

function findMeasure({ measureId }: Fields): MeasureId | undefined {
  return MEASURE_IDS.find((id) => MEASURES[id].id === measureId);
}

/** Returns all measures of a widget, including hidden ones, in the format that clients get and send back. */
export function describeMeasures({ setups, widget }: WidgetView, list = getMeasureList(widget)) {
  const describeGroup = (groupId: number) =>
    list.listed.map((id) => ({
      type: "measure",
      measureId: MEASURES[id].id,
      groupId,
      fieldName: MEASURES[id].name,
      isValidForContext: true,
      isHidden: !list.shown.includes(id),
      canReorder: true,
    }));
  const groups = setups.flatMap((setup, index) => [
    {
      type: "group",
      seriesId: GROUP_ID + index,
      description: getSetupName(setup),
      dateSetupId: setup.id,
    },
    ...describeGroup(GROUP_ID + index).map((entry) => ({ ...entry, dateSetupIndex: index })),
  ]);
  return [
    ...(widget.type === "multicomparative" ? groups : describeGroup(GROUP_ID)),
    ...(widget.type === "dimensionexception" ? EXCEPTION_TYPES : []).map((exceptionType) => ({
      type: "exception",
      exceptionType,
      groupId: GROUP_ID,
      isHidden: list.hiddenExceptions.includes(exceptionType),
    })),
  ];
}

/** Like `describeMeasures`, for clients that can only hide measures. */
export function describeViewerMeasures({ widget }: WidgetView) {
  const { listed, shown } = getMeasureList(widget);
  return listed.map((id) => ({ id: MEASURES[id].id, isVisible: shown.includes(id) }));
}

/** Returns a preview of the changed list. The widget itself doesn't change. */
export function previewMeasures(view: WidgetView, fields: Readonly<Record<string, string>>) {
  const newVisible = findMeasure(toFields(parseJson(fields.newVisibleMeasure || undefined)));
  const entries = toList(parseJson(fields.measures));
  const list = changeList(view.widget, getMeasureList(view.widget), entries, newVisible);
  return { parameters: { parameterResponses: describeMeasures(view, list) } };
}

const FOLDERS: readonly { readonly name: string; readonly measures: readonly MeasureId[] }[] = [
  { name: "Sales", measures: ["sales", "units", "price", "visitors"] },
  { name: "Plan", measures: ["plan", "planGap", "planRate"] },
  { name: "Cost and Margin", measures: ["cost", "margin", "marginRate", "stock"] },
  { name: "Returns", measures: ["returns", "returnRate"] },
];

/**
 * Returns all measures that a widget can show. In filtered dashboards, clients leave out those with
 * `hideOnFiltered`.
 */
export function listAvailableMeasures() {
  const folders = FOLDERS.map(({ name, measures }) => ({
    name,
    children: measures.map((id) => ({
      name: MEASURES[id].name,
      type: "dataField",
      measureId: MEASURES[id].id,
      cubeId: 1,
      isTemporal: false,
    })),
  }));
  const audited = { name: "Audited sales", type: "dataField", measureId: 99, hideOnFiltered: true };
  return {
    name: "Measures",
    children: [...folders, { name: "Audit", children: [audited] }, { name: "Own", children: [] }],
  };
}
