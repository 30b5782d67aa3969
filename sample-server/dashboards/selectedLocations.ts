import { formatCollectionKey } from "../collections/collectionKeys.ts";
import type { Company } from "../company/company.ts";
import type { Filter } from "../company/query.ts";
import type { ReceivedRequest } from "../requests.ts";
import { formatDimensionIds, readHostCodes } from "../widgets/drills/selections.ts";
import { parseJson, toFields } from "../widgets/json.ts";

/**
 * Reads the stores to which the user limits all dashboards. Their host codes are URL-encoded inside the JSON
 * text.
 */
export function readSelectedLocations(
  company: Company,
  text: string | undefined,
): readonly Filter[] {
  const codes: unknown = parseJson(text);
  const hostCodes = Array.isArray(codes)
    ? codes.map((code) => decodeURIComponent(String(code)))
    : [];
  return hostCodes.length > 0 ? [{ dimension: company.dimensions.store, hostCodes }] : [];
}

/**
 * Adds the stores to which the user limits all dashboards to the filters of a saved dashboard, so that other
 * users see the same figures. If the dashboard is already filtered by stores, they become a second filter.
 */
export function addLocationsToFilters(
  company: Company,
  fields: ReceivedRequest["fields"],
): ReceivedRequest["fields"] {
  const [locationFilter] = readSelectedLocations(company, fields.locationSelections);
  if (!locationFilter) return fields;
  const { keyId, dimId } = locationFilter.dimension;
  const selections = toFields(parseJson(fields.workspaceFilters));
  const filteredMembers = toFields(selections.dimension);
  const storeKey = formatDimensionIds(locationFilter.dimension);
  const isExcluded = toFields(selections.isExcluded)[storeKey] === true;
  const filteredStores = readHostCodes(filteredMembers[storeKey]);
  // If the dashboard is saved again, its filter already contains these stores.
  if (!isExcluded && filteredStores.join() === locationFilter.hostCodes.join()) return fields;
  const isStoreFilterUsed = isExcluded || filteredStores.length > 0;
  const key = isStoreFilterUsed
    ? formatCollectionKey({ keyId, dimId, randomId: crypto.randomUUID().slice(0, 8) })
    : storeKey;
  const dimension = { ...filteredMembers, [key]: locationFilter.hostCodes };
  return { ...fields, workspaceFilters: JSON.stringify({ ...selections, dimension }) };
}
