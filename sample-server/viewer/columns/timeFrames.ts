import { formatRange } from "../../company/calendar.ts";
import { BASE_FIGURES } from "../../company/measures.ts";
import type { FigureRow, Period } from "../../company/query.ts";
import type { Column, Columns } from "../../widgets/grids/columns.ts";
import type { Fields } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { type ViewerCall, type ViewerRoutes, withOpenDashboard } from "../routing.ts";
import type { ColumnSettings, TimeFrames } from "./ColumnSettings.ts";
import { findColumn, GONE } from "./findColumn.ts";

/** What a column compares by default. */
const USUAL: TimeFrames = { this: 0, last: 1 };

/** Lists all dates of a widget, each followed by the dates with which it is compared. */
function listTimeFrames({ setups, range, rangeBefore }: WidgetView) {
  return setups.flatMap((setup, index) => {
    const dates = index === 0 ? range : setup.range;
    const compared = index === 0 ? rangeBefore : setup.compared?.range;
    return [dates, ...(compared ? [compared] : [])].map((period, timeFrame) => ({
      label: formatRange(period),
      dateSetupId: setup.id,
      timeFrame,
      period,
    }));
  });
}

export const timeFrames: ViewerRoutes = {
  "POST api/widgets/getoverrides": aboutColumn(({ view, chosen }) => ({
    options: listTimeFrames(view).map(({ period: _, ...frame }, value) => ({ value, ...frame })),
    selectedThis: chosen.this,
    selectedLast: chosen.last,
  })),
  "POST api/widgets/setoverrides": aboutColumn(({ view, dashboard, widgetId, dataIndex, body }) => {
    const frames = listTimeFrames(view);
    const find = (setupId: unknown, index: unknown) =>
      frames.findIndex(
        ({ dateSetupId, timeFrame }) => dateSetupId === setupId && timeFrame === index,
      );
    const chosen = {
      this: find(body.thisDateSetupId, body.thisTimeFrameIndex),
      last: find(body.lastDateSetupId, body.lastTimeFrameIndex),
    };
    if (chosen.this < 0 || chosen.last < 0) {
      return { errorMessage: "The widget does not show these dates any more." };
    }
    const known = dashboard.changesOf(widgetId).columns?.timeFrames;
    return dashboard.change(widgetId, {
      columns: { timeFrames: { ...known, [dataIndex]: chosen } },
    });
  }),
};

interface ColumnCall {
  readonly dashboard: OpenDashboard;
  readonly widgetId: number;
  readonly dataIndex: string;
  readonly view: WidgetView;
  readonly chosen: TimeFrames;
  readonly body: Fields;
}

/** The body of the request names the column, its widget and its dashboard. */
function aboutColumn(answer: (call: ColumnCall) => unknown) {
  return (call: ViewerCall) =>
    withOpenDashboard(call, String(call.body.dashboardSid), (dashboard) => {
      const { body } = call;
      const widgetId = Number(body.widgetId);
      const dataIndex = String(body.dataIndex);
      const view = dashboard.lookAt(widgetId);
      if (!view || !findColumn(dashboard, widgetId, dataIndex)) return { errorMessage: GONE };
      const chosen = dashboard.changesOf(widgetId).columns?.timeFrames?.[dataIndex] ?? USUAL;
      return answer({ dashboard, widgetId, dataIndex, view, chosen, body });
    });
}

/** Makes columns show the dates that the user has chosen for them. */
export function overrideDates(
  { periods, groups }: Columns,
  view: WidgetView,
  { timeFrames = {} }: ColumnSettings,
): Columns {
  const frames = listTimeFrames(view);
  const added: Period[] = [];
  const place = (index: number) => {
    const frame = frames[index] ?? frames[0];
    return frame ? periods.length + added.push(frame.period) - 1 : 0;
  };
  const override = (column: Column): Column => {
    const chosen = timeFrames[column.dataIndex];
    if (!chosen) return column;
    const places = [place(chosen.this), place(chosen.last)] as const;
    const texts = [chosen.this, chosen.last].map((index) => frames[index]?.label);
    return {
      ...column,
      period: places[0],
      // `column.read` expects the figures of the dates first, and then those of the dates before.
      read: (row) => column.read(pick(row, places)),
      header: { ...column.header, tooltip: texts.join(" / ") },
    };
  };
  const changed = groups.map((group) => ({ ...group, columns: group.columns.map(override) }));
  return { periods: [...periods, ...added], groups: changed };
}

/** Returns the figures of some periods, in this order. */
export function pick(row: FigureRow, places: readonly number[]): FigureRow {
  const picked = new Float64Array(places.length * BASE_FIGURES.length);
  for (const [index, place] of places.entries()) {
    const start = place * BASE_FIGURES.length;
    picked.set(row.subarray(start, start + BASE_FIGURES.length), index * BASE_FIGURES.length);
  }
  return picked;
}
