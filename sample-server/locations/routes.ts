import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import type { Filter } from "../company/query.ts";
import { describeMemberOption } from "../dashboards/memberPages.ts";
import type { SignedInCall, SignedInRoutes } from "../routing.ts";
import {
  ALL_MEMBERS,
  findFilterMembers,
  formatDimensionIds,
  readMemberFilters,
} from "../widgets/drills/selections.ts";
import { parseJson } from "../widgets/json.ts";
import { makeSearchTest, readMemberSearch } from "../widgets/memberTest.ts";
import { findLocations } from "./findLocations.ts";

export const locations: SignedInRoutes = {
  "location/getLocations": ({ fields, state }: SignedInCall) => {
    const { company } = state;
    const filters = readMemberFilters(company, parseJson(fields.selections));
    return {
      ...findLocations(company, fields, filters),
      ...(fields.includeFilters === "true" && { filters: describeFilters(company, filters) }),
    };
  },
};

/** The dimensions by which a search for locations can be filtered. */
function listDimensions({ dimensions }: Company): readonly Dimension[] {
  return [dimensions.region, dimensions.department];
}

function describeFilters(company: Company, filters: readonly Filter[]) {
  return listDimensions(company).map((dimension, index) => {
    const chosen = filters.find((filter) => filter.dimension === dimension);
    return describeFilter(dimension, index, chosen ? findFilterMembers(chosen) : []);
  });
}

function describeFilter(
  dimension: Dimension,
  index: number,
  chosen: ReturnType<typeof findFilterMembers>,
) {
  return {
    id: index + 1,
    type: "dimensionFilter",
    title: dimension.name,
    filterType: "selectMany",
    properties: { keyDim: { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1 } },
    options: [],
    selectedOptions: chosen.map(describeMemberOption),
  };
}

/** Returns the members that the user can select in a filter for locations. */
export function answerLocationFilterMembers({ fields, state }: SignedInCall): object {
  const { company } = state;
  const dimensions = listDimensions(company);
  const index = dimensions.findIndex(
    (each) => formatDimensionIds(each) === fields.filterKeyDimension,
  );
  const dimension = dimensions[index];
  if (!dimension) return { filters: [] };
  const { members } = dimension;
  if (fields.memberSearchText !== undefined) {
    const isFound = makeSearchTest(readMemberSearch(fields.memberSearchText, fields));
    return { options: members.filter(isFound).map(describeMemberOption) };
  }
  const all = { name: `All (${members.length})`, value: ALL_MEMBERS };
  const options = [all, ...members.map(describeMemberOption)];
  return { filters: [{ ...describeFilter(dimension, index, []), options }] };
}
