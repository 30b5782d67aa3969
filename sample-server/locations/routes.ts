import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import type { Filter } from "../company/query.ts";
import { describeOption } from "../dashboards/memberPages.ts";
import type { SignedInCall, SignedInRoutes } from "../routing.ts";
import {
  ALL_MEMBERS,
  findMembers,
  readSelections,
  toKeyText,
} from "../widgets/drills/selections.ts";
import { parse } from "../widgets/json.ts";
import { makeMemberTest, readSearch } from "../widgets/memberTest.ts";
import { findLocations } from "./findLocations.ts";

export const locations: SignedInRoutes = {
  "location/getLocations": ({ fields, state }: SignedInCall) => {
    const { company } = state;
    const filters = readSelections(company, parse(fields.selections));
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
    return describeFilter(dimension, index, chosen ? findMembers(chosen) : []);
  });
}

function describeFilter(
  dimension: Dimension,
  index: number,
  chosen: ReturnType<typeof findMembers>,
) {
  return {
    id: index + 1,
    type: "dimensionFilter",
    title: dimension.name,
    filterType: "selectMany",
    properties: { keyDim: { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1 } },
    options: [],
    selectedOptions: chosen.map(describeOption),
  };
}

/** Returns the members that the user can select in a filter for locations. */
export function listLocationMembers({ fields, state }: SignedInCall): object {
  const { company } = state;
  const dimensions = listDimensions(company);
  const index = dimensions.findIndex((each) => toKeyText(each) === fields.filterKeyDimension);
  const dimension = dimensions[index];
  if (!dimension) return { filters: [] };
  const { members } = dimension;
  if (fields.memberSearchText !== undefined) {
    const isFound = makeMemberTest(readSearch(fields.memberSearchText, fields));
    return { options: members.filter(isFound).map(describeOption) };
  }
  const all = { name: `All (${members.length})`, value: ALL_MEMBERS };
  const options = [all, ...members.map(describeOption)];
  return { filters: [{ ...describeFilter(dimension, index, []), options }] };
}
