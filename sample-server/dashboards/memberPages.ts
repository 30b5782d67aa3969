import { describeKeyDimensions, listUsedDimensions } from "../collections/keyDimensions.ts";
import { type DateRange, resolveDateChoice } from "../company/calendar.ts";
import { type Company, listDimensions } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import { MEASURES } from "../company/measures.ts";
import { type Filter, isEmptyRow, queryFigures } from "../company/query.ts";
import {
  ALL_MEMBERS,
  findFilterMembers,
  formatDimensionIds,
  readDimension,
  type WidgetFilter,
} from "../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields } from "../widgets/json.ts";
import { makeSearchTest, readMemberSearch } from "../widgets/memberTest.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import { type DashboardState, findWidgetView, readDashboardState } from "./DashboardState.ts";
import { describeOldFilters } from "./filterPanel.ts";
import type { DashboardRequest, OpenedDashboard } from "./openDashboard.ts";

const PAGE_SIZE = 1000;

/** Returns a page of the members that the user can choose in a filter. */
export function answerMemberPage(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): object {
  const content = dashboard.makeContent();
  const state = readDashboardState(company, content, request);
  const options = toFields(parseJson(request.fields.filterRetrievalParams));
  if (options.filterItem === null) return answerKeyDimensions(company, content, options);
  const dimension = readDimension(company, options.filterItem);
  const pagingInfo = { pageSize: PAGE_SIZE, totalPages: 0 };
  if (!dimension) return { availableMembers: { records: [], pagingInfo } };

  const context = findFilterContext(state, options);
  const isComplete = options.filteredRequested === false;
  const allMembers = isComplete
    ? dimension.members
    : listMembersWithFigures(company, dimension, context);
  const foundMembers = options.searchParams
    ? allMembers.filter(makeSearchTest(toFields(options.searchParams)))
    : allMembers;
  const start = typeof options.startIndex === "number" ? options.startIndex : 0;
  const isUntidy = content.hasUntidyFilters === true;
  // Imitates a list to which members were added since the last request. Each page then repeats the last
  // member of the previous one.
  const page = foundMembers.slice(isUntidy ? Math.max(0, start - 1) : start, start + PAGE_SIZE);
  const describe = isUntidy ? describeMemberWithFlaws : describeMember;
  const selected = findSelectedFilters(
    context.groupFilters,
    dimension,
    toFields(options.filterItem),
  );
  return {
    ...(options.returnAllSelected === true && {
      selectedMembers: { records: selected.flatMap(findFilterMembers).map(describe) },
      excludeChecked: selected.some(({ isExcluded }) => isExcluded),
    }),
    availableMembers: {
      records: page.map(describe),
      pagingInfo: { ...pagingInfo, totalPages: Math.ceil(foundMembers.length / PAGE_SIZE) },
    },
  };
}

/**
 * The filter for an unsaved collection has the same dimension as the ordinary filter. Only its type is
 * different.
 */
function findSelectedFilters(
  filters: readonly WidgetFilter[],
  dimension: Dimension,
  { collection, type }: Fields,
): readonly WidgetFilter[] {
  const { id } = toFields(collection);
  if (id !== undefined) return filters.filter((each) => String(each.collection?.id) === String(id));
  const own = filters.filter((each) => each.dimension === dimension);
  const unsaved = own.filter((each) => each.collection && each.collection.id === undefined);
  const isUnsaved = type === "tempCollection" && unsaved.length > 0;
  return isUnsaved ? unsaved : own.filter((each) => !each.collection);
}

/** Answers a request without a filter. The client then needs a list of keys and dimensions. */
function answerKeyDimensions(company: Company, content: DashboardContent, options: Fields): object {
  const dimensions =
    options.useSelectedBys === true
      ? listUsedDimensions(company, content)
      : listDimensions(company);
  return { availableKeyDims: describeKeyDimensions(company, dimensions) };
}

function describeMember({ hostCode, name }: Member): object {
  return { name, hostcode: hostCode, value: hostCode };
}

function describeMemberWithFlaws({ hostCode, name }: Member, index: number): object {
  if (index % 10 === 3) return { name: " ", hostcode: hostCode };
  return index % 10 === 6 ? { name, value: hostCode } : { name, hostcode: hostCode, value: null };
}

