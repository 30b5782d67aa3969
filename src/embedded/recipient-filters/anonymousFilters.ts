import { isObject, type JsonObject, toList, toObject, toObjects } from "../../shared/core/json.ts";
import { type FilterItem, hasSameDimension } from "../dynamic-filters/filterItems.ts";
import { buildApiHeaders, parseAnswer } from "../host/request.ts";

/** The host page's own filters, and the address for requests about them. */
interface PageFilters {
  readonly sid: string;
  readonly requestUrl: string;
  readonly instanceId: string;
  readonly filterItems: readonly FilterItem[];
  readonly setFilterItems: (items: readonly FilterItem[]) => void;
}

type GetPageFilters = () => PageFilters;
/**
 * Called before and after a response is handled. If the first call returns false, a successful response is
 * not applied.
 */
type ResponseHook = (response: Response, answer?: unknown) => unknown;

interface MembersRequest {
  readonly appliedFilterItem: FilterItem;
  readonly appliedFilterItems?: unknown;
  readonly selectedHostCodes: readonly { readonly hostCode: string }[];
  readonly isExclude: boolean;
  readonly inject: GetPageFilters;
}

type ResponseHandler = (
  response: Response,
  onStart: ResponseHook | undefined,
  onEnd: ResponseHook | undefined,
  inject: GetPageFilters,
) => unknown;

interface Options extends MembersRequest {
  readonly request?: (membersRequest: MembersRequest) => Promise<Response>;
  readonly successCallback?: ResponseHandler;
  readonly failureCallback?: ResponseHandler;
  readonly hooks: {
    readonly onSuccessStart?: ResponseHook;
    readonly onSuccessEnd?: ResponseHook;
    readonly onFailureStart?: ResponseHook;
    readonly onFailureEnd?: ResponseHook;
  };
}

/**
 * Creates a filter with the selected members, or changes the existing one for their dimension. Returns
 * whether this was successful.
 */
export async function applyAnonymousFilter(options: Options): Promise<boolean> {
  const { request = requestKeyDimMembers, hooks, inject, ...membersRequest } = options;
  const { successCallback = addFilterFromResponse, failureCallback = callFailureHooks } = options;
  const response = await request({ ...membersRequest, inject });
  if (response.ok) {
    const { onSuccessStart, onSuccessEnd } = hooks;
    return (await successCallback(response, onSuccessStart, onSuccessEnd, inject)) === true;
  }
  await failureCallback(response, hooks.onFailureStart, hooks.onFailureEnd, inject);
  return false;
}

/**
 * Requests the names of the selected members. Never rejects: if the connection is lost, even in the middle of
 * the answer, this returns an error response.
 */
function requestKeyDimMembers(membersRequest: MembersRequest): Promise<Response> {
  const { appliedFilterItem, appliedFilterItems, selectedHostCodes, isExclude } = membersRequest;
  const { sid, requestUrl, instanceId } = membersRequest.inject();
  const memberHostCodes = selectedHostCodes.map(({ hostCode }) => hostCode);
  const changedFilter = { ...appliedFilterItem, memberHostCodes, isExclude };
  // The server also reads the members from the list of all filters, so change the filter there, too.
  const filterItems = Array.isArray(appliedFilterItems)
    ? appliedFilterItems.map((item) => (item === appliedFilterItem ? changedFilter : item))
    : null;
  const body = new URLSearchParams({
    action: "getKeyDimMembers",
    filterItem: JSON.stringify(changedFilter),
    excludeChecked: String(isExclude),
    filterItems: JSON.stringify(filterItems),
    useFilterItemSelections: "true",
    sid,
    filterWidgetId: "null",
    widgetId: "null",
    searchParams: "null",
    returnAllSelected: "true",
  });
  const type = { "Content-Type": "application/x-www-form-urlencoded" };
  const headers = { ...buildApiHeaders(type), InstanceID: instanceId };
  // The cookie identifies the user, even if the page has another origin than the server.
  return fetch(requestUrl, { method: "POST", headers, body, credentials: "include" })
    .then(async (response) => {
      await response.clone().text();
      return response;
    })
    .catch(() => Response.error());
}

const addFilterFromResponse: ResponseHandler = async (response, onStart, onEnd, inject) => {
  const answer = toObject(parseAnswer(await response.text()));
  if (onStart?.(response, answer) === false || !isObject(answer.keyDim)) return false;
  const newFilter = readFilter(answer);
  const { filterItems, setFilterItems } = inject();
  const isReplaced = (item: FilterItem) =>
    (item.collectionSubType ?? "anonymous") === "anonymous" && hasSameDimension(item, newFilter);
  const index = filterItems.findIndex(isReplaced);
  const { group: _, ...changed } = newFilter;
  // Servers prefer `memberHostCodes` to `members`, so the codes must be updated, too.
  const memberHostCodes = toObjects(newFilter.members).map(({ value }) => value);
  setFilterItems(
    index < 0
      ? [...filterItems, newFilter]
      : filterItems.with(index, { ...filterItems[index], ...changed, memberHostCodes }),
  );
  onEnd?.(response, answer);
  return true;
};

function readFilter(answer: JsonObject): FilterItem {
  const { keyId, dimId } = toObject(answer.keyDim);
  const { collectionListDisplayText, keyDimensionGroupText, keyDimText } = answer;
  const records = toList<unknown>(toObject(answer.selectedMembers).records).map(toObject);
  return {
    members: records.map(({ hostcode, name }) => ({ value: hostcode, name })),
    keyId,
    dimId,
    isExclude: String(answer.excludeChecked) === "true",
    collectionSubType: "anonymous",
    group: "widget",
    collectionListDisplayText,
    keyDimensionGroupText,
    keyDimText,
  };
}

const callFailureHooks: ResponseHandler = (response, onStart, onEnd) => {
  onStart?.(response);
  onEnd?.(response);
};
