import { formatPeriod, type TimeUnit } from "../../company/calendar.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { Period } from "../../company/query.ts";
import { listEarlierPeriods, listShownPeriods } from "../dates/timeUnits.ts";
import type { WidgetView } from "../WidgetView.ts";

/** What a group of columns shows: a period, or a member of the second dimension. */
export interface ColumnPart {
  readonly id: string;
  readonly text: string;
  readonly period: Period;
  /** The period with which this one is compared. */
  readonly before?: Period | undefined;
}

/** Returns a part for each period of the grid, and one for the total. */
export function splitByPeriods(view: WidgetView, unit: TimeUnit): readonly ColumnPart[] {
  const { range, rangeBefore, widget } = view;
  const periods = listShownPeriods(view, unit);
  const before = listEarlierPeriods(view, unit, periods);
  const parts = periods.map((period, index) => ({
    id: `period${index}`,
    text: formatPeriod(period, unit),
    period,
    before: before[index],
  }));
  return [
    ...parts,
    { ...TOTAL, period: range, before: widget.isCompared ? rangeBefore : undefined },
  ];
}

/** A grid with more columns would be hard to read. */
const MAX_MEMBERS = 20;

/** Returns a part for each member of the second dimension, and one for the total. */
export function splitByMembers({ range }: WidgetView, crossBy: Dimension): readonly ColumnPart[] {
  const { members } = crossBy;
  const split = (id: string, text: string, hostCodes: readonly string[]) => {
    const own = { dimension: crossBy, hostCodes };
    return { id, text, period: { ...range, filters: [...(range.filters ?? []), own] } };
  };
  const parts = members
    .slice(0, MAX_MEMBERS)
    .map(({ hostCode, name }) => split(hostCode, name, [hostCode]));
  const others = members.slice(MAX_MEMBERS).map(({ hostCode }) => hostCode);
  // Combine the remaining members. Without them, the columns would not add up to the total.
  const rest = others.length > 0 ? [split("others", "Others", others)] : [];
  return [...parts, ...rest, { ...TOTAL, period: range }];
}

const TOTAL = { id: "total", text: "Total" };
