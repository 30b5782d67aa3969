import type { Company } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { readDimension } from "../drills/selections.ts";
import { toFields } from "../json.ts";

/** The sources of the widgets' figures. Widgets can be grouped only by the keys of their cube. */
export const CUBES = [
  { id: 1, description: "Sales", keys: ["store", "product", "customer"] },
  { id: 2, description: "Stock", keys: ["store", "product"] },
] as const;

/** How the user has grouped a widget. */
export interface Grouping {
  /** The dimension by which the widget is grouped, followed by the levels for drilling down. */
  readonly levels: readonly Dimension[];
  /** The second dimension, such as that of the columns in a cross tab. */
  readonly crossBy?: Dimension;
  /** Dimensions whose members are expanded in a grid. */
  readonly expanded: readonly Dimension[];
  readonly cubeId: number;
}

/** The position that clients send for the second dimension. */
export const CROSS_BY_POSITION = -1;

export function canGroupBy(cubeId: number, { key, partsPerMember }: Dimension): boolean {
  const cube = CUBES.find(({ id }) => id === cubeId);
  // Dimensions with `partsPerMember`, such as cards, only contain shares of other members. Widgets can't be
  // grouped by them.
  return !partsPerMember && cube?.keys.some((known) => known === key) === true;
}

/**
 * Reads the list of group-bys that a client sends. `drillOrder` is the position of each, starting at 1. If
 * the user has moved a group-by, `newOrder` is its new position.
 */
export function readGrouping(
  company: Company,
  entries: readonly unknown[],
  cubeId: unknown,
): Grouping {
  const id = CUBES.find((cube) => cube.id === Number(cubeId))?.id ?? CUBES[0].id;
  const groupBys = entries.map(toFields).flatMap((entry) => {
    const dimension = readDimension(company, entry);
    if (!dimension || !canGroupBy(id, dimension)) return [];
    const { drillOrder, newOrder } = entry;
    const isMoved = typeof newOrder === "number";
    const position = isMoved ? newOrder : Number(drillOrder);
    return [{ dimension, isMoved, position, isExpanded: entry.isExpanded === true }];
  });
  const inOrder = groupBys
    .filter(({ position }) => position > 0)
    .toSorted((one, other) => one.position - other.position);
  const levels = inOrder.filter(({ isMoved }) => !isMoved).map(({ dimension }) => dimension);
  for (const { dimension, position } of inOrder.filter(({ isMoved }) => isMoved)) {
    levels.splice(position - 1, 0, dimension);
  }
  const crossBy = groupBys.find(({ position }) => position === CROSS_BY_POSITION)?.dimension;
  return {
    levels: [...new Set(levels)],
    ...(crossBy && { crossBy }),
    expanded: groupBys.filter(({ isExpanded }) => isExpanded).map(({ dimension }) => dimension),
    cubeId: id,
  };
}
