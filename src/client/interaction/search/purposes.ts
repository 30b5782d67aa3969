import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { isTextOf } from "../../../shared/text/comparedTexts.ts";
import { format, type Texts } from "../../../shared/text/texts.ts";
import type { Member } from "../../member-picker/MemberList.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import { type KeyDimension, keyTextOf } from "../../widgets/keyDimension.ts";
import { pinKeyOf, pinnedMembersOf } from "../../widgets/pinnedMembers.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import { focusMembers, selectMembers } from "../drill/steps.ts";
import { ofAllWidgets } from "../path/PathStep.ts";

/** Stands for the average of all members where a filter names them. */
const AVERAGE = "*****AVERAGE ALL*****";

/** What a user searches the members of a widget for. */
export interface SearchPurpose {
  /** What the members are of. */
  readonly title: string;
  readonly submitText: string;
  /** In place of it once nothing is chosen of what was before. */
  readonly clearText?: string;
  /** The members chosen now. Without them, the server tells. */
  readonly selected?: readonly Member[];
  readonly selectedFormat?: string;
  /** The filter that the members are of. */
  readonly filterItem?: JsonObject;
  readonly isReadOnly?: boolean;
  /** Whether a tap can lead the widget to a member. */
  readonly canGoTo?: boolean;
  /** What is asked of the server once members are chosen. */
  readonly choose: (members: readonly Member[]) => WidgetUpdate;
}

/** To find members of what the widget is grouped by. */
export function searchWidget(widget: Widget, host: WidgetHost, by: KeyDimension): SearchPurpose {
  return widget.isSingleMember ? toFocus(widget, host, by) : toPin(widget, host, by);
}

function toPin(widget: Widget, { parameters, texts }: WidgetHost, by: KeyDimension): SearchPurpose {
  return {
    title: titleOf(by),
    submitText: texts.PIN,
    clearText: texts.UNPIN_ALL,
    selected: pinnedMembersOf(widget, parameters).map(nameByCode),
    selectedFormat: texts.PINNED_WITH_NUM,
    canGoTo: true,
    choose: (members) => {
      const key = pinKeyOf(widget);
      const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
      const { [key]: _, ...others } = pinned ?? {};
      const own = members.length > 0 && { [key]: members.map(({ hostCode }) => hostCode) };
      return { parameters: { searchedMembersByKeyDimension: { ...others, ...own } } };
    },
  };
}

function toFocus(widget: Widget, { texts }: WidgetHost, by: KeyDimension): SearchPurpose {
  return {
    title: titleOf(by),
    submitText: texts.FOCUS_ON,
    selected: membersOfPath(widget).map(nameByCode),
    choose: (members) => ({
      downLevel: focusMembers(
        by,
        members.map(({ hostCode }) => hostCode),
      ),
    }),
  };
}

/** To look at the members of one of the widget's filters, or to choose others. */
export function searchFilter(
  filterItem: JsonObject,
  host: WidgetHost,
  isReadOnly: boolean,
): SearchPurpose {
  const { texts } = host;
  const { dimensionDescription, isExclude, keyDescription, name } = filterItem;
  const title = String(dimensionDescription || keyDescription || name || "");
  return {
    title: isExclude ? format(texts.EXCLUDED_KEY_DIM, title) : title,
    submitText: texts.IDS_BTN_APPLY_A,
    filterItem,
    isReadOnly,
    choose: (chosen) => {
      const members = chosen.map((member) => ({
        value: isAverage(member, texts) ? AVERAGE : member.hostCode,
        name: member.name,
      }));
      const memberHostCodes = chosen.map(({ hostCode }) => hostCode);
      const downLevel = selectMembers({ ...filterItem, members, memberHostCodes });
      if (filterItem.group !== "workspace") return { downLevel };
      const same = findSame(host.filters, filterItem);
      const filters = host.filters.map((filter) =>
        same.includes(filter) ? filter.choosing(members) : filter,
      );
      return { downLevel, filters, fields: { ...ofAllWidgets, includeFilters: true } };
    },
  };
}

/** The server calls a row so that it adds to a list of members. */
export function isAverage({ hostCode }: Member, texts: Texts): boolean {
  // A part of it in another language may be the code of a member.
  return hostCode.includes(texts.AVERAGE_ABREV) || isTextOf("AVERAGE_ABREV", hostCode);
}

function titleOf({ displayText }: KeyDimension): string {
  return typeof displayText === "string" ? displayText : "";
}

function nameByCode(hostCode: string): Member {
  return { hostCode, name: hostCode };
}

/** Those that a widget of a single member is led to. */
function membersOfPath({ viewerPath }: Widget): readonly string[] {
  const items: unknown = viewerPath?.viewerPathItems;
  const by = Array.isArray(items)
    ? items.find((item) => isObject(item) && item.isByPathItem === true)
    : undefined;
  const hostCodes: readonly unknown[] = Array.isArray(by?.hostCodes) ? by.hostCodes : [];
  return hostCodes.map(String).filter((hostCode) => hostCode !== ALL_MEMBERS);
}

/** Of several choices without a name that are of the same members, the server's word for each tells which. */
function findSame(filters: readonly Filter[], filterItem: JsonObject): readonly Filter[] {
  const same = filters.filter((filter) => isSameFilter(filter, filterItem));
  const named = same.filter(({ identifier }) => identifier === filterItem.identifier);
  return named.length > 0 ? named : same;
}

/**
 * Whether one of the widget's `filters` stands for this filter of the dashboard. Only the latter can have
 * the older form, which knows no groups.
 */
export function isSameFilter(
  filter: Filter,
  { type, group, collection, ...by }: JsonObject,
): boolean {
  const isAlike = filter.isOld
    ? group === "workspace"
    : filter.type === type && filter.group === group;
  const idsOf = (given: unknown) =>
    isObject(given) ? [given.id, given.categoryId].join(" ") : undefined;
  return (
    isAlike &&
    filter.keyDimension === keyTextOf(by) &&
    idsOf(filter.collection) === idsOf(collection)
  );
}
