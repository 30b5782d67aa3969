import { writeIndex } from "../collections/indexes.ts";
import type { Company } from "../company/company.ts";
import type { Filter } from "../company/query.ts";
import type { ReceivedRequest } from "../requests.ts";
import { readHostCodes, toKeyText } from "../widgets/drills/selections.ts";
import { parse, toFields } from "../widgets/json.ts";

/**
 * Reads the stores to which the user limits all dashboards. Their host codes are URL-encoded inside the JSON
 * text.
 */
export function readChosenLocations(company: Company, text: string | undefined): readonly Filter[] {
  const codes: unknown = parse(text);
  const hostCodes = Array.isArray(codes)
    ? codes.map((code) => decodeURIComponent(String(code)))
    : [];
  return hostCodes.length > 0 ? [{ dimension: company.dimensions.store, hostCodes }] : [];
}

/**
 * Adds the stores to which the user limits all dashboards to the filters of a saved dashboard, so that other
 * users see the same figures. If the dashboard is already filtered by stores, they become a second filter.
 */
export function turnIntoFilter(
  company: Company,
  fields: ReceivedRequest["fields"],
): ReceivedRequest["fields"] {
  const [chosen] = readChosenLocations(company, fields.locationSelections);
  if (!chosen) return fields;
  const { keyId, dimId } = chosen.dimension;
  const selections = toFields(parse(fields.workspaceFilters));
  const given = toFields(selections.dimension);
  const own = toKeyText(chosen.dimension);
  const isExcluded = toFields(selections.isExcluded)[own] === true;
  const before = readHostCodes(given[own]);
  // If the dashboard is saved again, its filter already contains these stores.
  if (!isExcluded && before.join() === chosen.hostCodes.join()) return fields;
  const isTaken = isExcluded || before.length > 0;
  const key = isTaken ? writeIndex({ keyId, dimId, mark: crypto.randomUUID().slice(0, 8) }) : own;
  const dimension = { ...given, [key]: chosen.hostCodes };
  return { ...fields, workspaceFilters: JSON.stringify({ ...selections, dimension }) };
}
