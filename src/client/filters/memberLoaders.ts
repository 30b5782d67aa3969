import {
  readBoolean,
  readList,
  readNumber,
  readObject,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { LoadMembers, Member, MemberRequest } from "../member-picker/MemberList.ts";
import {
  ALL_MEMBERS,
  type Filter,
  type FilterMember,
  type FilterOption,
} from "../widgets/Filter.ts";

/** Sends a request about the open dashboard, together with the selections in its filters. */
export type SendFilterRequest = (
  fields: RequestFields,
  signal: AbortSignal,
) => Promise<Answer<unknown>>;

/** Describes the widget to which a filter belongs, for requests about the filter's members. */
export interface FilterOwner {
  /** Undefined for the filters of the whole dashboard. */
  readonly widgetId: number | undefined;
  /** Undefined unless the dashboard was opened to explore a single widget. */
  readonly exploredWidgetId: number | undefined;
  /** All filters of the widget `widgetId`. */
  readonly filters: readonly Filter[];
}

const readRecords = readList(
  readObject({ name: readTextOrNumber, hostcode: readTextOrNumber, value: readTextOrNumber }),
);
const readPage = readObject({
  selectedMembers: readObject({ records: readRecords }),
  availableMembers: readObject({
    records: readRecords,
    pagingInfo: readObject({ pageSize: readNumber, totalPages: readNumber }),
  }),
});

/**
 * Returns a function that loads the members of a filter page by page. The server decides how long a page is.
 */
export function createPagedLoader(
  sendRequest: SendFilterRequest,
  filter: Filter,
  findOwner: () => FilterOwner,
): LoadMembers {
  let pageSize = 0;
  return async (request, signal) => {
    const startIndex = request.page * pageSize;
    const owner = findOwner();
    const params = { ...toRequestParams(filter, owner, request), startIndex };
    const fields = { action: "getKeyDimMembers", filterRetrievalParams: JSON.stringify(params) };
    const answer = await sendRequest(fields, signal);
    if (!answer.ok) return answer;
    const { availableMembers, selectedMembers } = readPage(answer.data) ?? {};
    const { records, pagingInfo } = availableMembers ?? {};
    pageSize = pagingInfo?.pageSize ?? pageSize;
    // A search returns all results at once.
    const hasMore = request.text === "" && request.page + 1 < (pagingInfo?.totalPages ?? 0);
    const members = recordsToMembers(records);
    const selected = selectedMembers?.records && recordsToMembers(selectedMembers.records);
    const isSelectionListed =
      isFirstPageRequest(request) && selected && areMembersOfFilter(selected, filter, owner);
    return { ok: true, data: { members, hasMore, ...(isSelectionListed && { selected }) } };
  };
}

const readExcluded = readObject({ excludeChecked: readBoolean });

/**
 * Wraps `sendRequest`. Calls `onExcluded` after each answer that says that the selected members are excluded.
 */
export function withExclusionListener(
  sendRequest: SendFilterRequest,
  onExcluded: () => void,
): SendFilterRequest {
  return async (fields, signal) => {
    const answer = await sendRequest(fields, signal);
    const isExcluded = answer.ok && readExcluded(answer.data)?.excludeChecked;
    if (isExcluded && !signal.aborted) onExcluded();
    return answer;
  };
}

const FIRST_PAGE_REQUEST: MemberRequest = {
  text: "",
  settings: { viewBy: "0", searchType: "contains", caseSensitive: false },
  page: 0,
  loadedCount: 0,
};

/** Loads all selected members of a filter. `data` is undefined if the answer doesn't list them. */
export async function loadSelectedMembers(
  sendRequest: SendFilterRequest,
  filter: Filter,
  owner: FilterOwner,
  signal: AbortSignal,
): Promise<
  | { readonly ok: true; readonly data: readonly FilterMember[] | undefined }
  | { readonly ok: false; readonly message: string }
> {
  const answer = await createPagedLoader(
    sendRequest,
    filter,
    () => owner,
  )(FIRST_PAGE_REQUEST, signal);
  return answer.ok ? { ok: true, data: answer.data?.selected?.map(toFilterMember) } : answer;
}

export function toFilterMember({ hostCode, name }: Member): FilterMember {
  return { name, value: hostCode };
}

function recordsToMembers(records: ReturnType<typeof readRecords> = []): readonly Member[] {
  return toMembers(
    records.map(({ name = "", hostcode, value }) => ({ name, value: hostcode ?? value ?? "" })),
  );
}

/**
 * Whether this is the first request for the list of all members. Only its answer lists the selected members.
 */
function isFirstPageRequest({ page, text }: MemberRequest): boolean {
  return page === 0 && text === "";
}

function toRequestParams(filter: Filter, owner: FilterOwner, request: MemberRequest): object {
  const { widgetId: own = null, exploredWidgetId } = owner;
  const { text: searchText, settings } = request;
  const widgetId = filter.widgetId ?? own;
  return {
    filterWidgetId: exploredWidgetId === undefined ? null : (filter.widgetId ?? null),
    widgetId:
      exploredWidgetId === undefined || isFirstPageRequest(request) ? widgetId : exploredWidgetId,
    // Request all members of a collection, even those that the other filters exclude.
    filteredRequested: filter.type !== "collection",
    searchParams:
      searchText === ""
        ? null
        : {
            searchText,
            descFieldId: settings.viewBy === "1" ? 0 : 1,
            isBeginsWith: settings.searchType === "start",
            isCaseSensitive: settings.caseSensitive,
          },
    filterItem: { widgetId: own, ...filterItemFields(filter) },
    filterGroupBy: true,
    returnAllSelected: isFirstPageRequest(request),
    useSelectedBys: false,
  };
}

/** Returns the fields by which a request identifies a filter. */
function filterItemFields(filter: Filter): object {
  const { group, type, keyId, dimId, collection } = filter;
  const { isVisibleToAdvancedViewers, benchmarkingOptions } = filter;
  return {
    group: group || undefined,
    type: type || undefined,
    keyId,
    dimId,
    collection,
    isVisibleToAdvancedViewers,
    benchmarkingOptions,
  };
}

/**
 * Whether requests about the members of both filters would look the same. They contain the type, key and
 * dimension of a filter, but not its date setup, for example.
 */
export function lookSameInRequests(filter: Filter, other: Filter): boolean {
  const isSame =
    JSON.stringify(filterItemFields(filter)) === JSON.stringify(filterItemFields(other));
  return (
    isSame && !filter.hasOldFormat && !filter.isSameAs(other) && other.chosenMembers.length > 0
  );
}

/**
 * Whether the members in an answer were selected in this filter. If requests can't distinguish it from
 * another filter of the widget, the server may list the members of both, or none. Then only trust a list that
 * adds members to those that are already known.
 */
function areMembersOfFilter(
  listedMembers: readonly Member[],
  filter: Filter,
  { filters }: FilterOwner,
): boolean {
  if (!filters.some((each) => lookSameInRequests(filter, each))) return true;
  const { chosenMembers, memberCount = 0 } = filter;
  const codes = new Set(listedMembers.map(({ hostCode }) => hostCode));
  return (
    memberCount > chosenMembers.length && chosenMembers.every(({ value = "" }) => codes.has(value))
  );
}

const FIRST_PAGE_SIZE = 1000;
const NEXT_PAGE_SIZE = 100;
/** The server also counts the rows "All members" and "More" as members. */
const OTHER_ROWS = 2;

const readNamed = readObject({ name: readTextOrNumber, value: readTextOrNumber });
const readOptions = readList<FilterOption>((data) => readTextOrNumber(data) ?? readNamed(data));
const readListed = readObject({
  filters: readList(readObject({ options: readOptions })),
  /** The server only sends this field in the answer to a search. */
  options: readOptions,
});

interface CumulativeLoaderOptions {
  /** Options that the client adds before those of the server, such as "None". */
  readonly firstMembers: readonly Member[];
  readonly onAllMembersLabel: (name: string) => void;
}

/**
 * Returns a function that loads the members of a filter from servers without `privateCollections`. Their
 * answers always start with the first member, so each request asks for a longer list than the last one.
 */
export function createCumulativeLoader(
  sendRequest: SendFilterRequest,
  { id }: Filter,
  { firstMembers, onAllMembersLabel }: CumulativeLoaderOptions,
): LoadMembers {
  return async ({ text, settings, page, loadedCount }, signal) => {
    const search = text !== "" && {
      memberSearchText: text,
      isBeginsWith: settings.searchType === "start",
      isCaseSensitive: settings.caseSensitive,
      isHostCodeSearch: settings.viewBy === "1",
    };
    const pageSize = page === 0 ? FIRST_PAGE_SIZE : loadedCount + OTHER_ROWS + NEXT_PAGE_SIZE;
    const answer = await sendRequest(
      { action: "listFilterMembers", filterId: id, hideMask: true, pageSize, ...search },
      signal,
    );
    if (!answer.ok) return answer;
    const { filters, options } = readListed(answer.data) ?? {};
    const listedOptions = (search ? options : filters?.[0]?.options) ?? [];
    const all = listedOptions.find((option) => codeOf(option) === ALL_MEMBERS);
    if (typeof all === "object") onAllMembersLabel(all.name ?? "");
    const members = [
      ...firstMembers,
      ...toMembers(listedOptions.filter((each) => !isLoadMoreOption(each))),
    ];
    return {
      ok: true,
      data: { members, hasMore: !search && listedOptions.some(isLoadMoreOption) },
    };
  };
}

/**
 * Returns a function that lists options that are already loaded, such as dates. Adds the selected option if
 * it is no longer offered, so that the user can select it again.
 */
export function createOptionLoader({ chosenMembers, options = [] }: Filter): LoadMembers {
  const offered = toMembers(options);
  const codes = new Set(offered.map(({ hostCode }) => hostCode));
  const others = toMembers(chosenMembers).filter(
    ({ hostCode, name }) => name && !codes.has(hostCode),
  );
  return async () => ({ ok: true, data: { members: [...others, ...offered] } });
}

/** Uses the code of an option as its name if it has none. */
export function toMembers(options: readonly FilterOption[]): readonly Member[] {
  return options
    .map((each) => {
      const hostCode = codeOf(each);
      const name = (typeof each === "object" ? each.name : each) ?? "";
      return { hostCode, name: name.trim() === "" ? hostCode : name };
    })
    .filter(({ hostCode }) => hostCode !== ALL_MEMBERS);
}

function codeOf(option: FilterOption): string {
  return (typeof option === "object" ? (option.value ?? option.name) : option) ?? "";
}

function isLoadMoreOption(option: FilterOption): boolean {
  return isTranslationOf("MORE_MEMBERS", codeOf(option));
}
