import type { DateRange } from "../../company/calendar.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import { EURO, formatBriefly, type Measure } from "../../company/measures.ts";
import { calculateMeasure, type FigureRow, sumRows } from "../../company/query.ts";
import { encodeHostCode } from "../drills/hostCodes.ts";
import { makeColumns } from "../grids/columns.ts";
import { readSort, sortMembers } from "../sorting.ts";
import { listMembersWithFigures, type MemberRow, type WidgetView } from "../WidgetView.ts";

export const GREEN = "#66cc66";
export const RED = "#ef2f41";
/**
 * The colours of earlier dates, one for each measure. They are less prominent than those of the current
 * dates.
 */
export const GREYS = ["#C7C7C7", "#8E9AA6", "#B5A99A", "#5E6B78"];

const PAGE_SIZE = 50;

export interface Paging {
  /** The index, among all members, of the one that the user has searched for. -1 if there is none. */
  readonly selectedIndex: number;
  readonly pageSize: number;
}

/** Returns the first page of members, or the page with the member that the user has searched for. */
export function listMemberPage(
  view: WidgetView,
  dimension: Dimension,
  periods: readonly DateRange[],
): { members: MemberRow[]; paging: Paging } {
  const allMembers = listInGridOrder(view, dimension, periods);
  const selectedIndex = allMembers.findIndex(
    ({ member }) => member.hostCode === view.parameter.goToHostcode,
  );
  const start = Math.max(0, selectedIndex - (selectedIndex % PAGE_SIZE));
  return {
    members: allMembers.slice(start, start + PAGE_SIZE),
    paging: { selectedIndex, pageSize: PAGE_SIZE },
  };
}

/**
 * For charts that show all members at once. Finds the member that the user has searched for, or the first one
 * below it.
 */
export function findSearchedMember(
  { parameter }: WidgetView,
  paths: readonly (readonly Member[])[],
): Paging {
  const selectedIndex = paths.findIndex((path) =>
    path.some(({ hostCode }) => hostCode === parameter.goToHostcode),
  );
  return { selectedIndex, pageSize: Math.max(paths.length, 1) };
}

/** Sorts the members like the widget's grid. By default, the largest one is first. */
function listInGridOrder(view: WidgetView, dimension: Dimension, periods: readonly DateRange[]) {
  // In these widgets, the columns of the grid are periods or members, which don't correspond to bars.
  const isSplit = view.unit !== undefined || view.widget.type === "crosstab";
  if (!view.parameter.sort || isSplit) return listLargestFirst(view, dimension, periods);
  const columns = makeColumns(view).groups.flatMap((group) => group.columns);
  return sortMembers(listMembersWithFigures(view, dimension, periods), readSort(view, columns));
}

export function listLargestFirst(
  view: WidgetView,
  dimension: Dimension,
  periods: readonly DateRange[],
): MemberRow[] {
  const [measure] = view.measures;
  // If nothing was sold, a ratio is NaN.
  const size = ({ row }: MemberRow) => calculateMeasure(row, measure) || 0;
  return listMembersWithFigures(view, dimension, periods).sort(
    (one, other) => size(other) - size(one),
  );
}

/** Combines the smallest members into "Others", so that the sum stays the same. */
export function combineSmallest(members: readonly MemberRow[], maxCount: number): MemberRow[] {
  if (members.length <= maxCount) return [...members];
  const rest = members.slice(maxCount - 1).map(({ row }) => row);
  return [
    ...members.slice(0, maxCount - 1),
    { member: { hostCode: "", name: "Others" }, row: sumRows(rest) },
  ];
}

export function describeMemberAxis(
  { drill }: WidgetView,
  rows: readonly { readonly member: Member }[],
) {
  const members = rows.map(({ member }) => member);
  const focusedCode = drill.focus.at(-1)?.hostCodes[0];
  const index = members.findIndex(({ hostCode }) => hostCode === focusedCode);
  const member = members[index];
  return {
    categories: members.map(({ name }) => name),
    categoryEncodedHostCodes: members.map(({ hostCode }) => encodeHostCode(hostCode)),
    categoryMemberPaths: members.map(describeMemberPath),
    categoryOffSets: members.map((_, position) => position),
    selectedMember: {
      index,
      ...(member && { encodedHostCode: encodeHostCode(member.hostCode), name: member.name }),
    },
  };
}

export function describeMemberPath({ hostCode, name }: Member) {
  return [{ hostCode, description: name }];
}

/**
 * Returns a point for a member. Points for several members have no host code, because users can't drill into
 * them.
 */
export function describePoint(row: FigureRow, measure: Measure, period: number, member?: Member) {
  const value = calculateMeasure(row, measure, period);
  const isJoined = member?.hostCode === "";
  return {
    y: roundValue(value, measure),
    description: formatBriefly(value, measure),
    ...(member && !isJoined && { hostCode: member.hostCode }),
    ...(isJoined && { isHostCodePersistent: false }),
  };
}

export function roundValue(value: number, { unit }: Measure): number | null {
  if (!Number.isFinite(value)) return null;
  return unit === "percent" || unit === "price" ? Math.round(value * 100) / 100 : Math.round(value);
}

function nameUnit({ unit, currencySymbol = EURO }: Measure): string {
  return { money: currencySymbol, percent: "%", number: "Pieces", price: `${currencySymbol} each` }[
    unit
  ];
}

/** Creates a value axis for each unit. `axisOf` returns the index of a measure's axis. */
export function makeValueAxes({ measures, widget }: WidgetView) {
  const units = [...new Set(measures.map(({ unit }) => unit))];
  const names = [...new Set(measures.map(nameUnit))];
  const { min, max } = widget.axisLimits ?? {};
  const axes = names.map((text, index) => ({
    title: { text: names.length > 1 ? text : "" },
    ...(index > 0 && { opposite: true }),
    ...(index === 0 && min !== undefined && { min, autoMin: false }),
    ...(index === 0 && max !== undefined && { max, autoMax: false }),
  }));
  return { axes, axisOf: ({ unit }: Measure) => units.indexOf(unit) };
}
