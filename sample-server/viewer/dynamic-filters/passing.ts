import { chooseRange, type DateRange, findDateChoice, toDay } from "../../company/calendar.ts";
import { findDimension } from "../../company/company.ts";
import type { Filter } from "../../company/query.ts";
import type { ServerState } from "../../ServerState.ts";
import { readHostCodes, readSelections } from "../../widgets/drills/selections.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/view.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { findMembers } from "./criteria.ts";

interface Question {
  /** Recipients can't be limited by what limits them already. */
  readonly dashboard: Pick<OpenDashboard, "filters"> &
    Partial<Pick<OpenDashboard, "selectRecipients">>;
  readonly state: ServerState;
  /** Of the widget that is filtered; absent for the whole dashboard. */
  readonly view?: WidgetView | undefined;
  /** The saved rules of which this is a part. */
  readonly within?: readonly unknown[];
}

/** Whom the rules of a dynamic filter let pass now, or why that is nobody. */
export function findPassing(question: Question, filter: Fields): Filter | string {
  const { within = [] } = question;
  const { company } = question.state;
  if (filter.filterId != null && within.includes(filter.filterId)) {
    return `"${filter.dynamicFilterName}" is a part of itself.`;
  }
  const { keyId } = toFields(filter.keyDimension ?? filter.accumulateBy);
  const dimension = findDimension(company, Number(keyId), -1);
  if (!dimension) return "Please choose whose members are meant.";
  const inner = { ...question, within: [...within, filter.filterId] };
  const brought = toList(filter.filterItems).map((item) => readItem(inner, toFields(item)));
  const refusal = brought.find((one) => typeof one === "string");
  if (refusal !== undefined) return refusal;
  const members = findMembers(toFields(filter.criteria), {
    company,
    dimension,
    periods: filter.periods ?? filter.timePeriodCriteria,
    range: readRange(question, filter),
    filters: [
      ...brought
        .filter((one) => typeof one !== "string")
        .filter(({ hostCodes }) => hostCodes.length > 0),
      ...listInForce(question, filter.dynamicallyAppliedFilters),
    ],
  });
  if (members.length === 0) return `No ${dimension.name} fulfils these rules.`;
  return { dimension, hostCodes: members.map(({ hostCode }) => hostCode) };
}

/** A filter as pages know it. What was saved counts as it is now, whatever the page knows of it. */
export function readItem(question: Question, item: Fields): Filter | string {
  const { company, collections, dynamicFilters } = question.state;
  if (item.filterTreeFilter) {
    const own = toFields(item.filterTreeFilter);
    const unsaved = { ...own, criteria: own.criteria ?? own.criteriaFormula };
    return findPassing(question, dynamicFilters.find(own.filterId) ?? unsaved);
  }
  const dimension = findDimension(company, item.keyId, item.dimId);
  if (!dimension) return "Please choose whose members are meant.";
  const { id } = toFields(item.collection);
  const saved = id === undefined ? item : collections.find(id);
  if (!saved) return `"${item.name}" no longer exists.`;
  const { members, memberHostCodes, isExclude } = toFields(saved);
  // The codes count where a page tells both.
  const hostCodes = readHostCodes(memberHostCodes ?? members);
  return { dimension, hostCodes, isExcluded: isExclude === true };
}

/** Its own dates, else those that are on show. */
function readRange({ dashboard, state, view }: Question, filter: Fields): DateRange {
  const { firstDay, lastDay } = toFields(filter.dynamicFilterDateSetup);
  if (firstDay && lastDay) return { first: toDay(String(firstDay)), last: toDay(String(lastDay)) };
  if (view) return view.range;
  return chooseRange(findDateChoice(dashboard.filters.date) ?? "yearToDate", state.company.days);
}

/** The filters in force of the kinds that a dynamic filter names. */
function listInForce({ dashboard, state, view }: Question, kinds: unknown): readonly Filter[] {
  const { company } = state;
  const inForce: Readonly<Record<string, () => readonly Filter[] | undefined>> = {
    workspace: () => readSelections(company, dashboard.filters),
    downlevel: () => view?.drill.steps,
    widget: () => view?.drill.filters,
    widgetLinking: () => view?.linked,
    recipient: () =>
      dashboard.selectRecipients?.().flatMap((each) => readSelections(company, each)),
  };
  return toList(kinds).flatMap((kind) => inForce[String(kind)]?.() ?? []);
}
