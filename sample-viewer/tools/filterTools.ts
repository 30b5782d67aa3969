import { toList, toObject } from "../../src/shared/core/json.ts";
import { readFilterItems } from "../dialogs/filters/FilterItem.ts";
import type { Viewer } from "../Viewer.ts";
import { openView, type Tool } from "./Tool.ts";

/** What filters and dates of the whole dashboard are made of. */
export const filterTools: readonly Tool[] = [
  {
    title: "Advanced Settings: Benchmarking",
    group: "filters",
    open: (viewer, button) => {
      const [filter] = readFilterItems(viewer.dashboard?.record.get("filterList"));
      if (!filter) return viewer.messages.tell("There is nothing to filter by.");
      openView("AdvancedBenchmarkingDialog", () => describeBenchmarking(viewer, filter), {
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

/** The server here compares nobody with cohorts, so the page tells what was chosen. */
function describeBenchmarking({ messages }: Viewer, filter: object): object {
  return {
    filter,
    onSave: ({ benchmarkingOptions }: { benchmarkingOptions: object }) =>
      messages.tell(Object.values(benchmarkingOptions).join(", ")),
  };
}

async function openLookups({ dashboard, server, windows }: Viewer): Promise<void> {
  if (!dashboard) return;
  const answer = await server.ask(dashboard.pathTo("lookups"));
  // The user has gone on meanwhile.
  if (!answer || windows.top) return;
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

/** Everybody gets the figures of the open dashboard as they are filtered here. */
async function openRecipients({ dashboard, server, windows }: Viewer): Promise<void> {
  if (!dashboard) return;
  const path = dashboard.pathTo("recipient-filters");
  const answer = await server.ask(path);
  // The user has gone on meanwhile.
  if (!answer || windows.top) return;
  windows
    .createEmbeddedDialog(EmbeddedViews.dialogs.FiltersDialogView, {
      initialFilterItemsArray: answer,
      dashboardId: dashboard.id,
      filterItemsCallback: async (filterItems: readonly object[]) =>
        dashboard.apply(await server.send(path, { body: { filterItems } })),
    })
    .showBy();
}