/** The dates and other filters that apply together with a filter. */
interface FilterContext {
  /** All filters of the same group: those of the dashboard, of the widget, or of its dates. */
  readonly groupFilters: readonly WidgetFilter[];
  /** All filters that apply to the same figures. */
  readonly allFilters: readonly Filter[];
  readonly range: DateRange;
}

function findFilterContext(
  state: DashboardState,
  { filterItem, filterWidgetId, widgetId }: Fields,
): FilterContext {
  const { selections, widgetContext } = state;
  const { group, ...item } = toFields(filterItem);
  const id = filterWidgetId ?? item.widgetId ?? widgetId;
  const view = group === "workspace" ? undefined : findWidgetView(state, id);
  if (!view) {
    const range = resolveDateChoice(selections.dates ?? "yearToDate", widgetContext.company.days);
    return { groupFilters: selections.filters, allFilters: selections.filters, range };
  }
  const { drill, linkedFilters = [], filters: allFilters } = view;
  const { first, last } = view.range;
  const range = { first, last };
  if (group === "widgetLinking") return { groupFilters: linkedFilters, allFilters, range };
  const isDateFilter = group === "date";
  const groupFilters = drill.filters.filter(
    ({ dateSetupId }) => isDateFilter === (dateSetupId !== undefined),
  );
  // The request doesn't name the dates to which the filter belongs. So use the filters of the dates only if
  // they all belong to the same dates.
  const haveSameDates =
    isDateFilter && new Set(groupFilters.map((each) => each.dateSetupId)).size === 1;
  return {
    groupFilters,
    allFilters: haveSameDates ? [...allFilters, ...groupFilters] : allFilters,
    range,
  };
}

/**
 * Lists the members that have figures. Filters of the same key don't count, so that the user can choose
 * another region even if stores are filtered.
 */
function listMembersWithFigures(
  company: Company,
  dimension: Dimension,
  { allFilters, range }: FilterContext,
): Member[] {
  const { key, partsPerMember = 1 } = dimension;
  const rows = queryFigures(company, {
    measures: [MEASURES.sales],
    by: [partsPerMember > 1 ? company.dimensions[key] : dimension],
    periods: [range],
    filters: allFilters.filter((filter) => filter.dimension.key !== key),
  });
  const hasFigures = rows.map((row) => !isEmptyRow(row));
  return dimension.members.filter(
    (_, position) => hasFigures[Math.floor(position / partsPerMember)],
  );
}

/**
 * Like `answerMemberPage`, for servers without `privateCollections`. Their clients request longer and longer
 * lists, which always start with the first member.
 */
export function answerFilterMembers(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): object {
  const { fields } = request;
  const content = dashboard.makeContent();
  const state = readDashboardState(company, content, request);
  const filter = describeOldFilters(company, content, state.selections).find(
    ({ id }) => id === Number(fields.filterId),
  );
  const dimensionId = content.filters?.[Number(fields.filterId) - 1];
  if (!filter || !dimensionId) return { filters: filter ? [filter] : [] };

  const { filters: selectedFilters } = state.selections;
  const all = listMembersWithFigures(
    company,
    company.dimensions[dimensionId],
    findFilterContext(state, {}),
  );
  const size = Number(fields.pageSize ?? PAGE_SIZE);
  if (fields.memberSearchText !== undefined) {
    const found = all.filter(makeSearchTest(readMemberSearch(fields.memberSearchText, fields)));
    return { options: found.slice(0, size).map(describeMemberOption) };
  }
  const key = formatDimensionIds(company.dimensions[dimensionId]);
  const isFiltered = selectedFilters.some(({ dimension }) => formatDimensionIds(dimension) === key);
  const allMembers = { name: `All (${all.length})`, value: ALL_MEMBERS, selected: !isFiltered };
  const options = [
    // If the option for all members is missing, clients add it themselves.
    ...(content.hasUntidyFilters ? [] : [allMembers]),
    ...all.slice(0, size).map(describeMemberOption),
    ...(all.length > size ? [{ name: "more...", value: "more..." }] : []),
  ];
  return { filters: [{ ...filter, options }] };
}

export function describeMemberOption({ hostCode, name }: Member) {
  return { name, value: hostCode };
}
