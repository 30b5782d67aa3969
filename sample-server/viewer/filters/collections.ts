import type { Collection } from "../../collections/Collections.ts";
import { saveCollection } from "../../collections/routes.ts";
import { findDimension } from "../../company/company.ts";
import { describeDimension } from "../../widgets/drills/selections.ts";
import { refuseOnError, type ViewerCall, type ViewerRoutes } from "../routing.ts";

/** Lists and saves collections, which users can also use in the phone client. */
export const collections: ViewerRoutes = {
  "GET api/collections": (call) => listCollections(call).map((entry) => describe(call, entry)),
  "POST api/collections": save,
};

/** Leaves out private collections, which only the phone client shows. */
export function listCollections({ state, session }: ViewerCall): readonly Collection[] {
  const categories = new Set(session.dataSet.categories.map(({ id }) => id));
  return state.collections.entries
    .filter((entry) => entry.type === "collection")
    .filter(({ categoryId }) => categories.has(categoryId));
}

function describe({ state: { company }, session }: ViewerCall, collection: Collection): object {
  const { id, name, categoryId, isExclude, dimensionIds } = collection;
  const [keyId, dimId] = dimensionIds.split(" ").map(Number);
  const dimension = findDimension(company, keyId, dimId);
  const category = session.dataSet.categories.find((each) => each.id === categoryId)?.name;
  return {
    ...(dimension && describeDimension(company, dimension)),
    id,
    name,
    categoryId,
    category,
    isExclude,
    members: collection.members.map((member) => ({ value: member.hostCode, name: member.name })),
  };
}

/** Saves the collection in the first category that the user may change. */
function save(call: ViewerCall): unknown {
  const category = call.session.dataSet.categories.find(({ hasModifyRights }) => hasModifyRights);
  return refuseOnError(saveCollection(call, { ...call.body, categoryId: category?.id }));
}
