import type { Collection } from "../../collections/Collections.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import {
  describeDimension,
  formatDimensionIds,
  readDimension,
} from "../../widgets/drills/selections.ts";
import { toFields, toList } from "../../widgets/json.ts";
import type { ViewerCall, ViewerRoutes } from "../routing.ts";
import { listCollections } from "./collections.ts";

/** All answers have these fields, even those that only contain an error message. */
const NOTHING = { members: [], isExclude: false };

/** Merges several collections into one. Refusals have the status 200, and a `message`. */
export const merging: ViewerRoutes = {
  "POST api/mergecollections/validateCollections": (call) => ({
    ...NOTHING,
    ...aboutCollections(call, (_, [first]) => ({ isExclude: first?.isExclude === true })),
  }),
  "POST api/mergecollections": (call) => ({ ...NOTHING, ...aboutCollections(call, merge) }),
};

interface Merged extends Collection {
  readonly isChecked: boolean;
  readonly held: ReadonlySet<Member>;
}

/**
 * Each function returns whether a member belongs to the result. It gets the collections that contain the
 * member, and the number of all collections.
 */
const MERGE_TYPES = new Map<unknown, (holders: readonly Merged[], count: number) => boolean>([
  ["all", () => true],
  ["shared", (holders, count) => holders.length === count],
  ["different", (holders) => holders.length === 1],
  ["sharedChecked", (holders) => holders.every(({ isChecked }) => isChecked)],
]);

function aboutCollections(
  call: ViewerCall,
  answer: (call: ViewerCall, collections: readonly Merged[], dimension: Dimension) => object,
): object {
  const { mergeCollectionKeyDimension } = toFields(call.body.mergeOptions);
  const dimension = readDimension(call.state.company, mergeCollectionKeyDimension);
  if (!dimension) return { message: "There are no such members." };
  const saved = listCollections(call).filter(
    ({ dimensionIds }) => dimensionIds === formatDimensionIds(dimension),
  );
  const requestedCollections = toList(call.body.collections).map(toFields);
  const found = requestedCollections.flatMap(({ id, isChecked }) => {
    const collection = saved.find((one) => one.id === id);
    if (!collection) return [];
    return [{ ...collection, isChecked: isChecked === true, held: new Set(collection.members) }];
  });
  if (found.length < requestedCollections.length)
    return { message: "One of these collections no longer exists." };
  if (found.length < 2) return { message: "Please choose at least two collections." };
  const different = found.find(({ isExclude }) => isExclude !== found[0]?.isExclude);
  if (different) {
    const message = `Some of these collections name who is left out, others who belongs to them: “${found[0]?.name}” and “${different.name}”.`;
    return { message };
  }
  return answer(call, found, dimension);
}

function merge(
  { state: { company }, body }: ViewerCall,
  collections: readonly Merged[],
  dimension: Dimension,
): object {
  const { mergeType, isExclude } = toFields(body.mergeOptions);
  const belongs = MERGE_TYPES.get(mergeType);
  if (!belongs) return { message: "There is no such way to merge collections." };
  const members = dimension.members.filter((member) => {
    const holders = collections.filter((one) => one.held.has(member));
    return holders.length > 0 && belongs(holders, collections.length);
  });
  if (members.length === 0) return { message: `No ${dimension.name} would be left.` };
  return {
    ...describeDimension(company, dimension),
    members: members.map(({ hostCode, name }) => ({ value: hostCode, name })),
    isExclude: isExclude === true,
  };
}
