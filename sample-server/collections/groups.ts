import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import { toKeyText } from "../widgets/drills/selections.ts";
import type { Collection } from "./Collections.ts";

/**
 * Makes a dimension of each collection, so that widgets can be grouped by it. Only the members of the
 * collection have figures there.
 */
export function makeGroups(
  { dimensions }: Company,
  collections: readonly Collection[],
): readonly Dimension[] {
  const all = Object.values<Dimension>(dimensions);
  return collections.flatMap((collection) => {
    const dimension = all.find((each) => toKeyText(each) === collection.keyText);
    return dimension ? [keepTo(dimension, collection)] : [];
  });
}

/**
 * Each dimension is created only once, because dimensions are compared by identity. A changed collection is a
 * new object.
 */
const made = new WeakMap<Collection, Dimension>();

function keepTo(dimension: Dimension, collection: Collection): Dimension {
  const known = made.get(collection);
  if (known?.members === dimension.members) return known;
  const { id, name, members, isExclude } = collection;
  const hostCodes = members.map(({ hostCode }) => hostCode);
  const group = {
    ...dimension,
    collection: { id: String(id), name, hostCodes, isExcluded: isExclude },
  };
  made.set(collection, group);
  return group;
}
