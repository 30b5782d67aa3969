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

/** Where a user stands in a widget after all that was drilled, focused and cleared in it. */
export interface Drill extends Groups {
  /** The members that were drilled into, the coarsest first. */
  readonly steps: readonly Filter[];
  /** All that it can be grouped by, in the order in which drilling down leads through it. */
  readonly order: readonly Dimension[];
  /** Filters that hold for this widget alone. */
  readonly filters: readonly WidgetFilter[];
  /** The keys of all filters that a user has left to this widget, once any was edited. */
  readonly keptFilters?: readonly string[];
  /** The members that widgets linked to this one are about. */
  readonly focus: readonly Filter[];
}

/** Repeats the steps that the client has kept of a widget, oldest first. `filters` are its own. */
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
  // What was above, and holds nobody back any more, can still be chosen.
  const others = outside(drill).filter((dimension) => !drill.levels.includes(dimension));
  return { ...drill, levels: [...drill.levels, ...others] };
}

/** What no member was chosen of on the way down. */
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

/** Clients send the same step to focus on a member and to end that. */
function toggleFocus(drill: Drill, focus: readonly Filter[]): Drill {
  const isSame = listCodes(focus) === listCodes(drill.focus);
  return { ...drill, focus: isSame ? [] : focus };
}

function listCodes(focus: readonly Filter[]): string {
  return focus.flatMap(({ hostCodes }) => hostCodes).join("\n");
}

/** Whether this is the path to the member that the widget has in focus. */
export function isFocused({ focus }: Drill, path: readonly Member[]): boolean {
  return focus.length > 0 && listCodes(focus) === path.map(({ hostCode }) => hostCode).join("\n");
}

function move(company: Company, drill: Drill, entry: Fields): Drill {
  if (entry.isClearAll) return { ...drill, steps: [] };
  // All filters of the widget come together, whichever of them were edited.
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

/** Whoever goes into all members that a widget is about need not name them again. */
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

/** Leaves the steps that followed the one into the given dimension. */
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

/** What stood there before takes the place that is free now. */
function breakDownBy(drill: Drill, crossBy: Dimension): Drill {
  const { crossBy: before = crossBy } = drill;
  const others = drill.levels.filter((dimension) => dimension !== before);
  const levels = others.map((dimension) => (dimension === crossBy ? before : dimension));
  return { ...regroup(drill, levels), crossBy };
}

/** Another order from here on. What members were chosen of on the way down stays above it. */
function regroup(drill: Drill, levels: readonly Dimension[]): Drill {
  const above = drill.steps.map(({ dimension }) => dimension);
  const order = [...above.filter((dimension) => !levels.includes(dimension)), ...levels];
  return { ...drill, levels, order };
}

/** The steps that the breadcrumb of a widget offers on one of its filters. */
function changeFilter(company: Company, drill: Drill, { action, filterItem }: Fields): Drill {
  const item = toFields(filterItem);
  const dimension = readDimension(company, item);
  // Dashboard filters travel with the selections of the whole dashboard.
  if (!dimension || item.group === "workspace") return drill;
  if (action === "upleveltofilteritem") return returnTo(drill, dimension);
  const steps = without(drill.steps, dimension);
  const dateSetupId = item.dateSetupId ?? null;
  // Members that were chosen together are a filter of their own.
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
 * Reads the members of a drill, of which each way to start one has its own form. A step that a
 * client has emptied still leads down a level, but selects no members.
 */
function readSteps(company: Company, drill: Drill, parts: readonly unknown[]): Filter[] {
  return parts.map(toFields).flatMap((part) => {
    const hostCodes = readCodes(part);
    if (!hostCodes) return [];
    const named = readDimension(company, part.keyDim ?? part.keyDimension ?? part);
    // Charts with two levels of members name the first level for both.
    const dimension = [named, ...listDimensions(company)].find((candidate) =>
      candidate?.members.some(({ hostCode }) => hostCode === hostCodes[0]),
    );
    const found = placeIn(drill, dimension ?? named);
    return found ? [{ dimension: found, hostCodes }] : [];
  });
}

/** Not every step tells of which collection its members are: those that the widget has are meant. */
function placeIn({ order }: Drill, named: Dimension | undefined): Dimension | undefined {
  if (!named || order.includes(named)) return named;
  return order.find((dimension) => toKeyText(dimension) === toKeyText(named)) ?? named;
}

/** Nothing if the step names no members at all. */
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

/** What comes after the deepest step; at the lowest level there is nothing else to show. */
function levelsBelow(all: readonly Dimension[], steps: readonly Filter[]): readonly Dimension[] {
  const deepest = Math.max(...steps.map(({ dimension }) => all.indexOf(dimension)));
  const below = all.slice(deepest + 1);
  return below.length > 0 ? below : all.slice(-1);
}
