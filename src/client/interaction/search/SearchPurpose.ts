import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import { format, type Texts } from "../../../shared/text/texts.ts";
import type { Member } from "../../member-picker/MemberList.ts";
import type { Filter } from "../../widgets/Filter.ts";
import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import type { KeyDimension } from "../../widgets/keyDimension.ts";
import { pinnedMembersKeyOf, pinnedMembersOf } from "../../widgets/pinnedMembers.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import { createFocusMembersStep, createSelectMembersStep } from "../drill/steps.ts";

/** The host code that servers expect for the average of all members. */
const AVERAGE = "*****AVERAGE ALL*****";

/** Why the user searches for members of a widget, and what happens with the members that they select. */
export interface SearchPurpose {
  /** The name of the key or dimension to which the members belong. */
  readonly title: string;
  readonly submitText: string;
  /** Replaces `submitText` when the user has deselected all members that were selected before. */
  readonly clearText?: string;
  /** The members that are selected when the search opens. By default, the server sends them. */
  readonly selected?: readonly Member[];
  readonly selectedLabelFormat?: string;
  /** The filter in which the user selects members. Undefined for a search among the members of the widget. */
  readonly filterItem?: JsonObject;
  readonly isReadOnly?: boolean;
  /** Whether a tap on a member scrolls the widget to it. */
  readonly canShowInWidget?: boolean;
  /** Returns the change of the widget that applies the selected members. */
  readonly createUpdate: (members: readonly Member[]) => WidgetUpdate;
}

/**
 * For a search among the members by which the widget is grouped. The selected ones are pinned, or shown if
 * the widget shows a single member at a time.
 */
export function createWidgetSearchPurpose(
  widget: Widget,
  host: WidgetHost,
  groupBy: KeyDimension,
): SearchPurpose {
  return widget.showsSingleMember
    ? createFocusPurpose(widget, host, groupBy)
    : createPinPurpose(widget, host, groupBy);
}

function createPinPurpose(
  widget: Widget,
  { parameters, texts }: WidgetHost,
  groupBy: KeyDimension,
): SearchPurpose {
  return {
    title: getTitle(groupBy),
    submitText: texts.PIN,
    clearText: texts.UNPIN_ALL,
    selected: pinnedMembersOf(widget, parameters).map(toUnnamedMember),
    selectedLabelFormat: texts.PINNED_WITH_NUM,
    canShowInWidget: true,
    createUpdate: (members) => {
      const key = pinnedMembersKeyOf(widget);
      const pinned = parameters.getWidgetParameter(widget.id, "searchedMembersByKeyDimension");
      const { [key]: _, ...others } = pinned ?? {};
      const own = members.length > 0 && { [key]: members.map(({ hostCode }) => hostCode) };
      return { parameters: { searchedMembersByKeyDimension: { ...others, ...own } } };
    },
  };
}

function createFocusPurpose(
  widget: Widget,
  { texts }: WidgetHost,
  groupBy: KeyDimension,
): SearchPurpose {
  return {
    title: getTitle(groupBy),
    submitText: texts.FOCUS_ON,
    selected: listVisibleMembers(widget).map(toUnnamedMember),
    createUpdate: (members) => ({
      downLevel: createFocusMembersStep(
        groupBy,
        members.map(({ hostCode }) => hostCode),
      ),
    }),
  };
}

/**
 * For a search among the members of one of the widget's filters. If `isReadOnly` is true, the user can't
 * change the selected ones.
 */
export function createFilterSearchPurpose(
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
    createUpdate: (selectedMembers) => {
      const members = selectedMembers.map((member) => ({
        value: isAverageOfAllMembers(member, texts) ? AVERAGE : member.hostCode,
        name: member.name,
      }));
      const memberHostCodes = selectedMembers.map(({ hostCode }) => hostCode);
      const downLevel = createSelectMembersStep({ ...filterItem, members, memberHostCodes });
      if (filterItem.group !== "workspace") return { downLevel };
      const matchingFilters = findMatchingFilters(host.filters, filterItem);
      const filters = host.filters.map((filter) =>
        matchingFilters.includes(filter) ? filter.withMembers(members) : filter,
      );
      return { downLevel, filters, fields: { includeFilters: true }, affectsOtherWidgets: true };
    },
  };
}

/**
 * Whether this entry stands for the average of all members. The server adds such an entry to some lists of
 * members.
 */
export function isAverageOfAllMembers({ hostCode }: Member, texts: Texts): boolean {
  // The host code for an average contains a word such as "Avg". In other languages than the client's, only
  // compare the whole code, because a short word could also be a part of a member's code.
  return hostCode.includes(texts.AVERAGE_ABREV) || isTranslationOf("AVERAGE_ABREV", hostCode);
}

function getTitle({ displayText }: KeyDimension): string {
  return typeof displayText === "string" ? displayText : "";
}

function toUnnamedMember(hostCode: string): Member {
  return { hostCode, name: hostCode };
}

/**
 * Returns the host codes of the members that a widget shows. Only for widgets that show a single member at a
 * time.
 */
function listVisibleMembers({ viewerPath }: Widget): readonly string[] {
  const items: unknown = viewerPath?.viewerPathItems;
  const by = Array.isArray(items)
    ? items.find((item) => isObject(item) && item.isByPathItem === true)
    : undefined;
  const hostCodes: readonly unknown[] = Array.isArray(by?.hostCodes) ? by.hostCodes : [];
  return hostCodes.map(String).filter((hostCode) => hostCode !== ALL_MEMBERS);
}

/**
 * Returns the dashboard's filters that are the same as a filter in a widget's path. If several match, prefers
 * those with the same identifier.
 */
function findMatchingFilters(
  filters: readonly Filter[],
  filterItem: JsonObject,
): readonly Filter[] {
  const matchingFilters = filters.filter((filter) => filter.matchesFilterItem(filterItem));
  const identicalFilters = matchingFilters.filter(
    ({ identifier }) => identifier === filterItem.identifier,
  );
  return identicalFilters.length > 0 ? identicalFilters : matchingFilters;
}
