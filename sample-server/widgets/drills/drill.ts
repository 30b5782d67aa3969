import { parseCollectionKey } from "../../collections/collectionKeys.ts";
import { type Company, listDimensions } from "../../company/company.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import { CUBES, type Grouping, readGrouping } from "../dialogs/grouping.ts";
import { type Fields, toFields, toList } from "../json.ts";
import { decodeHostCode } from "./hostCodes.ts";
import {
  ALL_MEMBERS,
  formatDimensionIds,
  readDimension,
  readHostCodes,
  readMemberFilters,
  type WidgetFilter,
} from "./selections.ts";

/**
 * The state of a widget after all of the user's steps, such as drills, changes of the focus, and removed
 * filters.
 */
export interface DrillState extends Grouping {
  /** The members into which the user has drilled, from the top level down. */
  readonly steps: readonly Filter[];
  /** All dimensions of the widget, in the order for drilling down. */
  readonly drillOrder: readonly Dimension[];
  /** Filters that apply only to this widget. */
  readonly filters: readonly WidgetFilter[];
  /** The keys of all filters that the user has left in the widget. Undefined until a filter was edited. */
  readonly remainingFilterKeys?: readonly string[];
  /** The focused members, which linked widgets follow. */
  readonly focus: readonly Filter[];
}

/**
 * Replays the steps of a widget, starting with the oldest. `filters` are those that the widget has from the
 * start.
 */
export function replaySteps(
  company: Company,
  levels: readonly Dimension[],
  steps: readonly unknown[],
  filters: readonly Filter[] = [],
  crossBy?: Dimension,
): DrillState {
  const drill = steps.reduce<DrillState>(
    (before, entry) => applyStep(company, before, toFields(entry)),
    {
      steps: [],
      levels,
      drillOrder: levels,
      expanded: [],
      cubeId: CUBES[0].id,
      filters,
      focus: [],
      ...(crossBy && { crossBy }),
    },
  );
  // Dimensions above the current level can be chosen again if they no longer limit the members.
  const others = listDimensionsWithoutStep(drill).filter(
    (dimension) => !drill.levels.includes(dimension),
  );
  return { ...drill, levels: [...drill.levels, ...others] };
}

/** Returns the dimensions into whose members the user has not drilled. */
function listDimensionsWithoutStep({ drillOrder, steps }: DrillState): readonly Dimension[] {
  return drillOrder.filter((dimension) => !steps.some((step) => step.dimension === dimension));
}

function applyStep(company: Company, drill: DrillState, step: Fields): DrillState {
  if (step.focusPath)
    return toggleFocus(drill, readDrilledMembers(company, drill, toList(step.focusPath)));
  const changed = changeDrill(company, drill, step);
  const isSameLevel = changed.levels === drill.levels && changed.steps === drill.steps;
  return isSameLevel ? changed : { ...changed, focus: [] };
}

/** Clients send the same step to focus a member and to end this focus. */
function toggleFocus(drill: DrillState, focus: readonly Filter[]): DrillState {
  const isSame = listCodes(focus) === listCodes(drill.focus);
  return { ...drill, focus: isSame ? [] : focus };
}

function listCodes(focus: readonly Filter[]): string {
  return focus.flatMap(({ hostCodes }) => hostCodes).join("\n");
}

/** Whether the path leads to the focused member. */
export function isPathFocused({ focus }: DrillState, path: readonly Member[]): boolean {
  return focus.length > 0 && listCodes(focus) === path.map(({ hostCode }) => hostCode).join("\n");
}

