import { listAll } from "../collections/keyDimensions.ts";
import { findDimension } from "../company/company.ts";
import { describeDimension } from "../widgets/drills/selections.ts";
import { makeMemberTest } from "../widgets/memberTest.ts";
import type { ViewerCall, ViewerRoutes } from "./routing.ts";

/** What filters are made of. */
export const members: ViewerRoutes = {
  "GET api/keydimensions": ({ state: { company } }) =>
    listAll(company).map(([, dimension]) => describeDimension(company, dimension)),
  "GET api/members": findMembers,
  "GET api/collections": listCollections,
};

/** A list is to be read. Who misses a member in it searches. */
const MOST_MEMBERS = 200;

function findMembers({ state, fields }: ViewerCall): unknown {
  const { keyId, dimId, search } = fields;
  const dimension = findDimension(state.company, Number(keyId), Number(dimId ?? -1));
  const found = dimension?.members.filter(makeMemberTest({ searchText: search })) ?? [];
  return {
    records: found
      .slice(0, MOST_MEMBERS)
      .map(({ hostCode, name }) => ({ hostcode: hostCode, name })),
    total: found.length,
  };
}

/** Private ones belong to the phone client's own lists. */
function listCollections({ state, session }: ViewerCall): unknown {
  const categories = new Map(session.dataSet.categories.map(({ id, name }) => [id, name]));
  const { company, collections } = state;
  return collections.entries.flatMap((entry) => {
    const category = categories.get(entry.categoryId);
    const [keyId, dimId] = entry.keyText.split(" ").map(Number);
    const dimension = findDimension(company, keyId, dimId);
    if (entry.type === "folder" || !category || !dimension) return [];
    const { id, name, categoryId, isExclude } = entry;
    return {
      ...describeDimension(company, dimension),
      ...{ id, name, categoryId, category, isExclude },
      members: entry.members.map((member) => ({ value: member.hostCode, name: member.name })),
    };
  });
}
