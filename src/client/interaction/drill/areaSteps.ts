import { decodeBase64 } from "../../../shared/core/base64.ts";
import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { keyTextOf } from "../../widgets/keyDimension.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { selectMembers } from "./steps.ts";

/** What members in the marked part of a map belong to. */
interface AreaKey {
  readonly keyId?: number | string;
  readonly dimId?: number;
}

/**
 * The step that repeats a filter by a part of a map. The server has found its members: they stand in
 * the filters that it answered. Undefined if they don't.
 */
export function filterByArea(filters: readonly JsonObject[], key: AreaKey): DownLevel | undefined {
  const filter = filters.find((item) => isAbout(item, "workspace", key));
  return filter && selectMembers(filter);
}

/** The same for a drill into all members there. */
export function drillIntoArea(filters: readonly JsonObject[], key: AreaKey): DownLevel | undefined {
  const filter = filters.find(
    (item) => isAbout(item, "breadcrumb", key) && codesOf(item).length > 0,
  );
  if (!filter) return undefined;
  const isEncoded = [filter, ...filters.filter((item) => isAbout(item, "workspace", key))].some(
    ({ type }) => type === "filterWidget",
  );
  // Its members were decoded as they came, and a plain code can have the form of an encoded one.
  const isDecoded = filter.type === "filterWidget" && !Array.isArray(filter.memberHostCodes);
  const codes = codesOf(filter);
  return {
    keyId: key.keyId,
    dimensionId: key.dimId,
    hostCodes: isEncoded && !isDecoded ? codes.map(decodeBase64) : codes,
  };
}

function isAbout(item: JsonObject, group: string, key: AreaKey): boolean {
  return item.group === group && keyTextOf(item) === keyTextOf(key) && !item.collection;
}

function codesOf({ memberHostCodes, members }: JsonObject): readonly string[] {
  const given = Array.isArray(memberHostCodes) ? memberHostCodes : members;
  if (!Array.isArray(given)) return [];
  const codes = given.map((member) => (isObject(member) ? member.value : member));
  return codes.filter((code) => typeof code === "string");
}
