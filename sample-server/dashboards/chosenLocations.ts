import type { Company } from "../company/company.ts";
import type { Filter } from "../company/query.ts";
import { parse } from "../widgets/json.ts";

/** The stores to which a client limits its dashboards. Their codes are encoded once more. */
export function readChosenLocations(company: Company, text: string | undefined): readonly Filter[] {
  const codes: unknown = parse(text);
  const hostCodes = Array.isArray(codes)
    ? codes.map((code) => decodeURIComponent(String(code)))
    : [];
  return hostCodes.length > 0 ? [{ dimension: company.dimensions.store, hostCodes }] : [];
}
