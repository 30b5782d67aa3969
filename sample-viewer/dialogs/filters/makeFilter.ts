import type { Viewer } from "../../Viewer.ts";
import type { FilterItem } from "./FilterItem.ts";

interface Wish {
  readonly item: FilterItem;
  /** The filter that is replaced. Undefined for a new filter. */
  readonly before: FilterItem | undefined;
  /** The other filters of the view that has opened the dialog. */
  readonly others: unknown;
  readonly isWanted: () => boolean;
  readonly report: (made: readonly object[]) => void;
}

/**
 * Lets the embedded views make a filter of the selected members. Returns an error message if this fails, and
 * otherwise undefined.
 */
export async function makeFilter(viewer: Viewer, wish: Wish): Promise<string | undefined> {
  const { item, before, others, isWanted, report } = wish;
  const { server, dashboard } = viewer;
  let failed: Response | undefined;
  const isMade = await EmbeddedViews.applyAnonymousFilter({
    appliedFilterItem: item,
    appliedFilterItems: others,
    selectedHostCodes: item.members.map(({ value }) => ({ hostCode: value })),
    isExclude: item.isExclude,
    hooks: {
      onSuccessStart: isWanted,
      onFailureStart: (response) => {
        failed = response;
      },
    },
    inject: () => ({
      sid: dashboard?.sid ?? "",
      requestUrl: server.addressOf("DataHandler.ashx"),
      instanceId: server.instanceId,
      filterItems: before ? [before] : [],
      setFilterItems: report,
    }),
  });
  if (isMade) return undefined;
  return isWanted() ? server.explainFailure(failed) : "";
}
