import { formatRange, toIsoDate } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import type { Filter } from "../company/query.ts";
import { ALL_MEMBERS, findMembers, selectMember } from "./selections.ts";
import type { WidgetView } from "./view.ts";

/** What a client needs beside the figures: where the user stands, and what can be done from there. */
export function describe(view: WidgetView) {
  const { company, drill, by, widget } = view;
  const levels = drill.levels.map((dimension, index) => ({
    ...describeDimension(company, dimension),
    drillOrder: index + 1,
    isFirstBy: index === 0,
  }));
  const selectedFirstBy = by && describeDimension(company, by);
  const isSingleMember = !by;
  return {
    context: {
      selectedFirstBy,
      selectedSecondBy: levels[1],
      crossBy: view.crossBy && describeDimension(company, view.crossBy),
      isDrillDownAllowed: levels.length > 1,
      isDrillUpAllowed: drill.steps.length > 0,
      keyList: { isListOn: false },
      selectedMember: selectMember(drill.steps),
      parameters: { parameterResponses: describeMeasures(view) },
      dateSetupLabels: [{ label: formatRange(view.range), origDateSetupIndex: 0 }],
    },
    memberList: { selectedFirstBy, selectedMember: selectMember(drill.steps) },
    selectedBys: levels,
    gridProperties: { isSingleMemberWidget: isSingleMember },
    chartProperties: { isSingleMemberWidget: isSingleMember },
    viewerPath: { viewerPathItems: describePath(view, levels) },
    filters: describeFilters(view),
    tooltip: describeDates(view),
    tooltipData: describeTooltip(view),
    allowViewerMeasureSelection: false,
    supportsMultiBy: widget.type === "multicomparative",
  };
}

export function describeDimension(company: Company, dimension: Dimension) {
  const { keyId, dimId, name, key } = dimension;
  const keyName = company.dimensions[key].name;
  return {
    keyId,
    keyName,
    keyDescription: keyName,
    ...(dimId !== undefined && { dimId, dimName: name, dimensionDescription: name }),
    displayText: name,
    byType: "keyOrDimension",
    isExpanded: false,
  };
}

function describeMeasures({ measures }: WidgetView) {
  return measures.map(({ id, name }) => ({
    type: "measure",
    measureId: id,
    groupId: 1,
    fieldName: name,
    isValidForContext: true,
    isHidden: false,
    canReorder: true,
  }));
}

/** The members that were drilled into, and at the end what the widget is grouped by. */
function describePath({ company, drill, by }: WidgetView, levels: readonly object[]) {
  const members = drill.steps.map((step, index) => {
    const found = findMembers(step);
    const [first] = found;
    return {
      isByPathItem: false,
      memberName: found.length === 1 && first ? first.name : `${found.length} members`,
      dimName: step.dimension.name,
      keyDimension: describeDimension(company, step.dimension),
      hostCodes: step.hostCodes,
      menuOptions: {
        focusOn: index < drill.steps.length - 1,
        clearMember: true,
        clearPath: true,
      },
    };
  });
  if (!by) return members;
  const groupBy = {
    isByPathItem: true,
    keyDimension: describeDimension(company, by),
    hostCodes: [ALL_MEMBERS],
    firstByMembersList: levels,
    secondByMembersList: levels.slice(1),
    menuOptions: { viewBy: true },
  };
  return [...members, groupBy];
}

function describeFilters(view: WidgetView) {
  const { company, filters, drill, by } = view;
  const items = filters.map((filter, index) => {
    const isDrilled = drill.steps.includes(filter);
    const members = findMembers(filter);
    const text = members.length > 3 ? `${members.length} members` : joinNames(members);
    return {
      id: index + 1,
      type: "filterWidget",
      group: nameGroup(view, filter),
      ...describeDimension(company, filter.dimension),
      displayText: filter.isExcluded ? `Excluded - ${text}` : text,
      tooltip: `${filter.dimension.name}: ${joinNames(members)}`,
      members: members.map(({ hostCode, name }) => ({ value: hostCode, name })),
      memberHostCodes: filter.hostCodes,
      isExclude: filter.isExcluded ?? false,
      isDownlevelItem: isDrilled,
      showInBreadcrumb: 1,
      permissions: isDrilled
        ? {
            uplevelToHere: filter !== drill.steps.at(-1),
            edit: true,
            remove: true,
            clearPath: true,
          }
        : { canView: true },
    };
  });
  if (!by) return items;
  const groupBy = {
    id: items.length + 1,
    type: "firstBy",
    group: "breadcrumb",
    ...describeDimension(company, by),
    showInBreadcrumb: 1,
  };
  return [...items, groupBy];
}

function nameGroup({ drill, ownFilters }: WidgetView, filter: Filter): string {
  if (drill.steps.includes(filter)) return "breadcrumb";
  return ownFilters.includes(filter) ? "widget" : "workspace";
}

function joinNames(members: readonly { readonly name: string }[]): string {
  return members.map(({ name }) => name).join(", ");
}

function describeDates({ range, rangeBefore, widget }: WidgetView): string {
  const versus = widget.isCompared ? ` vs. ${formatRange(rangeBefore)}` : "";
  return `<b>Date Range: </b><br /><div class="toolTipText-DateRange">${formatRange(range)}${versus}</div>`;
}

function describeTooltip(view: WidgetView) {
  const { company, widget, filters, range, rangeBefore, by } = view;
  return {
    title: widget.title,
    ...(by && {
      groupBy: describeDimension(company, by),
      groupBys: [describeDimension(company, by)],
    }),
    sortInfo: `${view.measures[0].name}, descending`,
    filters: filters.map((filter) => ({
      keyDim: describeDimension(company, filter.dimension),
      filters: [{ members: findMembers(filter), exclude: filter.isExcluded ?? false }],
    })),
    dateRanges: (widget.isCompared ? [range, rangeBefore] : [range]).map(({ first, last }) => ({
      startString: formatRange({ first, last: first }),
      endString: formatRange({ first: last, last }),
      unitString: `${last - first + 1} days`,
      startDate: `${toIsoDate(first)}T00:00:00`,
      endDate: `${toIsoDate(last)}T00:00:00`,
    })),
  };
}
