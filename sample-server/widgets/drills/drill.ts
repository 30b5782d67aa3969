import { readIndex } from "../../collections/indexes.ts";
import { type Company, listDimensions } from "../../company/company.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import { CUBES, type Groups, readGroups } from "../dialogs/groups.ts";
import { type Fields, toFields, toList } from "../json.ts";
import { decodeHostCode } from "./hostCodes.ts";
import {
  ALL_MEMBERS,
  readDimension,
  readHostCodes,
  readSelections,
  toKeyText,
  type WidgetFilter,
} from "./selections.ts";

/**
 * The state of a widget after all of the user's steps, such as drills, changes of the focus, and removed
 * filters.
 */
export interface Drill extends Groups {
  /** The members into which the user has drilled, from the top level down. */
  readonly steps: readonly Filter[];
  /** All dimensions of the widget, in the order for drilling down. */
  readonly order: readonly Dimension[];
  /** Filters that apply only to this widget. */
  readonly filters: readonly WidgetFilter[];
  /** The keys of all filters that the user has left in the widget. Undefined until a filter was edited. */
  readonly keptFilters?: readonly string[];
  /** The focused members, which linked widgets follow. */
  readonly focus: readonly Filter[];
}

/**
 * Replays the steps of a widget, starting with the oldest. `filters` are those that the widget has from the
 * start.
 */
export function replay(
  company: Company,
  levels: readonly Dimension[],
  entries: readonly unknown[],
  filters: readonly Filter[] = [],
  crossBy?: Dimension,
): Drill {
  const drill = entries.reduce<Drill>((before, entry) => follow(company, before, toFields(entry)), {
    steps: [],
    levels,
    order: levels,
    expanded: [],
    cubeId: CUBES[0].id,
    filters,
    focus: [],
    ...(crossBy && { crossBy }),
  });
  // Dimensions above the current level can be chosen again if they no longer limit the members.
  const others = outside(drill).filter((dimension) => !drill.levels.includes(dimension));
  return { ...drill, levels: [...drill.levels, ...others] };
}

/** Returns the dimensions into whose members the user has not drilled. */
function outside({ order, steps }: Drill): readonly Dimension[] {
  return order.filter((dimension) => !steps.some((step) => step.dimension === dimension));
}

function follow(company: Company, drill: Drill, entry: Fields): Drill {
  if (entry.focusPath)
    return toggleFocus(drill, readSteps(company, drill, toList(entry.focusPath)));
  const moved = move(company, drill, entry);
  const isSamePlace = moved.levels === drill.levels && moved.steps === drill.steps;
  return isSamePlace ? moved : { ...moved, focus: [] };
}

/** Clients send the same step to focus a member and to end this focus. */
function toggleFocus(drill: Drill, focus: readonly Filter[]): Drill {
  const isSame = listCodes(focus) === listCodes(drill.focus);
  return { ...drill, focus: isSame ? [] : focus };
}

function listCodes(focus: readonly Filter[]): string {
  return focus.flatMap(({ hostCodes }) => hostCodes).join("\n");
}

/** Whether the path leads to the focused member. */
export function isFocused({ focus }: Drill, path: readonly Member[]): boolean {
  return focus.length > 0 && listCodes(focus) === path.map(({ hostCode }) => hostCode).join("\n");
}

function move(company: Company, drill: Drill, entry: Fields): Drill {
  if (entry.isClearAll) return { ...drill, steps: [] };
  // Clients send all filters of the widget, even if the user has edited only one.
  if (entry.widgetFilters) {
    const keptFilters = Object.keys(toFields(toFields(entry.widgetFilters).dimension));
    return { ...drill, filters: readSelections(company, entry.widgetFilters), keptFilters };
  }
  if (entry.action) return changeFilter(company, drill, entry);
  if (Array.isArray(entry.groupBys)) {
    const { levels, ...others } = readGroups(company, entry.groupBys, entry.cubeId ?? drill.cubeId);
    return regroup({ ...drill, ...others }, levels);
  }
  const named = placeIn(drill, readDimension(company, entry.keyDimension ?? entry));
  if (entry.isUplevel) return named ? returnTo(drill, named) : goUp(drill);
  if (entry.isViewBy !== undefined && named) return viewBy(company, drill, named, entry);
  const given = readSteps(company, drill, toList(entry.drillActions ?? entry.path ?? [entry]));
  const steps = entry.isFocusCollectionDownlevel ? given.map((step) => takeUp(drill, step)) : given;
  if (steps.length > 0) return goDown(drill, steps);
  return named ? { ...drill, steps: without(drill.steps, named) } : drill;
}

/**
 * If the user drills into all members that the widget shows, the step contains none. This function takes them
 * from an earlier step.
 */
function takeUp(drill: Drill, step: Filter): Filter {
  if (step.hostCodes.length > 0) return step;
  return drill.steps.find(({ dimension }) => dimension === step.dimension) ?? step;
}

function goDown(drill: Drill, steps: readonly Filter[]): Drill {
  const kept = steps.reduce((rest, { dimension }) => without(rest, dimension), drill.steps);
  const isOneOfAll = ({ hostCodes }: Filter) => hostCodes.length > 0;
  const levels = levelsBelow(drill.order, [...kept, ...steps]);
  return { ...drill, steps: [...kept, ...steps.filter(isOneOfAll)], levels };
}

