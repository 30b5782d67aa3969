import { findDimension, findDimensionId } from "../../company/company.ts";
import type { DimensionId } from "../../company/dimensions.ts";
import type { ViewerCall, ViewerRoutes } from "../routing.ts";

interface CohortGroup {
  readonly id: number;
  readonly name: string;
}

/** Groups of members that the company compares with each other. Only some dimensions have such groups. */
const GROUPS: Readonly<Partial<Record<DimensionId, readonly CohortGroup[]>>> = {
  store: [
    { id: 11, name: "Stores of the Same Size" },
    { id: 12, name: "Seaside Stores" },
    { id: 13, name: "Opened in the Same Year" },
  ],
  region: [
    { id: 21, name: "Neighbouring Regions" },
    { id: 22, name: "Regions with an Own Warehouse" },
  ],
  category: [{ id: 31, name: "Categories of the Same Season" }],
};

export const cohorts: ViewerRoutes = { "GET api/cohorts/:keyId/:dimId": listCohorts };

function listCohorts({ state: { company }, path }: ViewerCall): unknown {
  const dimension = findDimension(company, Number(path.keyId), Number(path.dimId));
  const id = findDimensionId(company, dimension);
  return (id && GROUPS[id]) ?? [];
}
