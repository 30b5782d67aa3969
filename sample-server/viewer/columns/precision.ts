import { toFields } from "../../widgets/json.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { type ViewerCall, type ViewerRoutes, withOpenDashboard } from "../routing.ts";
import { findColumn, GONE } from "./findColumn.ts";

/** Clients send this for the default of the measure. */
const DEFAULT = -1;
const MOST_PLACES = 15;

export const precision: ViewerRoutes = {
  "GET api/widget/:widgetId/param/:dataIndex/precision": aboutColumn(read),
  "POST api/widget/:widgetId/param/:dataIndex/precision": aboutColumn(save),
};

interface ColumnCall {
  readonly dashboard: OpenDashboard;
  readonly widgetId: number;
  readonly dataIndex: string;
  readonly body: ViewerCall["body"];
}

/** Refusals have the status 200, and a `message`. */
function aboutColumn(answer: (call: ColumnCall) => unknown) {
  return (call: ViewerCall) =>
    withOpenDashboard(call, call.request.headers.dashboardsid, (dashboard) => {
      const { widgetId = "", dataIndex = "" } = call.path;
      const id = Number(widgetId);
      if (!findColumn(dashboard, id, dataIndex)) return { message: GONE };
      return answer({ dashboard, widgetId: id, dataIndex, body: call.body });
    });
}

/** Without a number, the column has the default precision. */
function read({ dashboard, widgetId, dataIndex }: ColumnCall): unknown {
  return { precision: dashboard.changesOf(widgetId).columns?.precisions?.[dataIndex] };
}

function save({ dashboard, widgetId, dataIndex, body }: ColumnCall): unknown {
  const places = Number(body.roundPrecision ?? DEFAULT);
  if (!Number.isInteger(places) || places < DEFAULT || places > MOST_PLACES) {
    return { message: `A figure has at most ${MOST_PLACES} decimal places.` };
  }
  const { [dataIndex]: _, ...others } = dashboard.changesOf(widgetId).columns?.precisions ?? {};
  const precisions = places === DEFAULT ? others : { ...others, [dataIndex]: places };
  const answer = dashboard.change(widgetId, { columns: { precisions } });
  const { errorMessage } = toFields(answer);
  return errorMessage ? { message: errorMessage } : { widget: answer };
}
