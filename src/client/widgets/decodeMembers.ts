import { decodeHostCode } from "../../shared/core/base64.ts";
import { isObject, type JsonObject, toList, toObject } from "../../shared/core/json.ts";
import { type Filter, type FilterMember, readFilterMembers } from "./Filter.ts";
import type { DownLevel } from "./WidgetParameters.ts";

/**
 * Decodes the host codes of selected members, because servers may send them in base64 (strict:
 * `encodeMember`). Codes that the client has sent before come back unchanged, so those in `sent` are not
 * decoded. They may only look like base64.
 */
export function decodeMembers(
  members: readonly FilterMember[],
  sent: ReadonlySet<unknown>,
): readonly FilterMember[] {
  return members.map((member) =>
    typeof member.value !== "string" || sent.has(member.value)
      ? member
      : { ...member, value: decodeHostCode(member.value) },
  );
}

/**
 * Decodes the host codes in the filters of an answer. Codes that the request has sent in its `steps` or
 * `filters` come back unchanged.
 */
export function decodeFilters(
  answer: JsonObject,
  steps: readonly DownLevel[] = [],
  filters: readonly Filter[],
): JsonObject {
  if (!Array.isArray(answer.filters)) return answer;
  const chosen = filters.flatMap((filter) => filter.chosenMembers.map(({ value }) => value));
  const sent = new Set([...chosen, ...steps.flatMap(hostCodesIn)]);
  const decode = (item: JsonObject) => {
    const members = item.type === "filterWidget" && readFilterMembers(item.members);
    return members ? { ...item, members: decodeMembers(members, sent) } : item;
  };
  return { ...answer, filters: answer.filters.filter(isObject).map(decode) };
}

/** Returns all host codes in a drill step, in any of its formats. */
function hostCodesIn(step: JsonObject): readonly unknown[] {
  const { filterItem, hostCode, hostCodes, path, widgetFilters } = step;
  const { dimension } = toObject(widgetFilters);
  const chosen = [toObject(filterItem).members, ...Object.values(toObject(dimension))];
  return [
    hostCode,
    ...toList(hostCodes),
    ...toList<JsonObject>(path).flatMap(hostCodesIn),
    // Servers without `privateCollections` get only the codes, not objects with codes and names.
    ...chosen.flatMap(toList).map((member) => (isObject(member) ? member.value : member)),
  ];
}
