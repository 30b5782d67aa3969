import { type Company, findDimension } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import { refuse } from "../../routing.ts";
import { findFilterMembers, formatDimensionIds } from "../../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../../widgets/json.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import type { HandlerCall } from "../dataHandler.ts";
import { readItem } from "../dynamic-filters/passing.ts";
import { type ViewerCall, type ViewerRoutes, withDashboardInPath } from "../routing.ts";

const ALL_STORES = "1 -1";
/** A code that no member has, so that a filter with it excludes all members. */
const NOBODY = "-";

/** Filters that limit what the recipients of a dashboard can see: members, collections and rules. */
export const recipientFilters: ViewerRoutes = {
  "GET api/dashboards/:sid/recipient-filters": withDashboardInPath(
    (dashboard) => dashboard.recipientFilters,
  ),
  "POST api/dashboards/:sid/recipient-filters": withDashboardInPath(apply),
};

function apply(dashboard: OpenDashboard, { state, body }: ViewerCall): unknown {
  const items = toList(body.filterItems);
  const read = (filters: Fields) =>
    items.map((item) => readItem({ dashboard: { filters }, state }, toFields(item)));
  const errorMessage = read(dashboard.filters).find((one) => typeof one === "string");
  if (errorMessage !== undefined) return { errorMessage };
  return dashboard.filterForRecipients({
    items,
    select: (filters) => read(filters).map(writeSelection),
  });
}

/** After a change of dates, rules may no longer select any member. The dashboard then shows no figures. */
function writeSelection(found: Filter | string): Fields {
  if (typeof found === "string") return { dimension: { [ALL_STORES]: [NOBODY] } };
  const { dimension, hostCodes, isExcluded = false } = found;
  const key = formatDimensionIds(dimension);
  return { dimension: { [key]: hostCodes }, isExcluded: { [key]: isExcluded } };
}

/** Returns the current names of the chosen members, and the texts for a filter with them. */
export function describeMembers({ company, fields }: HandlerCall): unknown {
  const { keyId, dimId, memberHostCodes } = toFields(parseJson(fields.filterItem));
  const dimension = findDimension(company, Number(keyId), Number(dimId ?? -1));
  if (!dimension) return refuse(400, "Please choose whose members are meant.");
  const hostCodes = toList(memberHostCodes).map(String);
  return {
    selectedMembers: {
      records: findFilterMembers({ dimension, hostCodes }).map(({ hostCode, name }) => ({
        hostcode: hostCode,
        name,
      })),
    },
    excludeChecked: fields.excludeChecked === "true",
    ...describeTexts(company, dimension),
  };
}

function describeTexts({ dimensions }: Company, { key, keyId, dimId, name }: Dimension) {
  const keyName = dimensions[key].name;
  return {
    keyDim: { keyId, dimId: dimId ?? -1 },
    collectionListDisplayText: name,
    keyDimensionGroupText: keyName,
    keyDimText: dimId === undefined ? name : `<em>${name}</em> ${keyName}`,
  };
}
