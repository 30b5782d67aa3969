import type { Cube } from "../../connection/session/LoginResponse.ts";
import type { TreeNode } from "../DialogLists.ts";
import { type By, CROSS_BY, drillPositionOf, isSameBy } from "./bys.ts";

/** A group-by that the user can add to a widget, a cube to which the user can switch, or a folder. */
export interface AvailableBy extends TreeNode<AvailableBy> {
  readonly by?: By;
  readonly cubeId?: Cube["id"];
}

interface Cubes {
  readonly cubes: readonly Cube[];
  readonly cubeId: Cube["id"] | undefined;
  readonly cubeText: string;
}

const isLineItem = ({ byType }: By) => byType === "lineItem";

/** Returns the cubes, then a folder for each key, and then the line items of the cube. */
export function buildAvailableBysTree(
  bys: readonly By[],
  { cubes, cubeId, cubeText }: Cubes,
): readonly AvailableBy[] {
  const current = cubes.find(({ id }) => id === cubeId);
  const items = bys.filter(isLineItem);
  const others = bys.filter((by) => !isLineItem(by));
  const keyIds = [...new Set(others.map(({ keyId = 0 }) => keyId))].toSorted((a, b) => a - b);
  return [
    ...(current ? [buildCubePicker(current, cubes)] : []),
    ...keyIds.map((keyId) => buildKeyFolder(others.filter((by) => (by.keyId ?? 0) === keyId))),
    ...(items.length > 0
      ? [{ text: `${items[0]?.cubeDescription ?? ""} ${cubeText}`, children: items.map(toLeaf) }]
      : []),
  ];
}

function buildCubePicker(current: Cube, cubes: readonly Cube[]): AvailableBy {
  return {
    text: current.description,
    // This title is the same in all languages.
    title: "Cube Selection",
    icon: "cubeg.svg",
    cubeId: current.id,
    children: cubes.map(({ id, description }) => ({
      text: description,
      cubeId: id,
      isSingle: true,
    })),
  };
}

/** The folder contains the key itself, and then its dimensions in the server's order. */
function buildKeyFolder(bys: readonly By[]): AvailableBy {
  const children = bys
    .filter(({ collectionId }) => collectionId === undefined)
    .toSorted((one, other) => sortValueOf(one) - sortValueOf(other))
    .map((by) => buildDimension(by, bys));
  const [first] = bys;
  return { text: first?.keyDescription || first?.displayText || "", children };
}

function sortValueOf(by: By): number {
  if (by.dimId === undefined) return Number.NEGATIVE_INFINITY;
  return drillPositionOf(by) === CROSS_BY ? 0 : (by.index ?? 0);
}

/**
 * If a dimension has collections, it is a folder that contains the dimension itself, and then the
 * collections.
 */
function buildDimension(by: By, bys: readonly By[]): AvailableBy {
  const leaf = toLeaf(by);
  const collections = bys.filter(
    (other) =>
      other.collectionId !== undefined && isSameBy({ ...other, collectionId: undefined }, by),
  );
  if (collections.length === 0) return leaf;
  return { text: leaf.text, children: [leaf, ...collections.map(toLeaf)] };
}

function toLeaf(by: By): AvailableBy {
  return { text: by.displayText ?? "", by };
}
