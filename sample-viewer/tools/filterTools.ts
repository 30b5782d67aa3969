import { type JsonObject, toList, toObject } from "../../src/shared/core/json.ts";
import { type FilterItem, readFilterItems } from "../dialogs/filters/FilterItem.ts";
import type { Viewer } from "../Viewer.ts";
import { createViewOpener, type Tool } from "./Tool.ts";

/** Tools for the filters and dates of the whole dashboard. */
export const filterTools: readonly Tool[] = [
  {
    title: "Advanced Settings: Benchmarking",
    group: "filters",
    open: (viewer, button) => {
      const [filter] = readFilterItems(viewer.dashboard?.record.get("filterList"));
      if (!filter) return viewer.messages.showInfo("There is nothing to filter by.");
      createViewOpener("AdvancedBenchmarkingDialog", () => describeBenchmarking(viewer, filter), {
        width: 300,
      })(viewer, button);
    },
  },
  {
    title: "Merge Collections",
    group: "filters",
    open: ({ windows }) => void windows.openDialog({ type: "mergecollections" }),
  },
  { title: "Filters: Recipients", group: "filters", open: (viewer) => void openRecipients(viewer) },
  {
    title: "Advanced Lookup Compare View",
    group: "filters",
    open: (viewer) => void openLookups(viewer),
  },
];

const BENCHMARKS: Readonly<Record<string, string>> = {
  none: "nobody",
  all: "all",
  allOthers: "all others",
};

/**
 * The sample server can't compare figures with cohorts. So the page only remembers the selection and shows it
 * in a message.
 */
function describeBenchmarking({ dashboard, messages }: Viewer, filter: FilterItem): object {
  const benchmarkingOptions = dashboard?.benchmarkingOptions ?? filter.benchmarkingOptions;
  return {
    filter: { ...filter, benchmarkingOptions },
    onSave: ({ benchmarkingOptions }: JsonObject) => {
      if (dashboard) dashboard.benchmarkingOptions = benchmarkingOptions;
      const { benchmarkType, cohortGroupName } = toObject(benchmarkingOptions);
      const others = BENCHMARKS[String(benchmarkType)] ?? cohortGroupName;
      messages.showInfo(`${filter.name} is compared with: ${others}`);
    },
  };
}

/**
 * Returns the data that a window needs before it opens. Returns `undefined` if the request fails, or if the
 * user has opened another dashboard or window meanwhile.
 */
async function loadBeforeOpening(viewer: Viewer, path: string): Promise<unknown> {
  const { dashboard, loading, server, windows } = viewer;
  const answer = await loading.trackPromise(server.fetchOrShowError(path));
  return viewer.dashboard === dashboard && !windows.top ? answer : undefined;
}

async function openLookups(viewer: Viewer): Promise<void> {
  const { dashboard, windows } = viewer;
  const answer =
    dashboard && (await loadBeforeOpening(viewer, dashboard.getRequestPath("lookups")));
  if (!answer) return;
  const advancedLookups = toList<unknown>(answer).map(toObject);
  const properties = {
    advancedLookups,
    advancedLookupsOptions: advancedLookups.map(({ id, name }) => ({ key: id, value: name })),
    initialSelectedLookupId: advancedLookups[0]?.id,
    closeHandler: () => dialog.close(),
  };
  const settings = { width: 420, height: 480 };
  const { AdvancedLookupCompareView } = EmbeddedViews.dialogs;
  const dialog = windows.createEmbeddedDialog(AdvancedLookupCompareView, properties, settings);
  dialog.showBy();
}

/** Opens the filters that limit which figures each recipient of the dashboard gets. */
async function openRecipients(viewer: Viewer): Promise<void> {
  const { dashboard, server, windows } = viewer;
  if (!dashboard) return;
  const path = dashboard.getRequestPath("recipient-filters");
  const answer = await loadBeforeOpening(viewer, path);
  if (!answer) return;
  windows
    .createEmbeddedDialog(EmbeddedViews.dialogs.FiltersDialogView, {
      initialFilterItemsArray: answer,
      dashboardId: dashboard.id,
      filterItemsCallback: async (filterItems: readonly object[]) =>
        dashboard.applyAnswer(await server.fetchData(path, { body: { filterItems } })),
    })
    .showBy();
}