function changeDrill(company: Company, drill: DrillState, entry: Fields): DrillState {
  if (entry.isClearAll) return { ...drill, steps: [] };
  // Clients send all filters of the widget, even if the user has edited only one.
  if (entry.widgetFilters) {
    const remainingFilterKeys = Object.keys(toFields(toFields(entry.widgetFilters).dimension));
    return {
      ...drill,
      filters: readMemberFilters(company, entry.widgetFilters),
      remainingFilterKeys,
    };
  }
  if (entry.action) return changeFilter(company, drill, entry);
  if (Array.isArray(entry.groupBys)) {
    const { levels, ...others } = readGrouping(
      company,
      entry.groupBys,
      entry.cubeId ?? drill.cubeId,
    );
    return changeLevels({ ...drill, ...others }, levels);
  }
  const dimension = findOwnDimension(drill, readDimension(company, entry.keyDimension ?? entry));
  if (entry.isUplevel) return dimension ? drillUpTo(drill, dimension) : drillUp(drill);
  if (entry.isViewBy !== undefined && dimension) return viewBy(company, drill, dimension, entry);
  const drilledMembers = readDrilledMembers(
    company,
    drill,
    toList(entry.drillActions ?? entry.path ?? [entry]),
  );
  const steps = entry.isFocusCollectionDownlevel
    ? drilledMembers.map((step) => findEarlierMembers(drill, step))
    : drilledMembers;
  if (steps.length > 0) return drillDown(drill, steps);
  return dimension ? { ...drill, steps: removeDimension(drill.steps, dimension) } : drill;
}

/**
 * If the user drills into all members that the widget shows, the step contains none. This function takes them
 * from an earlier step.
 */
function findEarlierMembers(drill: DrillState, step: Filter): Filter {
  if (step.hostCodes.length > 0) return step;
  return drill.steps.find(({ dimension }) => dimension === step.dimension) ?? step;
}

function drillDown(drill: DrillState, steps: readonly Filter[]): DrillState {
  const remainingSteps = steps.reduce(
    (rest, { dimension }) => removeDimension(rest, dimension),
    drill.steps,
  );
  const hasMembers = ({ hostCodes }: Filter) => hostCodes.length > 0;
  const levels = listLevelsBelow(drill.drillOrder, [...remainingSteps, ...steps]);
  return { ...drill, steps: [...remainingSteps, ...steps.filter(hasMembers)], levels };
}

function drillUp(drill: DrillState): DrillState {
  const last = drill.steps.at(-1);
  if (!last) return drill;
  const steps = drill.steps.slice(0, -1);
  return { ...drill, steps, levels: listLevelsFrom(drill.drillOrder, last.dimension) };
}

/** Removes all steps after the one into this dimension. */
function drillUpTo(drill: DrillState, dimension: Dimension): DrillState {
  const position = drill.steps.findIndex((step) => step.dimension === dimension);
  if (position < 0) return drill;
  const steps = drill.steps.slice(0, position + 1);
  return { ...drill, steps, levels: listLevelsBelow(drill.drillOrder, steps) };
}

function viewBy(
  company: Company,
  drill: DrillState,
  dimension: Dimension,
  entry: Fields,
): DrillState {
  if (!entry.isViewBy) return changeCrossBy(drill, dimension);
  if (!entry.isMemberSearch) {
    const others = listDimensionsWithoutStep(drill).filter((other) => other !== dimension);
    return changeLevels(drill, [dimension, ...others]);
  }
  const levels = listLevelsFrom(drill.drillOrder, dimension);
  const steps = [
    ...removeDimension(drill.steps, dimension),
    ...readDrilledMembers(company, drill, [entry]),
  ];
  return { ...drill, steps, levels };
}

/** Changes the second dimension. The previous one takes the position of the new one. */
function changeCrossBy(drill: DrillState, crossBy: Dimension): DrillState {
  const { crossBy: before = crossBy } = drill;
  const others = drill.levels.filter((dimension) => dimension !== before);
  const levels = others.map((dimension) => (dimension === crossBy ? before : dimension));
  return { ...changeLevels(drill, levels), crossBy };
}

/** Changes the order of the levels. Dimensions into whose members the user has drilled stay above them. */
function changeLevels(drill: DrillState, levels: readonly Dimension[]): DrillState {
  const above = drill.steps.map(({ dimension }) => dimension);
  const drillOrder = [...above.filter((dimension) => !levels.includes(dimension)), ...levels];
  return { ...drill, levels, drillOrder };
}

