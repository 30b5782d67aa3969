import { decodeHostCode } from "../../../shared/core/base64.ts";
import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { createSelectMembersStep } from "./steps.ts";

/** The key and dimension to which the members in an area of a map belong. */
interface AreaKey {
  readonly keyId?: number | string;
  readonly dimId?: number;
}

/**
 * Returns the step with which later requests repeat a filter by an area of a map. Only the server knows the
 * members in this area, so they are taken from the `filters` in its answer. Returns undefined if they are
 * missing there.
 */
export function createAreaFilterStep(
  filters: readonly JsonObject[],
  key: AreaKey,
): DownLevel | undefined {
  const filter = filters.find((item) => isFilterOfKey(item, "workspace", key));
  return filter && createSelectMembersStep(filter);
}

/**
 * Returns the step with which later requests repeat a drill into the members in an area of a map. Returns
 * undefined if the `filters` in the server's answer don't contain these members.
 */
export function createAreaDrillStep(
  filters: readonly JsonObject[],
  key: AreaKey,
): DownLevel | undefined {
  const filter = filters.find(
    (item) => isFilterOfKey(item, "breadcrumb", key) && listHostCodes(item).length > 0,
  );
  if (!filter) return undefined;
  const isEncoded = [
    filter,
    ...filters.filter((item) => isFilterOfKey(item, "workspace", key)),
  ].some(({ type }) => type === "filterWidget");
  // Filters of this type contain host codes that are already decoded. Don't decode them again, because a
  // plain code can look like base64.
  const isDecoded = filter.type === "filterWidget" && !Array.isArray(filter.memberHostCodes);
  const codes = listHostCodes(filter);
  return {
    keyId: key.keyId,
    dimensionId: key.dimId,
    hostCodes: isEncoded && !isDecoded ? codes.map(decodeHostCode) : codes,
  };
}

function isFilterOfKey(item: JsonObject, group: string, key: AreaKey): boolean {
  return (
    item.group === group && keyDimensionIdOf(item) === keyDimensionIdOf(key) && !item.collection
  );
}

function listHostCodes({ memberHostCodes, members }: JsonObject): readonly string[] {
  const codesOrMembers = Array.isArray(memberHostCodes) ? memberHostCodes : members;
  if (!Array.isArray(codesOrMembers)) return [];
  const codes = codesOrMembers.map((member) => (isObject(member) ? member.value : member));
  return codes.filter((code) => typeof code === "string");
}
