import { readAmount, readFlag, readList, readObject, readWord } from "../../shared/core/readers.ts";
import { isTextOf } from "../../shared/text/comparedTexts.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import type { AskForMembers, Member, MemberQuestion } from "../member-picker/MemberList.ts";
import {
  ALL_MEMBERS,
  type Filter,
  type FilterMember,
  type FilterOption,
} from "../widgets/Filter.ts";

/** Asks about the open dashboard, under the filters as they stand in the panel. */
export type AskServer = (fields: RequestFields, signal: AbortSignal) => Promise<Answer<unknown>>;

/** Where a filter stands whose members are asked for. */
export interface FilterPlace {
  /** The widget whose filters the panel shows. */
  readonly own: number | undefined;
  /** The widget that is explored, on a dashboard made for that. */
  readonly explored: number | undefined;
  /** All filters of that widget. */
  readonly filters: readonly Filter[];
}

const readRecords = readList(readObject({ name: readWord, hostcode: readWord, value: readWord }));
const readPage = readObject({
  selectedMembers: readObject({ records: readRecords }),
  availableMembers: readObject({
    records: readRecords,
    pagingInfo: readObject({ pageSize: readAmount, totalPages: readAmount }),
  }),
});

/** The members of a filter, page by page as the server divides them. */
export function askByPages(
  ask: AskServer,
  filter: Filter,
  findPlace: () => FilterPlace,
): AskForMembers {
  let pageSize = 0;
  return async (question, signal) => {
    const startIndex = question.page * pageSize;
    const place = findPlace();
    const params = { ...describeQuestion(filter, place, question), startIndex };
    const fields = { action: "getKeyDimMembers", filterRetrievalParams: JSON.stringify(params) };
    const answer = await ask(fields, signal);
    if (!answer.ok) return answer;
    const { availableMembers, selectedMembers } = readPage(answer.data) ?? {};
    const { records, pagingInfo } = availableMembers ?? {};
    pageSize = pagingInfo?.pageSize ?? pageSize;
    // A search finds all at once.
    const hasMore = question.text === "" && question.page + 1 < (pagingInfo?.totalPages ?? 0);
    const members = fromRecords(records);
    const selected = selectedMembers?.records && fromRecords(selectedMembers.records);
    const isTold = isFirst(question) && selected && areOwn(selected, filter, place);
    return { ok: true, data: { members, hasMore, ...(isTold && { selected }) } };
  };
}

const readExcluded = readObject({ excludeChecked: readFlag });

/** Each answer also tells whether the chosen members are left out. */
export function learnExclusion(ask: AskServer, onExcluded: () => void): AskServer {
  return async (fields, signal) => {
    const answer = await ask(fields, signal);
    const isExcluded = answer.ok && readExcluded(answer.data)?.excludeChecked;
    if (isExcluded && !signal.aborted) onExcluded();
    return answer;
  };
}

const FIRST_QUESTION: MemberQuestion = {
  text: "",
  settings: { viewBy: "0", searchType: "contains", caseSensitive: false },
  page: 0,
  listed: 0,
};

/** All members that are chosen in a filter; undefined if the server has nothing to add. */
export async function askForChosen(
  ask: AskServer,
  filter: Filter,
  place: FilterPlace,
  signal: AbortSignal,
): Promise<
  | { readonly ok: true; readonly data: readonly FilterMember[] | undefined }
  | { readonly ok: false; readonly message: string }
> {
  const answer = await askByPages(ask, filter, () => place)(FIRST_QUESTION, signal);
  return answer.ok ? { ok: true, data: answer.data?.selected?.map(toFilterMember) } : answer;
}

export function toFilterMember({ hostCode, name }: Member): FilterMember {
  return { name, value: hostCode };
}

function fromRecords(records: ReturnType<typeof readRecords> = []): readonly Member[] {
  return toMembers(
    records.map(({ name = "", hostcode, value }) => ({ name, value: hostcode ?? value ?? "" })),
  );
}

/** Its answer tells all members that are chosen. */
function isFirst({ page, text }: MemberQuestion): boolean {
  return page === 0 && text === "";
}

