import type { Viewer } from "../../Viewer.ts";
import type { FilterItem } from "./FilterItem.ts";

interface FilterRequest {
  readonly item: FilterItem;
  /** The filter that is replaced. Undefined for a new filter. */
  readonly previous: FilterItem | undefined;
  /** The other filters of the view that has opened the dialog. */
  readonly otherFilters: unknown;
  readonly isStillNeeded: () => boolean;
  readonly onCreated: (made: readonly object[]) => void;
}

/**
 * Lets the embedded views make a filter of the selected members. Returns an error message if this fails, and
 * otherwise undefined.
 */
export async function makeFilter(
  viewer: Viewer,
  request: FilterRequest,
): Promise<string | undefined> {
  const { item, previous, otherFilters, isStillNeeded, onCreated } = request;
  const { server, dashboard } = viewer;
  let failedResponse: Response | undefined;
  const isCreated = await EmbeddedViews.applyAnonymousFilter({
    appliedFilterItem: item,
    appliedFilterItems: otherFilters,
    selectedHostCodes: item.members.map(({ value }) => ({ hostCode: value })),
    isExclude: item.isExclude,
    hooks: {
      onSuccessStart: isStillNeeded,
      onFailureStart: (response) => {
        failedResponse = response;
      },
    },
    inject: () => ({
      sid: dashboard?.sid ?? "",
      requestUrl: server.addressOf("DataHandler.ashx"),
      instanceId: server.instanceId,
      filterItems: previous ? [previous] : [],
      setFilterItems: onCreated,
    }),
  });
  if (isCreated) return undefined;
  return isStillNeeded() ? server.handleFailedResponse(failedResponse) : "";
}
