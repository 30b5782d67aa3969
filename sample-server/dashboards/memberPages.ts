import { describeKeyDimensions, listUsed } from "../collections/keyDimensions.ts";
import { chooseRange, type DateRange } from "../company/calendar.ts";
import { type Company, listDimensions } from "../company/company.ts";
import type { Dimension, Member } from "../company/dimensions.ts";
import { MEASURES } from "../company/measures.ts";
import { ask, type Filter, isEmpty } from "../company/query.ts";
import {
  ALL_MEMBERS,
  findMembers,
  readDimension,
  toKeyText,
  type WidgetFilter,
} from "../widgets/drills/selections.ts";
import { type Fields, parse, toFields } from "../widgets/json.ts";
import { makeMemberTest, readSearch } from "../widgets/memberTest.ts";
import type { DashboardContent } from "./definition.ts";
import { describeOldFilters } from "./filterPanel.ts";
import type { DashboardRequest, OpenedDashboard } from "./open.ts";
import { lookInto, type Scene, setScene } from "./scene.ts";

const PAGE_SIZE = 1000;

/** Returns a page of the members that the user can choose in a filter. */
export function pageMembers(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): object {
  const content = dashboard.makeContent();
  const scene = setScene(company, content, request);
  const wanted = toFields(parse(request.fields.filterRetrievalParams));
  if (wanted.filterItem === null) return offerKeyDimensions(company, content, wanted);
  const dimension = readDimension(company, wanted.filterItem);
  const pagingInfo = { pageSize: PAGE_SIZE, totalPages: 0 };
  if (!dimension) return { availableMembers: { records: [], pagingInfo } };

  const place = findPlace(scene, wanted);
  const isComplete = wanted.filteredRequested === false;
  const all = isComplete ? dimension.members : listWithFigures(company, dimension, place);
  const found = wanted.searchParams
    ? all.filter(makeMemberTest(toFields(wanted.searchParams)))
    : all;
  const start = typeof wanted.startIndex === "number" ? wanted.startIndex : 0;
  const isUntidy = content.hasUntidyFilters === true;
  // Imitates a list to which members were added since the last request. Each page then repeats the last
  // member of the previous one.
  const page = found.slice(isUntidy ? Math.max(0, start - 1) : start, start + PAGE_SIZE);
  const write = isUntidy ? describeUntidily : describeMember;
  const selected = findSelected(place.filters, dimension, toFields(wanted.filterItem));
  return {
    ...(wanted.returnAllSelected === true && {
      selectedMembers: { records: selected.flatMap(findMembers).map(write) },
      excludeChecked: selected.some(({ isExcluded }) => isExcluded),
    }),
    availableMembers: {
      records: page.map(write),
      pagingInfo: { ...pagingInfo, totalPages: Math.ceil(found.length / PAGE_SIZE) },
    },
  };
}

/**
 * The filter for an unsaved collection has the same dimension as the ordinary filter. Only its type is
 * different.
 */
function findSelected(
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
function offerKeyDimensions(company: Company, content: DashboardContent, wanted: Fields): object {
  const dimensions =
    wanted.useSelectedBys === true ? listUsed(company, content) : listDimensions(company);
  return { availableKeyDims: describeKeyDimensions(company, dimensions) };
}

function describeMember({ hostCode, name }: Member): object {
  return { name, hostcode: hostCode, value: hostCode };
}

function describeUntidily({ hostCode, name }: Member, index: number): object {
  if (index % 10 === 3) return { name: " ", hostcode: hostCode };
  return index % 10 === 6 ? { name, value: hostCode } : { name, hostcode: hostCode, value: null };
}

/** The dates and other filters that apply together with a filter. */
interface Place {
  /** All filters of the same group: those of the dashboard, of the widget, or of its dates. */
  readonly filters: readonly WidgetFilter[];
  /** All filters that apply to the same figures. */
  readonly all: readonly Filter[];
  readonly range: DateRange;
}

function findPlace(scene: Scene, { filterItem, filterWidgetId, widgetId }: Fields): Place {
  const { selections, surroundings } = scene;
  const { group, ...item } = toFields(filterItem);
  const id = filterWidgetId ?? item.widgetId ?? widgetId;
  const view = group === "workspace" ? undefined : lookInto(scene, id);
  if (!view) {
    const range = chooseRange(selections.dates ?? "yearToDate", surroundings.company.days);
    return { filters: selections.filters, all: selections.filters, range };
  }
  const { drill, linked = [], filters: all } = view;
  const { first, last } = view.range;
  const range = { first, last };
  if (group === "widgetLinking") return { filters: linked, all, range };
  const isOfDates = group === "date";
  const filters = drill.filters.filter(
    ({ dateSetupId }) => isOfDates === (dateSetupId !== undefined),
  );
  // The request doesn't name the dates to which the filter belongs. So use the filters of the dates only if
  // they all belong to the same dates.
  const isOfOneDate = isOfDates && new Set(filters.map((each) => each.dateSetupId)).size === 1;
  return { filters, all: isOfOneDate ? [...all, ...filters] : all, range };
}

/**
 * Lists the members that have figures. Filters of the same key don't count, so that the user can choose
 * another region even if stores are filtered.
 */
function listWithFigures(company: Company, dimension: Dimension, { all, range }: Place): Member[] {
  const { key, parts = 1 } = dimension;
  const rows = ask(company, {
    measures: [MEASURES.sales],
    by: [parts > 1 ? company.dimensions[key] : dimension],
    periods: [range],
    filters: all.filter((filter) => filter.dimension.key !== key),
  });
  const hasFigures = rows.map((row) => !isEmpty(row));
  return dimension.members.filter((_, position) => hasFigures[Math.floor(position / parts)]);
}

/**
 * Like `answerMemberPage`, for servers without `privateCollections`. Their clients request longer and longer
 * lists, which always start with the first member.
 */
export function listFilterMembers(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): object {
  const { fields } = request;
  const content = dashboard.makeContent();
  const scene = setScene(company, content, request);
  const filter = describeOldFilters(company, content, scene.selections).find(
    ({ id }) => id === Number(fields.filterId),
  );
  const named = content.filters?.[Number(fields.filterId) - 1];
  if (!filter || !named) return { filters: filter ? [filter] : [] };

  const { filters: chosen } = scene.selections;
  const all = listWithFigures(company, company.dimensions[named], findPlace(scene, {}));
  const size = Number(fields.pageSize ?? PAGE_SIZE);
  if (fields.memberSearchText !== undefined) {
    const found = all.filter(makeMemberTest(readSearch(fields.memberSearchText, fields)));
    return { options: found.slice(0, size).map(describeOption) };
  }
  const key = toKeyText(company.dimensions[named]);
  const isFiltered = chosen.some(({ dimension }) => toKeyText(dimension) === key);
  const everything = { name: `All (${all.length})`, value: ALL_MEMBERS, selected: !isFiltered };
  const options = [
    // If the option for all members is missing, clients add it themselves.
    ...(content.hasUntidyFilters ? [] : [everything]),
    ...all.slice(0, size).map(describeOption),
    ...(all.length > size ? [{ name: "more...", value: "more..." }] : []),
  ];
  return { filters: [{ ...filter, options }] };
}

export function describeOption({ hostCode, name }: Member) {
  return { name, value: hostCode };
}
