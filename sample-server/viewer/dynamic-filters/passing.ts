import {
  type DateRange,
  findDateChoice,
  resolveDateChoice,
  toDay,
} from "../../company/calendar.ts";
import { findDimension } from "../../company/company.ts";
import type { Filter } from "../../company/query.ts";
import type { ServerState } from "../../ServerState.ts";
import { readHostCodes, readMemberFilters } from "../../widgets/drills/selections.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { findMembers } from "./criteria.ts";

interface FilterContext {
  /**
   * `selectRecipients` is missing while the filters of recipients are being determined, because these must
   * not depend on themselves.
   */
  readonly dashboard: Pick<OpenDashboard, "filters"> &
    Partial<Pick<OpenDashboard, "selectRecipients">>;
  readonly state: ServerState;
  /** The view of the filtered widget. Undefined for the whole dashboard. */
  readonly view?: WidgetView | undefined;
  /** The ids of the saved filters that contain this one. */
  readonly within?: readonly unknown[];
}

/** Returns the members that currently pass the dynamic filter, or a message if there are none. */
export function findPassing(context: FilterContext, filter: Fields): Filter | string {
  const { within = [] } = context;
  const { company } = context.state;
  if (filter.filterId != null && within.includes(filter.filterId)) {
    return `"${filter.dynamicFilterName}" is a part of itself.`;
  }
  const { keyId } = toFields(filter.keyDimension ?? filter.accumulateBy);
  const dimension = findDimension(company, Number(keyId), -1);
  if (!dimension) return "Please choose whose members are meant.";
  const inner = { ...context, within: [...within, filter.filterId] };
  const brought = toList(filter.filterItems).map((item) => readItem(inner, toFields(item)));
  const refusal = brought.find((one) => typeof one === "string");
  if (refusal !== undefined) return refusal;
  const members = findMembers(toFields(filter.criteria), {
    company,
    dimension,
    periods: filter.periods ?? filter.timePeriodCriteria,
    range: readRange(context, filter),
    filters: [
      ...brought
        .filter((one) => typeof one !== "string")
        .filter(({ hostCodes }) => hostCodes.length > 0),
      ...listInForce(context, filter.dynamicallyAppliedFilters),
    ],
  });
  if (members.length === 0) return `No ${dimension.name} fulfils these rules.`;
  return { dimension, hostCodes: members.map(({ hostCode }) => hostCode) };
}

/**
 * Reads a filter that a page has sent. If it is a saved one, this uses the current version, not the one of
 * the page.
 */
export function readItem(context: FilterContext, item: Fields): Filter | string {
  const { company, collections, dynamicFilters } = context.state;
  if (item.filterTreeFilter) {
    const own = toFields(item.filterTreeFilter);
    const unsaved = { ...own, criteria: own.criteria ?? own.criteriaFormula };
    return findPassing(context, dynamicFilters.find(own.filterId) ?? unsaved);
  }
  const dimension = findDimension(company, item.keyId, item.dimId);
  if (!dimension) return "Please choose whose members are meant.";
  const { id } = toFields(item.collection);
  const saved = id === undefined ? item : collections.find(id);
  if (!saved) return `"${item.name}" no longer exists.`;
  const { members, memberHostCodes, isExclude } = toFields(saved);
  // If a page sends both fields, the codes count.
  const hostCodes = readHostCodes(memberHostCodes ?? members);
  return { dimension, hostCodes, isExcluded: isExclude === true };
}

/** Returns the filter's own dates. If it has none, returns those of the widget or dashboard. */
function readRange({ dashboard, state, view }: FilterContext, filter: Fields): DateRange {
  const { firstDay, lastDay } = toFields(filter.dynamicFilterDateSetup);
  if (firstDay && lastDay) return { first: toDay(String(firstDay)), last: toDay(String(lastDay)) };
  if (view) return view.range;
  return resolveDateChoice(
    findDateChoice(dashboard.filters.date) ?? "yearToDate",
    state.company.days,
  );
}

/** Returns the active filters of the kinds that the dynamic filter takes into account. */
function listInForce({ dashboard, state, view }: FilterContext, kinds: unknown): readonly Filter[] {
  const { company } = state;
  const inForce: Readonly<Record<string, () => readonly Filter[] | undefined>> = {
    workspace: () => readMemberFilters(company, dashboard.filters),
    downlevel: () => view?.drill.steps,
    widget: () => view?.drill.filters,
    widgetLinking: () => view?.linkedFilters,
    recipient: () =>
      dashboard.selectRecipients?.().flatMap((each) => readMemberFilters(company, each)),
  };
  return toList(kinds).flatMap((kind) => inForce[String(kind)]?.() ?? []);
}
