import { isObject, type JsonObject, toList, toObject, toObjects } from "../../shared/core/json.ts";
import { type FilterItem, isOfSameDimension } from "../dynamic-filters/filterItems.ts";
import { buildApiHeaders, parseAnswer } from "../host/request.ts";

/** The host page's own filters, and the address for requests about them. */
interface Injected {
  readonly sid: string;
  readonly requestUrl: string;
  readonly instanceId: string;
  readonly filterItems: readonly FilterItem[];
  readonly setFilterItems: (items: readonly FilterItem[]) => void;
}

type Inject = () => Injected;
/**
 * Called before and after a response is handled. If the first call returns false, a successful response is
 * not applied.
 */
type Hook = (response: Response, answer?: unknown) => unknown;

interface MembersRequest {
  readonly appliedFilterItem: FilterItem;
  readonly appliedFilterItems?: unknown;
  readonly selectedHostCodes: readonly { readonly hostCode: string }[];
  readonly isExclude: boolean;
  readonly inject: Inject;
}

type Handler = (
  response: Response,
  onStart: Hook | undefined,
  onEnd: Hook | undefined,
  inject: Inject,
) => unknown;

interface Options extends MembersRequest {
  readonly request?: (question: MembersRequest) => Promise<Response>;
  readonly successCallback?: Handler;
  readonly failureCallback?: Handler;
  readonly hooks: {
    readonly onSuccessStart?: Hook;
    readonly onSuccessEnd?: Hook;
    readonly onFailureStart?: Hook;
    readonly onFailureEnd?: Hook;
  };
}

/**
 * Creates a filter with the selected members, or changes the existing one for their dimension. Returns
 * whether this was successful.
 */
export async function applyAnonymousFilter(options: Options): Promise<boolean> {
  const { request = requestKeyDimMembers, hooks, inject, ...question } = options;
  const { successCallback = onAnonymousFilterApplied, failureCallback = onFailure } = options;
  const response = await request({ ...question, inject });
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
function requestKeyDimMembers(question: MembersRequest): Promise<Response> {
  const { appliedFilterItem, appliedFilterItems, selectedHostCodes, isExclude } = question;
  const { sid, requestUrl, instanceId } = question.inject();
  const memberHostCodes = selectedHostCodes.map(({ hostCode }) => hostCode);
  const chosen = { ...appliedFilterItem, memberHostCodes, isExclude };
  // Also replace the members in this list, because the server reads them there as well.
  const filterItems = Array.isArray(appliedFilterItems)
    ? appliedFilterItems.map((item) => (item === appliedFilterItem ? chosen : item))
    : null;
  const body = new URLSearchParams({
    action: "getKeyDimMembers",
    filterItem: JSON.stringify(chosen),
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

const onAnonymousFilterApplied: Handler = async (response, onStart, onEnd, inject) => {
  const answer = toObject(parseAnswer(await response.text()));
  if (onStart?.(response, answer) === false || !isObject(answer.keyDim)) return false;
  const made = readFilter(answer);
  const { filterItems, setFilterItems } = inject();
  const isReplaced = (item: FilterItem) =>
    (item.collectionSubType ?? "anonymous") === "anonymous" && isOfSameDimension(item, made);
  const place = filterItems.findIndex(isReplaced);
  const { group: _, ...changed } = made;
  // If a filter contains both codes and members, only the codes count.
  const memberHostCodes = toObjects(made.members).map(({ value }) => value);
  setFilterItems(
    place < 0
      ? [...filterItems, made]
      : filterItems.with(place, { ...filterItems[place], ...changed, memberHostCodes }),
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

const onFailure: Handler = (response, onStart, onEnd) => {
  onStart?.(response);
  onEnd?.(response);
};
