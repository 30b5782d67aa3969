import { formatRange, toIsoDateTime } from "../company/calendar.ts";
import type { Dimension } from "../company/dimensions.ts";
import type { Filter, Period } from "../company/query.ts";
import { escapeHtml } from "../pages.ts";
import { listConversionNames } from "./conversions.ts";
import { getSetupName } from "./dates/DateSetup.ts";
import { addFilterNames } from "./dates/dateLabels.ts";
import { describeDimension, listMembersForDisplay } from "./drills/selections.ts";
import { makeColumns } from "./grids/columns.ts";
import { readSort } from "./sorting.ts";
import { isChartOfMembers, type WidgetView } from "./WidgetView.ts";

/** Describes what the widget shows and its settings, for the information that users can open. */
export function describeTooltip(view: WidgetView) {
  const { company, widget, range, rangeBefore, by, features } = view;
  const groupBys = listGroupBys(view).map((dimension) => describeDimension(company, dimension));
  const filters = describeFilters(view);
  return {
    title: widget.title,
    ...(by && { groupBy: describeDimension(company, by) }),
    // Without `newBreadcrumb`, clients expect a single group-by.
    ...(by && features.newBreadcrumb && { groupBys }),
    ...(isChartOfMembers(view) && { sortInfo: describeOrder(view) }),
    ...(filters.length > 0 && { filters }),
    ...(widget.ignoresDates && { dateSelectorInactive: true }),
    ...(widget.ignoresFilters && { filtersInactive: true }),
    ...(widget.conversions && { conversionTables: listConversionNames(widget.conversions) }),
    dateRanges: (widget.isCompared ? [range, rangeBefore] : [range]).map(({ first, last }) => ({
      startString: formatRange({ first, last: first }),
      endString: formatRange({ first: last, last }),
      unitString: first === last ? "1 day" : `${last - first + 1} days`,
      startDate: toIsoDateTime(first),
      endDate: toIsoDateTime(last),
    })),
  };
}

function listGroupBys({ by, crossBy, drill, widget }: WidgetView): Dimension[] {
  const second = crossBy ?? (widget.type === "multicomparative" ? drill.levels[1] : undefined);
  return [by, second].flatMap((dimension) => dimension ?? []);
}

function describeOrder(view: WidgetView): string {
  const { groups } = makeColumns(view);
  const { field, column, isAscending } = readSort(
    view,
    groups.flatMap(({ columns }) => columns),
  );
  const group = groups.find(({ columns }) => columns.some(({ dataIndex }) => dataIndex === field));
  const name = column?.text ?? view.by?.name ?? "";
  const title = group?.text === undefined ? name : `${name} (${group.text})`;
  return `${title}, ${isAscending ? "ascending" : "descending"}`;
}

/**
 * Lists the filters by dimension, because several may have the same one. Filters that apply only to some
 * dates are at the end.
 */
function describeFilters({ company, filters, setups }: WidgetView) {
  const dimensions = [...new Set(filters.map(({ dimension }) => dimension))];
  return [
    ...dimensions.map((dimension) => ({
      keyDim: describeDimension(company, dimension),
      filters: filters.filter((filter) => filter.dimension === dimension).map(describeFilter),
    })),
    ...setups.flatMap((setup) =>
      (setup.range.filters ?? []).map((filter) => ({
        // Leave out the ids, because clients use them to find the filters of the whole widget.
        keyDim: { keyDescription: `${filter.dimension.name} (${getSetupName(setup)})` },
        filters: [describeFilter(filter)],
      })),
    ),
  ];
}

function describeFilter(filter: Filter) {
  return {
    members: listMembersForDisplay(filter).map(({ hostCode, name }) => ({ hostCode, name })),
    exclude: filter.isExcluded ?? false,
  };
}

/** Returns a description of the widget as text, from which clients read the dates. */
export function formatTooltip(view: WidgetView): string {
  const { range, rangeBefore, widget, features, setups } = view;
  const write = (dates: Period) => escapeHtml(addFilterNames(formatRange(dates), dates));
  const compare = (now: Period, before: Period | undefined) => [
    write(now),
    ...(before ? [`vs. ${write(before)}`] : []),
  ];
  const dates = compare(range, widget.isCompared ? rangeBefore : undefined);
  if (features.newBreadcrumb) {
    const others = setups.slice(1).map((setup) => compare(setup.range, setup.compared?.range));
    const texts = [dates, ...others].map((lines) => lines.join(" "));
    const text = texts.length > 1 ? texts.map((each) => `<p>${each}</p>`).join("") : texts[0];
    return `<b>Date Range: </b><br /><div class="toolTipText-DateRange">${text}</div>`;
  }
  const measures = view.measures.map(({ name }) => name).join(", ");
  const order = isChartOfMembers(view) ? [describeOrder(view)] : [];
  return [`Measures: ${measures}`, `Date Range: ${dates.join("<br />")}`, ...order].join("<br />");
}
