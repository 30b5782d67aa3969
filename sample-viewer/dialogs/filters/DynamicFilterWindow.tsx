import type { FilterHost } from "../../../src/embedded/dynamic-filters/FilterHost.ts";
import {
  filterLabelOf,
  type FilterItem as IncludedItem,
} from "../../../src/embedded/dynamic-filters/filterItems.ts";
import { toList, toObject } from "../../../src/shared/core/json.ts";
import { EmbeddedView } from "../../EmbeddedView.tsx";
import { AnswerNotice } from "../AnswerNotice.tsx";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useAnswer } from "../useAnswer.ts";
import { type FilterItem, findRuleFilter, listActiveFilters } from "./FilterItem.ts";
import { reapplySavedRules } from "./rules.ts";

/** The window in which users edit the rules of a new or saved dynamic filter. */
export function DynamicFilterWindow({ window, viewer, configuration }: HostDialogProps) {
  const cubes = useAnswer(viewer.server, "api/querycontext/cubes");
  const { dashboard } = viewer;
  const recipients = useAnswer(viewer.server, dashboard?.getRequestPath("recipient-filters") ?? "");
  if (cubes.value === undefined || recipients.value === undefined) {
    return (
      <PlainWindow title="Dynamic Filter" window={window}>
        <AnswerNotice answers={[cubes, recipients]} />
      </PlainWindow>
    );
  }
  const widget = dashboard?.findWidget(configuration.widgetId);
  const dashboardFilters = listActiveFilters(dashboard?.record.get("filterList")).map(
    markAsDashboardFilter,
  );
  const widgetFilters = listActiveFilters(widget?.record.get("filters")).map(markAsDashboardFilter);
  const host: FilterHost = {
    ...toUnsavedFilter(
      widget
        ? findRuleFilter(widgetFilters, "widget")
        : findRuleFilter(dashboardFilters, "workspace"),
    ),
    ...configuration,
    availableCubeOptions: toList(cubes.value),
    equivs: [{ value: "None", label: "None" }],
    dashboardId: dashboard?.id,
    useDashboardFilters: true,
    existingDashboardFiltersList: dashboardFilters,
    existingWidgetFiltersList: [
      ...widgetFilters,
      // The filters of recipients apply to all widgets.
      ...toList<IncludedItem>(recipients.value).map((item) => ({
        ...item,
        displayText: filterLabelOf(item),
        group: "widget",
        isRecipientFilter: true,
      })),
    ],
    closeView: window.close,
    editDate: (dateSetups, filterUpdateProxy) =>
      window.addDialog({ type: "datesetupdialog", dateSetups, filterUpdateProxy }),
    openFilters(items, { setFilters }) {
      const applyFilters = (selectedItems: readonly IncludedItem[]) => {
        const removed = items.filter((item) => !selectedItems.includes(item));
        setFilters([
          ...removed.map((item) => ({ ...item, selected: false })),
          ...selectedItems.map((item) => ({ ...item, selected: true })),
        ]);
      };
      viewer.windows
        .createEmbeddedDialog(EmbeddedViews.dialogs.FiltersDialogView, {
          initialFilterItemsArray: items,
          filterItemsCallback: applyFilters,
        })
        .showBy(window.element);
      return undefined;
    },
    onSaveDynamicFilterButtonClick(body, save) {
      const { dynamicFilterData } = toObject(body);
      const filter = toObject(dynamicFilterData);
      const saveAs = (dynamicFilterName: unknown) =>
        void save(
          { ...body, dynamicFilterData: { ...filter, dynamicFilterName } },
          (isSaved, _, saved) => {
            // If nothing was saved, the window itself shows the reason.
            if (!isSaved || toObject(saved).message) return;
            viewer.messages.showInfo(`Saved under Saved Dynamic Filters: ${dynamicFilterName}`);
            window.close();
            void reapplySavedRules(viewer, saved);
          },
        );
      if (filter.dynamicFilterName) saveAs(filter.dynamicFilterName);
      else window.addDialog({ type: "filtername", answer: saveAs });
    },
  };
  const { createView, states, containers } = EmbeddedViews;
  const body = createView(containers.DynamicFilterBuilderBody);
  return <EmbeddedView view={createView(states.DynamicFilterState, host, body)} viewer={viewer} />;
}

/** Views need this field to distinguish the filter from those of recipients. */
const markAsDashboardFilter = (item: FilterItem) => ({ ...item, isRecipientFilter: false });

/** Returns the active rules as an unsaved filter, so that the user can change them and apply them again. */
function toUnsavedFilter(item: FilterItem | undefined) {
  if (!item) return {};
  const unsaved = { filterId: null, dynamicFilterName: null };
  const existingDynamicFilter = { ...item.filterTreeFilter, ...unsaved };
  return { existingDynamicFilter, existingDynamicFilterNodeItem: item };
}
