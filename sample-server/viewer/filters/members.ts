import { findDimension, listDimensions } from "../../company/company.ts";
import { describeDimension } from "../../widgets/drills/selections.ts";
import { makeSearchTest } from "../../widgets/memberTest.ts";
import type { ViewerCall, ViewerRoutes } from "../routing.ts";

/** Lists the dimensions and members from which users make filters. */
export const members: ViewerRoutes = {
  "GET api/keydimensions": ({ state: { company } }) =>
    listDimensions(company).map((dimension) => describeDimension(company, dimension)),
  "GET api/members": findMembers,
};

/**
 * The maximum length of the list, because users don't read longer ones. They can search for the other
 * members.
 */
const MOST_MEMBERS = 200;

function findMembers({ state, fields }: ViewerCall): unknown {
  const { keyId, dimId, search } = fields;
  const dimension = findDimension(state.company, Number(keyId), Number(dimId ?? -1));
  const found = dimension?.members.filter(makeSearchTest({ searchText: search })) ?? [];
  return {
    records: found
      .slice(0, MOST_MEMBERS)
      .map(({ hostCode, name }) => ({ hostcode: hostCode, name })),
    total: found.length,
  };
}
