import { nameOf, parentOf } from "../Catalogue.ts";
import type { Place } from "../dashboards/layouts.ts";
import { refuse } from "../routing.ts";
import { toFields, toList } from "../widgets/json.ts";
import { OpenDashboard } from "./OpenDashboard.ts";
import { aboutOpen, orRefuse, type ViewerCall, type ViewerRoutes } from "./routing.ts";

/** Dashboards to choose from, and those that are open, by their `sid`. */
export const dashboards: ViewerRoutes = {
  "GET api/dashboards": list,
  "POST api/dashboards/:id/open": open,
  "POST api/dashboards/:sid/layout": (call) =>
    aboutOpen(call, call.path.sid, (open) => saveLayout(open, call)),
  "POST api/dashboards/:sid/widgets/:widgetId/select-member": (call) =>
    aboutOpen(call, call.path.sid, (open) => selectMember(open, call)),
};

function list({ state }: ViewerCall): unknown {
  return state.catalogue.dashboards.map(({ id, path }) => ({
    id,
    name: nameOf(path),
    folder: parentOf(path).slice(1, -1).replaceAll("+", " "),
  }));
}

function open({ state, session, path }: ViewerCall): unknown {
  const found = state.catalogue.dashboards.find(({ id }) => id === path.id);
  if (!found) return refuse(404, "This dashboard no longer exists.");
  const opened = new OpenDashboard(state, session, found);
  state.viewerDashboards.set(opened.sid, opened);
  return orRefuse(opened.describe());
}

/** The places of all widgets that a drag has moved, by their ids. */
function saveLayout(dashboard: OpenDashboard, { body }: ViewerCall): unknown {
  const places = toList(body.widgets).map(toFields);
  dashboard.moveWidgets(new Map(places.map((place) => [Number(place.id), readPlace(place)])));
  return {};
}

function readPlace({ x, y, width, height }: Readonly<Record<string, unknown>>): Place {
  const whole = (value: unknown, least: number) => Math.max(Math.round(Number(value)) || 0, least);
  return { x: whole(x, 0), y: whole(y, 0), width: whole(width, 1), height: whole(height, 1) };
}

/** Widgets that are linked to this one follow. Who selects a member again ends that. */
function selectMember(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const widgetId = Number(path.widgetId);
  const { downLevels, selected } = dashboard.changesOf(widgetId);
  const focusPath = toList(body.focusPath);
  const hostCode = String(body.focusHostCode);
  const isSame = JSON.stringify(selected?.path) === JSON.stringify(focusPath);
  return dashboard.change(widgetId, {
    downLevels: [...downLevels, { focusPath }],
    selected: isSame
      ? undefined
      : {
          index: Number(body.focusIndex),
          name: String(body.focusName),
          ...{ hostCode, path: focusPath },
        },
  });
}
