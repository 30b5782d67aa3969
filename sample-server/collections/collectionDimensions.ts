import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import { formatDimensionIds } from "../widgets/drills/selections.ts";
import type { Collection } from "./Collections.ts";

/**
 * Makes a dimension of each collection, so that widgets can be grouped by it. Only the members of the
 * collection have figures there.
 */
export function makeCollectionDimensions(
  { dimensions }: Company,
  collections: readonly Collection[],
): readonly Dimension[] {
  const all = Object.values<Dimension>(dimensions);
  return collections.flatMap((collection) => {
    const dimension = all.find((each) => formatDimensionIds(each) === collection.dimensionIds);
    return dimension ? [limitToCollection(dimension, collection)] : [];
  });
}

/**
 * Each dimension is created only once, because dimensions are compared by identity. A changed collection is a
 * new object.
 */
const dimensionsByCollection = new WeakMap<Collection, Dimension>();

function limitToCollection(dimension: Dimension, collection: Collection): Dimension {
  const known = dimensionsByCollection.get(collection);
  if (known?.members === dimension.members) return known;
  const { id, name, members, isExclude } = collection;
  const hostCodes = members.map(({ hostCode }) => hostCode);
  const group = {
    ...dimension,
    collection: { id: String(id), name, hostCodes, isExcluded: isExclude },
  };
  dimensionsByCollection.set(collection, group);
  return group;
}
