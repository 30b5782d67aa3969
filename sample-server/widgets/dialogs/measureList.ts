import { MEASURES, type MeasureId } from "../../company/measures.ts";
import { DATA_TYPES } from "../dataTypes.ts";
import { nameSetup } from "../dates/DateSetup.ts";
import type { DataWidget } from "../definition.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";
import type { WidgetView } from "../view.ts";

const MEASURE_IDS = Object.keys(MEASURES) as MeasureId[];
const EXCEPTION_TYPES = ["passed", "failed"] as const;
const GROUP_ID = 1;

/** What stands in the list of a widget, in order, and what of it shows. */
interface MeasureList {
  readonly listed: readonly MeasureId[];
  readonly shown: readonly MeasureId[];
  /** Of widgets that count who passes and who fails. */
  readonly hiddenExceptions: readonly string[];
}

function listOf({ hiddenExceptions = [], listedMeasures = [], measures }: DataWidget): MeasureList {
  // A measure may have come by another way since, such as the menu of a grid.
  const listed = [...new Set([...listedMeasures, ...measures])];
  return { listed, shown: measures, hiddenExceptions };
}

/** The widget with the measures that its user has chosen, in the steps that the client keeps. */
export function applyMeasures(widget: DataWidget, parameter: Fields): DataWidget {
  const steps = toList(parameter.downLevels)
    .map(toFields)
    .slice(widget.measureSteps ?? 0);
  const chosen = steps
    .filter(({ measures }) => Array.isArray(measures))
    .reduce((list, { measures }) => changeList(widget, list, toList(measures)), listOf(widget));
  const list = hideMeasures(widget, chosen, toList(parameter.viewerMeasures).map(toFields));
  const { listed, shown, hiddenExceptions } = list;
  const [first, ...more] = shown;
  const isEmpty = !first || hiddenExceptions.length === EXCEPTION_TYPES.length;
  if (isEmpty) return { ...widget, failure: "A widget needs at least one measure." };
  const changed = first === widget.measures[0] ? widget : forgetMeasure(widget, first);
  return { ...changed, listedMeasures: listed, measures: [first, ...more], hiddenExceptions };
}

/** The scale was made for the measure before. Nothing but its title says what a gauge shows. */
function forgetMeasure(widget: DataWidget, measure: MeasureId): DataWidget {
  const { scale, ...others } = widget;
  return widget.type === "gauge" ? { ...others, title: MEASURES[measure].name } : others;
}

/** Makes these steps part of the widget itself, so that it can be changed in other ways from here. */
export function settleMeasures(widget: DataWidget, parameter: Fields): DataWidget {
  const measureSteps = toList(parameter.downLevels).length;
  return { ...applyMeasures(widget, parameter), measureSteps };
}

/** Takes over a list in the form in which clients send it. What the server does not know, it drops. */
function changeList(
  widget: DataWidget,
  before: MeasureList,
  entries: readonly unknown[],
  newVisible?: MeasureId,
): MeasureList {
  const given = entries.map(toFields);
  const listed = findListed(given);
  const shown = listed.filter((id) => isShown(given, id, before.shown.includes(id)));
  const exceptions = given.filter(({ type }) => type === "exception");
  const hidden = exceptions.filter(({ isHidden }) => isHidden === true);
  return {
    listed,
    shown: takeFitting(widget, shown, newVisible),
    // Clients leave these out while they are about measures.
    hiddenExceptions:
      exceptions.length > 0
        ? hidden.map(({ exceptionType }) => String(exceptionType))
        : before.hiddenExceptions,
  };
}

/** A widget shows the same at all of its dates: what is taken out of one group leaves the others. */
function findListed(given: readonly Fields[]): readonly MeasureId[] {
  const groups = given.filter(({ type }) => type === "group").length;
  const isComplete = (id: MeasureId) => {
    const entries = given.filter((entry) => findMeasure(entry) === id);
    // What was only just added belongs to no group yet.
    return entries.length >= groups || entries.some(({ groupId }) => (groupId ?? null) === null);
  };
  return [...new Set(given.flatMap((entry) => findMeasure(entry) ?? []))].filter(isComplete);
}

/** In the same way, what is hidden or shown in one group is so in all. */
function isShown(given: readonly Fields[], id: MeasureId, wasShown: boolean): boolean {
  const entries = given.filter((entry) => findMeasure(entry) === id);
  return entries.some(({ isHidden }) => (isHidden !== true) !== wasShown) ? !wasShown : wasShown;
}

/**
 * What clients can do without `mobileSupportsSettingMeasures`. They put the measure that was shown last
 * at the end.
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
  return { ...list, shown: takeFitting(widget, shown, last.at(-1)) };
}

/**
 * After a change of its type. Where there is room for one measure, the others stay in the list,
 * hidden, and show again with the next type that has room for them.
 */
export function fitMeasures(widget: DataWidget): DataWidget {
  const { listedMeasures, measures, measuresBefore = measures, type } = widget;
  const [shown] = measures;
  if (DATA_TYPES[type].hasOneMeasure) {
    const listed = listedMeasures ?? measures;
    return { ...widget, listedMeasures: listed, measures: [shown], measuresBefore };
  }
  // Whoever has chosen another measure meanwhile, or removed some, keeps that.
  const isSame = measures.length === 1 && measuresBefore.includes(shown);
  const [first = shown, ...more] = isSame
    ? measuresBefore.filter((id) => listedMeasures?.includes(id) ?? true)
    : measures;
  return { ...widget, measures: [first, ...more], measuresBefore: undefined };
}

function takeFitting(
  { type }: DataWidget,
  shown: readonly MeasureId[],
  wanted = shown.at(-1),
): readonly MeasureId[] {
  return DATA_TYPES[type].hasOneMeasure ? shown.filter((id) => id === wanted) : shown;
}

function findMeasure({ measureId }: Fields): MeasureId | undefined {
  return MEASURE_IDS.find((id) => MEASURES[id].id === measureId);
}

/** All that a widget measures, hidden or not, as clients get it and send it back. */
export function describeMeasures({ setups, widget }: WidgetView, list = listOf(widget)) {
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
      description: nameSetup(setup),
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

/** The same for clients that can only hide measures. */
export function describeViewerMeasures({ widget }: WidgetView) {
  const { listed, shown } = listOf(widget);
  return listed.map((id) => ({ id: MEASURES[id].id, isVisible: shown.includes(id) }));
}

/** What the list would become. The widget stays as it is. */
export function previewMeasures(view: WidgetView, fields: Readonly<Record<string, string>>) {
  const newVisible = findMeasure(toFields(parse(fields.newVisibleMeasure || undefined)));
  const entries = toList(parse(fields.measures));
  const list = changeList(view.widget, listOf(view.widget), entries, newVisible);
  return { parameters: { parameterResponses: describeMeasures(view, list) } };
}

const FOLDERS: readonly { readonly name: string; readonly measures: readonly MeasureId[] }[] = [
  { name: "Sales", measures: ["sales", "units", "price", "visitors"] },
  { name: "Plan", measures: ["plan", "planGap", "planRate"] },
  { name: "Cost and Margin", measures: ["cost", "margin", "marginRate", "stock"] },
  { name: "Returns", measures: ["returns", "returnRate"] },
];

/** All that a widget could measure. Clients leave out what is not for filtered dashboards. */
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
