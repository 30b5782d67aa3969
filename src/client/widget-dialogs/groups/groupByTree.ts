import type { Texts } from "../../../shared/text/texts.ts";
import type { Cube } from "../../connection/session/LoginResponse.ts";
import type { TreeNode } from "../DialogLists.ts";
import { CROSS_BY, effectiveDrillPositionOf, type GroupBy, isSameGroupBy } from "./groupBys.ts";

/** A group-by that the user can add to a widget, a cube to which the user can switch, or a folder. */
export interface AvailableGroupBy extends TreeNode<AvailableGroupBy> {
  readonly by?: GroupBy;
  readonly cubeId?: Cube["id"];
}

interface CubeSelection {
  readonly cubes: readonly Cube[];
  readonly cubeId: Cube["id"] | undefined;
  readonly texts: Pick<Texts, "CUBE_SELECTION" | "IDS_ST_CUBE">;
}

const isLineItem = ({ byType }: GroupBy) => byType === "lineItem";

/**
 * Returns the items in their order: the cubes, then a folder for each key, then the line items of the
 * selected cube.
 */
export function buildGroupByTree(
  bys: readonly GroupBy[],
  { cubes, cubeId, texts }: CubeSelection,
): readonly AvailableGroupBy[] {
  const current = cubes.find(({ id }) => id === cubeId);
  const items = bys.filter(isLineItem);
  const itemsText = `${items[0]?.cubeDescription ?? ""} ${texts.IDS_ST_CUBE}`;
  const others = bys.filter((by) => !isLineItem(by));
  const keyIds = [...new Set(others.map(({ keyId = 0 }) => keyId))].toSorted((a, b) => a - b);
  return [
    ...(current ? [buildCubeFolder(current, cubes, texts.CUBE_SELECTION)] : []),
    ...keyIds.map((keyId) => buildKeyFolder(others.filter((by) => (by.keyId ?? 0) === keyId))),
    ...(items.length > 0 ? [{ text: itemsText, children: items.map(toLeaf) }] : []),
  ];
}

function buildCubeFolder(current: Cube, cubes: readonly Cube[], title: string): AvailableGroupBy {
  return {
    text: current.description,
    title,
    icon: "cubeg.svg",
    cubeId: current.id,
    children: cubes.map(({ id, description }) => ({
      text: description,
      cubeId: id,
      isSingle: true,
    })),
  };
}

/** Returns a folder that contains the key itself, and then its dimensions in the server's order. */
function buildKeyFolder(bys: readonly GroupBy[]): AvailableGroupBy {
  const children = bys
    .filter(({ collectionId }) => collectionId === undefined)
    .toSorted((one, other) => sortValueOf(one) - sortValueOf(other))
    .map((by) => buildDimensionNode(by, bys));
  const [first] = bys;
  return { text: first?.keyDescription || first?.displayText || "", children };
}

function sortValueOf(by: GroupBy): number {
  if (by.dimId === undefined) return Number.NEGATIVE_INFINITY;
  return effectiveDrillPositionOf(by) === CROSS_BY ? 0 : (by.index ?? 0);
}

/**
 * Returns the item for a dimension. If the dimension has collections, returns a folder that contains the
 * dimension itself, and then the collections.
 */
function buildDimensionNode(by: GroupBy, bys: readonly GroupBy[]): AvailableGroupBy {
  const leaf = toLeaf(by);
  const collections = bys.filter(
    (other) =>
      other.collectionId !== undefined && isSameGroupBy({ ...other, collectionId: undefined }, by),
  );
  if (collections.length === 0) return leaf;
  return { text: leaf.text, children: [leaf, ...collections.map(toLeaf)] };
}

function toLeaf(by: GroupBy): AvailableGroupBy {
  return { text: by.displayText ?? "", by };
}
