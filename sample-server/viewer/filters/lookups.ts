import {
  type DateRange,
  type Day,
  formatRange,
  resolveDateChoice,
  shiftOneYearBack,
  splitRange,
} from "../../company/calendar.ts";
import { isDataWidget } from "../../widgets/WidgetAnswer.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { type ViewerCall, type ViewerRoutes, withDashboardInPath } from "../routing.ts";

const DAYS_IN_52_WEEKS = 364;

/** For each lookup, the day with which a day is compared. */
const LOOKUPS: Readonly<Record<string, ((day: DateRange) => Day) | undefined>> = {
  "Same Weekday": ({ first }) => first - DAYS_IN_52_WEEKS,
  "Same Date": (day) => shiftOneYearBack(day).first,
  // An example of a lookup for which users haven't entered any days yet.
  "Closing Days": undefined,
};

export const lookups: ViewerRoutes = {
  "GET api/dashboards/:sid/lookups": withDashboardInPath(listLookups),
};

/** A dashboard without figures has no lookups. */
function listLookups({ content }: OpenDashboard, { state }: ViewerCall): unknown {
  const days = splitRange(resolveDateChoice("yearToDate", state.company.days), "day");
  const format = (day: Day) => formatRange({ first: day, last: day });
  return Object.entries(content.widgets.some(isDataWidget) ? LOOKUPS : {}).map(
    ([name, match], index) => ({
      id: `lookup-${index + 1}`,
      name,
      ...(match && {
        advancedLookupEntries: days.map((day) => ({
          key: format(day.first),
          value: format(match(day)),
        })),
      }),
    }),
  );
}
