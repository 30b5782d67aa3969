import { areShallowEqual } from "../../../shared/core/areShallowEqual.ts";
import { type JsonObject, toObjects } from "../../../shared/core/json.ts";
import { addExcludedLabel } from "../../widgets/addExcludedLabel.ts";
import { keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";

/**
 * Returns a function that formats the filters in a widget's path. For these, servers without the feature
 * `filterBreadcrumbMemberNameFix` send codes instead of names, so the names are taken from the widget's
 * `tooltipData`.
 */
export function createFilterFormatter(
  widget: Widget,
  host: WidgetHost,
): (item: JsonObject) => string {
  const formatWithoutCodes = ({ collection, displayText, isExclude, members }: JsonObject) => {
    const names = toObjects(members).map(({ name, value }) => name || value);
    const text = String(displayText || names.join(", "));
    // `displayText` already says that the members are excluded. But if it is the name of a collection, it
    // doesn't.
    const saysExcluded = displayText && !collection;
    return isExclude && !saysExcluded ? addExcludedLabel(text, host.texts) : text;
  };
  if (host.features.hasFeature("filterBreadcrumbMemberNameFix")) return formatWithoutCodes;
  const summaries = widget.breadcrumbFilters ? undefined : widget.tooltipData?.filters;
  const members = new Map(
    toObjects(summaries).map((summary) => [keyDimensionIdOf(summary), summary]),
  );
  const { hostCodeDisplayDimensions, hostCodeDisplayOption } = host.preferences;
  const keysWithCodes = new Set(toObjects(hostCodeDisplayDimensions).map(keyDimensionIdOf));
  return (item) => {
    const key = keyDimensionIdOf(item);
    const summary = item.groupByCollection ? undefined : members.get(key);
    const member = item.type === "firstBy" ? undefined : findOnlyMember(item, summary);
    if (!member) return formatWithoutCodes(item);
    const text = keysWithCodes.has(key) ? formatMember(member, hostCodeDisplayOption) : member.name;
    return item.isExclude ? addExcludedLabel(text, host.texts) : text;
  };
}

interface Member {
  readonly name: string;
  readonly hostCode: string;
}

/**
 * Returns the member that is selected in the filter `item`. Its name comes from `summary`, which describes
 * the widget's filters. Undefined if several members are selected, or if the name is unknown.
 */
function findOnlyMember(item: JsonObject, summary: JsonObject | undefined): Member | undefined {
  const filters = toObjects(summary?.filters);
  const codes = toObjects(item.members).map(({ value }) => value);
  const hasSameMembers = ({ members }: JsonObject) =>
    filters.length === 1 ||
    areShallowEqual(
      toObjects(members).map(({ hostCode }) => hostCode),
      codes,
    );
  const [member, ...others] = toObjects(filters.find(hasSameMembers)?.members);
  if (typeof member?.name !== "string" || member.name === "" || others.length > 0) return undefined;
  return { name: member.name, hostCode: String(member.hostCode ?? "") };
}

function formatMember({ name, hostCode }: Member, option: string | undefined): string {
  if (option === "prefix") return `${hostCode} ${name}`;
  if (option === "suffix") return `${name} ${hostCode}`;
  return option === "hostCodeOnly" ? hostCode : name;
}
