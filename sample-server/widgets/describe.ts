import { nameSetup } from "./dates/DateSetup.ts";
import { describeGroups } from "./dialogs/groupList.ts";
import { describeMeasures, describeViewerMeasures } from "./dialogs/measureList.ts";
import { describeFilters } from "./drills/breadcrumb.ts";
import { describeDimension, isAboutSeveral, selectMember } from "./drills/selections.ts";
import { describePath } from "./drills/viewerPath.ts";
import { describeTooltip, writeTooltip } from "./tooltip.ts";
import { drawsMembers, type WidgetView } from "./view.ts";

/**
 * Returns what a client needs besides the figures: the current level of the widget, and what the user can do
 * there.
 */
export function describe(view: WidgetView) {
  const { company, drill, by, widget, features } = view;
  const levels = drill.levels.map((dimension, index) => ({
    ...describeDimension(company, dimension),
    drillOrder: index + 1,
    isFirstBy: index === 0,
  }));
  const selectedFirstBy = by && describeDimension(company, by);
  const selectedMember = selectMember(drill.steps, by);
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
      equivLabel: String(view.prices ?? "None"),
      selectedMember,
      parameters: { parameterResponses: describeMeasures(view) },
      dateSetupLabels: view.setups.map((setup, origDateSetupIndex) => ({
        label: nameSetup(setup),
        origDateSetupIndex,
      })),
    },
    memberList: { selectedFirstBy, selectedMember },
    isFocusControlledByAnyCollection: isAboutSeveral(drill.steps, by),
    selectedBys: describeGroups(view),
    gridProperties: { isSingleMemberWidget: !by },
    chartProperties: { isSingleMemberWidget: !drawsMembers(view) },
    viewerPath: { viewerPathItems: describePath(view, levels) },
    filters,
    ...(features.filterBreadcrumbMemberNameFix && {
      breadcrumbFilters: filters.filter(({ group }) => group === "breadcrumb"),
    }),
    tooltip: writeTooltip(view),
    tooltipData: describeTooltip(view),
    allowViewerMeasureSelection: true,
    viewerSelectedMeasures: describeViewerMeasures(view),
    supportsMultiBy: widget.type === "multicomparative",
  };
}