/** Applies what the user has done with a filter in the widget's breadcrumb. */
function changeFilter(
  company: Company,
  drill: DrillState,
  { action, filterItem }: Fields,
): DrillState {
  const item = toFields(filterItem);
  const dimension = readDimension(company, item);
  // Filters of the whole dashboard are not part of the widget's state.
  if (!dimension || item.group === "workspace") return drill;
  if (action === "upleveltofilteritem") return drillUpTo(drill, dimension);
  const steps = removeDimension(drill.steps, dimension);
  const dateSetupId = item.dateSetupId ?? null;
  // A collection is a separate filter, beside that of its dimension.
  const index = parseCollectionKey(String(item.identifier)) && item.identifier;
  const isChanged = (filter: WidgetFilter) =>
    filter.dimension === dimension &&
    (filter.dateSetupId ?? null) === dateSetupId &&
    filter.collection?.index === index;
  const collection = drill.filters.find(isChanged)?.collection;
  const filters = drill.filters.filter((filter) => !isChanged(filter));
  const hostCodes = action === "applyselections" ? readHostCodes(item.memberHostCodes) : [];
  if (hostCodes.length === 0) return { ...drill, steps, filters };
  const changed = {
    dimension,
    hostCodes,
    isExcluded: item.isExclude === true,
    ...(typeof dateSetupId === "string" && { dateSetupId }),
    ...(collection && { collection }),
  };
  return { ...drill, steps, filters: [...filters, changed] };
}

/**
 * Reads the members of a drill. Their format depends on where the user has started it. A step without members
 * also leads to the next level.
 */
function readDrilledMembers(
  company: Company,
  drill: DrillState,
  parts: readonly unknown[],
): Filter[] {
  return parts.map(toFields).flatMap((part) => {
    const hostCodes = readDrilledCodes(part);
    if (!hostCodes) return [];
    const named = readDimension(company, part.keyDim ?? part.keyDimension ?? part);
    // Charts with two levels of members send the dimension of the first level for both.
    const dimension = [named, ...listDimensions(company)].find((candidate) =>
      candidate?.members.some(({ hostCode }) => hostCode === hostCodes[0]),
    );
    const found = findOwnDimension(drill, dimension ?? named);
    return found ? [{ dimension: found, hostCodes }] : [];
  });
}

/**
 * If the widget is grouped by a collection, clients may send only its dimension. This function finds the
 * collection.
 */
function findOwnDimension(
  { drillOrder }: DrillState,
  wantedDimension: Dimension | undefined,
): Dimension | undefined {
  if (!wantedDimension || drillOrder.includes(wantedDimension)) return wantedDimension;
  return (
    drillOrder.find(
      (dimension) => formatDimensionIds(dimension) === formatDimensionIds(wantedDimension),
    ) ?? wantedDimension
  );
}

/** Returns undefined if the step isn't about members. */
function readDrilledCodes({ hostCodes, hostCode, encodedHostCode }: Fields): string[] | undefined {
  if (Array.isArray(hostCodes)) return readHostCodes(hostCodes);
  if (typeof hostCode === "string") return readHostCodes([hostCode]);
  if (typeof encodedHostCode !== "string") return undefined;
  return readHostCodes([decodeHostCode(encodedHostCode) ?? ALL_MEMBERS]);
}

function removeDimension(filters: readonly Filter[], dimension: Dimension): Filter[] {
  return filters.filter((filter) => filter.dimension !== dimension);
}

function listLevelsFrom(all: readonly Dimension[], dimension: Dimension): readonly Dimension[] {
  const position = all.indexOf(dimension);
  return position < 0 ? [dimension, ...all] : all.slice(position);
}

/** Returns the levels after the deepest step. If there are none, returns the lowest level. */
function listLevelsBelow(
  all: readonly Dimension[],
  steps: readonly Filter[],
): readonly Dimension[] {
  const deepest = Math.max(...steps.map(({ dimension }) => all.indexOf(dimension)));
  const below = all.slice(deepest + 1);
  return below.length > 0 ? below : all.slice(-1);
}