function goUp(drill: Drill): Drill {
  const last = drill.steps.at(-1);
  if (!last) return drill;
  const steps = drill.steps.slice(0, -1);
  return { ...drill, steps, levels: levelsFrom(drill.order, last.dimension) };
}

/** Removes all steps after the one into this dimension. */
function returnTo(drill: Drill, dimension: Dimension): Drill {
  const position = drill.steps.findIndex((step) => step.dimension === dimension);
  if (position < 0) return drill;
  const steps = drill.steps.slice(0, position + 1);
  return { ...drill, steps, levels: levelsBelow(drill.order, steps) };
}

function viewBy(company: Company, drill: Drill, dimension: Dimension, entry: Fields): Drill {
  if (!entry.isViewBy) return breakDownBy(drill, dimension);
  if (!entry.isMemberSearch) {
    const others = outside(drill).filter((other) => other !== dimension);
    return regroup(drill, [dimension, ...others]);
  }
  const levels = levelsFrom(drill.order, dimension);
  const steps = [...without(drill.steps, dimension), ...readSteps(company, drill, [entry])];
  return { ...drill, steps, levels };
}

/** Changes the second dimension. The previous one takes the position of the new one. */
function breakDownBy(drill: Drill, crossBy: Dimension): Drill {
  const { crossBy: before = crossBy } = drill;
  const others = drill.levels.filter((dimension) => dimension !== before);
  const levels = others.map((dimension) => (dimension === crossBy ? before : dimension));
  return { ...regroup(drill, levels), crossBy };
}

/** Changes the order of the levels. Dimensions into whose members the user has drilled stay above them. */
function regroup(drill: Drill, levels: readonly Dimension[]): Drill {
  const above = drill.steps.map(({ dimension }) => dimension);
  const order = [...above.filter((dimension) => !levels.includes(dimension)), ...levels];
  return { ...drill, levels, order };
}

/** Applies what the user has done with a filter in the widget's breadcrumb. */
function changeFilter(company: Company, drill: Drill, { action, filterItem }: Fields): Drill {
  const item = toFields(filterItem);
  const dimension = readDimension(company, item);
  // Filters of the whole dashboard are not part of the widget's state.
  if (!dimension || item.group === "workspace") return drill;
  if (action === "upleveltofilteritem") return returnTo(drill, dimension);
  const steps = without(drill.steps, dimension);
  const dateSetupId = item.dateSetupId ?? null;
  // A collection is a separate filter, beside that of its dimension.
  const index = readIndex(String(item.identifier)) && item.identifier;
  const isMeant = (filter: WidgetFilter) =>
    filter.dimension === dimension &&
    (filter.dateSetupId ?? null) === dateSetupId &&
    filter.collection?.index === index;
  const collection = drill.filters.find(isMeant)?.collection;
  const filters = drill.filters.filter((filter) => !isMeant(filter));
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
function readSteps(company: Company, drill: Drill, parts: readonly unknown[]): Filter[] {
  return parts.map(toFields).flatMap((part) => {
    const hostCodes = readCodes(part);
    if (!hostCodes) return [];
    const named = readDimension(company, part.keyDim ?? part.keyDimension ?? part);
    // Charts with two levels of members send the dimension of the first level for both.
    const dimension = [named, ...listDimensions(company)].find((candidate) =>
      candidate?.members.some(({ hostCode }) => hostCode === hostCodes[0]),
    );
    const found = placeIn(drill, dimension ?? named);
    return found ? [{ dimension: found, hostCodes }] : [];
  });
}

/**
 * If the widget is grouped by a collection, clients may send only its dimension. This function finds the
 * collection.
 */
function placeIn({ order }: Drill, named: Dimension | undefined): Dimension | undefined {
  if (!named || order.includes(named)) return named;
  return order.find((dimension) => toKeyText(dimension) === toKeyText(named)) ?? named;
}

/** Returns undefined if the step isn't about members. */
function readCodes({ hostCodes, hostCode, encodedHostCode }: Fields): string[] | undefined {
  if (Array.isArray(hostCodes)) return readHostCodes(hostCodes);
  if (typeof hostCode === "string") return readHostCodes([hostCode]);
  if (typeof encodedHostCode !== "string") return undefined;
  return readHostCodes([decodeHostCode(encodedHostCode) ?? ALL_MEMBERS]);
}

function without(filters: readonly Filter[], dimension: Dimension): Filter[] {
  return filters.filter((filter) => filter.dimension !== dimension);
}

function levelsFrom(all: readonly Dimension[], dimension: Dimension): readonly Dimension[] {
  const position = all.indexOf(dimension);
  return position < 0 ? [dimension, ...all] : all.slice(position);
}

/** Returns the levels after the deepest step. If there are none, returns the lowest level. */
function levelsBelow(all: readonly Dimension[], steps: readonly Filter[]): readonly Dimension[] {
  const deepest = Math.max(...steps.map(({ dimension }) => all.indexOf(dimension)));
  const below = all.slice(deepest + 1);
  return below.length > 0 ? below : all.slice(-1);
}
