import type { Company } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { readDimension } from "../drills/selections.ts";
import { toFields } from "../json.ts";

/** What widgets read their figures from. Not each knows of everything that they could be grouped by. */
export const CUBES = [
  { id: 1, description: "Sales", keys: ["store", "product", "customer"] },
  { id: 2, description: "Stock", keys: ["store", "product"] },
] as const;

/** How a user wants a widget to be grouped. */
export interface Groups {
  /** What it is grouped by, followed by what drilling down leads to. */
  readonly levels: readonly Dimension[];
  /** The second breakdown, if one was named. */
  readonly crossBy?: Dimension;
  /** Groups whose members stand open in a grid. */
  readonly expanded: readonly Dimension[];
  readonly cubeId: number;
}

/** The place of the second breakdown among the groups that clients send. */
export const CROSS_BY = -1;

export function canGroupBy(cubeId: number, { key, parts }: Dimension): boolean {
  const cube = CUBES.find(({ id }) => id === cubeId);
  // What is only a share of something else has no order of its own to stand in.
  return !parts && cube?.keys.some((known) => known === key) === true;
}

/**
 * Reads the list of groups that a client sends. Each has its place in `drillOrder`, counted from 1,
 * and those that were moved say in `newOrder` where to.
 */
export function readGroups(company: Company, entries: readonly unknown[], cubeId: unknown): Groups {
  const id = CUBES.find((cube) => cube.id === Number(cubeId))?.id ?? CUBES[0].id;
  const given = entries.map(toFields).flatMap((entry) => {
    const dimension = readDimension(company, entry);
    if (!dimension || !canGroupBy(id, dimension)) return [];
    const { drillOrder, newOrder } = entry;
    const isMoved = typeof newOrder === "number";
    const place = isMoved ? newOrder : Number(drillOrder);
    return [{ dimension, isMoved, place, isExpanded: entry.isExpanded === true }];
  });
  const inOrder = given
    .filter(({ place }) => place > 0)
    .toSorted((one, other) => one.place - other.place);
  const levels = inOrder.filter(({ isMoved }) => !isMoved).map(({ dimension }) => dimension);
  for (const { dimension, place } of inOrder.filter(({ isMoved }) => isMoved)) {
    levels.splice(place - 1, 0, dimension);
  }
  const crossBy = given.find(({ place }) => place === CROSS_BY)?.dimension;
  return {
    levels: [...new Set(levels)],
    ...(crossBy && { crossBy }),
    expanded: given.filter(({ isExpanded }) => isExpanded).map(({ dimension }) => dimension),
    cubeId: id,
  };
}
