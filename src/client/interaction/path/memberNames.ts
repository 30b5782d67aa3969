import { isSameList } from "../../../shared/core/isSameList.ts";
import { type JsonObject, toObjects } from "../../../shared/core/json.ts";
import { keyTextOf } from "../../widgets/keyDimension.ts";
import { markExcluded } from "../../widgets/markExcluded.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";

/**
 * How the filters of a widget's breadcrumb read. Without `filterBreadcrumbMemberNameFix`, servers name
 * members there by their codes: their names stand in the summary of the widget.
 */
export function memberNamesOf(widget: Widget, host: WidgetHost): (item: JsonObject) => string {
  const textOf = ({ collection, displayText, isExclude, members }: JsonObject) => {
    const names = toObjects(members).map(({ name, value }) => name || value);
    const text = String(displayText || names.join(", "));
    // The server's own words say which members are left out, but for the name of a collection.
    const isTold = displayText && !collection;
    return isExclude && !isTold ? markExcluded(text, host.texts) : text;
  };
  if (host.features.hasFeature("filterBreadcrumbMemberNameFix")) return textOf;
  const summaries = widget.breadcrumbFilters ? undefined : widget.tooltipData?.filters;
  const members = new Map(toObjects(summaries).map((summary) => [keyTextOf(summary), summary]));
  const { hostCodeDisplayDimensions, hostCodeDisplayOption } = host.preferences;
  const withCodes = new Set(toObjects(hostCodeDisplayDimensions).map(keyTextOf));
  return (item) => {
    const key = keyTextOf(item);
    const summary = item.groupByCollection ? undefined : members.get(key);
    const member = item.type === "firstBy" ? undefined : onlyMemberOf(item, summary);
    if (!member) return textOf(item);
    const text = withCodes.has(key) ? writeMember(member, hostCodeDisplayOption) : member.name;
    return item.isExclude ? markExcluded(text, host.texts) : text;
  };
}

interface Member {
  readonly name: string;
  readonly hostCode: string;
}

/**
 * Undefined unless the filter selects exactly one member that has a name. Others may be about the same
 * dimension: only its members tell which one is meant then.
 */
function onlyMemberOf(item: JsonObject, summary: JsonObject | undefined): Member | undefined {
  const filters = toObjects(summary?.filters);
  const codes = toObjects(item.members).map(({ value }) => value);
  const isMeant = ({ members }: JsonObject) =>
    filters.length === 1 ||
    isSameList(
      toObjects(members).map(({ hostCode }) => hostCode),
      codes,
    );
  const [member, ...others] = toObjects(filters.find(isMeant)?.members);
  if (typeof member?.name !== "string" || member.name === "" || others.length > 0) return undefined;
  return { name: member.name, hostCode: String(member.hostCode ?? "") };
}

function writeMember({ name, hostCode }: Member, option: string | undefined): string {
  if (option === "prefix") return `${hostCode} ${name}`;
  if (option === "suffix") return `${name} ${hostCode}`;
  return option === "hostCodeOnly" ? hostCode : name;
}