function describeQuestion(filter: Filter, place: FilterPlace, question: MemberQuestion): object {
  const { own = null, explored } = place;
  const { text, settings } = question;
  const widgetId = filter.widgetId ?? own;
  return {
    filterWidgetId: explored === undefined ? null : (filter.widgetId ?? null),
    widgetId: explored === undefined || isFirst(question) ? widgetId : explored,
    // Of a collection all members are meant, whatever the other filters let pass.
    filteredRequested: filter.type !== "collection",
    searchParams:
      text === ""
        ? null
        : {
            searchText: text,
            descFieldId: settings.viewBy === "1" ? 0 : 1,
            isBeginsWith: settings.searchType === "start",
            isCaseSensitive: settings.caseSensitive,
          },
    filterItem: { widgetId: own, ...describeFilter(filter) },
    filterGroupBy: true,
    returnAllSelected: isFirst(question),
    useSelectedBys: false,
  };
}

/** All that a question tells of a filter. */
function describeFilter(filter: Filter): object {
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
 * No question tells these filters apart: two choices without a name can be of the same members, and so can
 * the filters of two dates. In the older form, each is asked for by its id.
 */
export function isAskedAlike(filter: Filter, other: Filter): boolean {
  const isSame = JSON.stringify(describeFilter(filter)) === JSON.stringify(describeFilter(other));
  return isSame && !filter.isOld && !filter.isSameAs(other) && other.chosen.length > 0;
}

/**
 * Whether these are the members of this filter alone. A server may still name those of the others in the
 * widget too, or none: then the members on the list count, unless there are more and it names them.
 */
function areOwn(named: readonly Member[], filter: Filter, { filters }: FilterPlace): boolean {
  if (!filters.some((each) => isAskedAlike(filter, each))) return true;
  const { chosen, memberCount = 0 } = filter;
  const codes = new Set(named.map(({ hostCode }) => hostCode));
  return memberCount > chosen.length && chosen.every(({ value = "" }) => codes.has(value));
}

const FIRST_PAGE = 1000;
const NEXT_PAGE = 100;
/** The rows for all members and for more count as members, too. */
const OTHER_ROWS = 2;

const readNamed = readObject({ name: readWord, value: readWord });
const readOptions = readList<FilterOption>((given) => readWord(given) ?? readNamed(given));
const readListed = readObject({
  filters: readList(readObject({ options: readOptions })),
  /** Where a search was answered. */
  options: readOptions,
});

interface ListRows {
  /** What the client offers before all that the server lists. */
  readonly first: readonly Member[];
  readonly onAllNamed: (name: string) => void;
}

/** The members of a filter without `privateCollections`: each page begins again from the first member. */
export function askFromStart(
  ask: AskServer,
  { id }: Filter,
  { first, onAllNamed }: ListRows,
): AskForMembers {
  return async ({ text, settings, page, listed }, signal) => {
    const search = text !== "" && {
      memberSearchText: text,
      isBeginsWith: settings.searchType === "start",
      isCaseSensitive: settings.caseSensitive,
      isHostCodeSearch: settings.viewBy === "1",
    };
    const pageSize = page === 0 ? FIRST_PAGE : listed + OTHER_ROWS + NEXT_PAGE;
    const answer = await ask(
      { action: "listFilterMembers", filterId: id, hideMask: true, pageSize, ...search },
      signal,
    );
    if (!answer.ok) return answer;
    const { filters, options } = readListed(answer.data) ?? {};
    const given = (search ? options : filters?.[0]?.options) ?? [];
    const all = given.find((option) => codeOf(option) === ALL_MEMBERS);
    if (typeof all === "object") onAllNamed(all.name ?? "");
    const members = [...first, ...toMembers(given.filter((each) => !isMore(each)))];
    return { ok: true, data: { members, hasMore: !search && given.some(isMore) } };
  };
}

/** What a filter offers that needs no question, such as its dates. Those that hold now are the way back. */
export function offerOptions({ chosen, options = [] }: Filter): AskForMembers {
  const offered = toMembers(options);
  const codes = new Set(offered.map(({ hostCode }) => hostCode));
  const others = toMembers(chosen).filter(({ hostCode, name }) => name && !codes.has(hostCode));
  return async () => ({ ok: true, data: { members: [...others, ...offered] } });
}

/** As a picker lists them. One without a name is known by its code. */
export function toMembers(given: readonly FilterOption[]): readonly Member[] {
  return given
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

function isMore(option: FilterOption): boolean {
  return isTextOf("MORE_MEMBERS", codeOf(option));
}
