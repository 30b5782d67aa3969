import { getSetupName } from "./dates/DateSetup.ts";
import { describeGroupBys } from "./dialogs/groupByList.ts";
import { describeMeasures, describeViewerMeasures } from "./dialogs/measureList.ts";
import { describeFilters } from "./drills/breadcrumb.ts";
import {
  areSeveralMembersSelected,
  describeDimension,
  findSelectedMember,
} from "./drills/selections.ts";
import { describeViewerPath } from "./drills/viewerPath.ts";
import { describeTooltip, formatTooltip } from "./tooltip.ts";
import { isChartOfMembers, type WidgetView } from "./WidgetView.ts";

/**
 * Returns what a client needs besides the figures: the current level of the widget, and what the user can do
 * there.
 */
export function describeView(view: WidgetView) {
  const { company, drill, by, widget, features } = view;
  const levels = drill.levels.map((dimension, index) => ({
    ...describeDimension(company, dimension),
    drillOrder: index + 1,
    isFirstBy: index === 0,
  }));
  const selectedFirstBy = by && describeDimension(company, by);
  const selectedMember = findSelectedMember(drill.steps, by);
  const filters = describeFilters(view);
  return {
    context: {
      selectedFirstBy,
      selectedSecondBy: levels[1],
      crossBy: view.crossBy && describeDimension(company, view.crossBy),
      isDrillDownAllowed: levels.length > 1,
      isDrillUpAllowed: drill.steps.length > 0,
      cube: { id: drill.cubeId },
      keyList: { isListOn: false },
      equivLabel: String(view.priceYear ?? "None"),
      selectedMember,
      parameters: { parameterResponses: describeMeasures(view) },
      dateSetupLabels: view.setups.map((setup, origDateSetupIndex) => ({
        label: getSetupName(setup),
        origDateSetupIndex,
      })),
    },
    memberList: { selectedFirstBy, selectedMember },
    isFocusControlledByAnyCollection: areSeveralMembersSelected(drill.steps, by),
    selectedBys: describeGroupBys(view),
    gridProperties: { isSingleMemberWidget: !by },
    chartProperties: { isSingleMemberWidget: !isChartOfMembers(view) },
    viewerPath: { viewerPathItems: describeViewerPath(view, levels) },
    filters,
    ...(features.filterBreadcrumbMemberNameFix && {
      breadcrumbFilters: filters.filter(({ group }) => group === "breadcrumb"),
    }),
    tooltip: formatTooltip(view),
    tooltipData: describeTooltip(view),
    allowViewerMeasureSelection: true,
    viewerSelectedMeasures: describeViewerMeasures(view),
    supportsMultiBy: widget.type === "multicomparative",
  };
}
