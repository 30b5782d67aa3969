import type { DataWidget } from "../widgets/definition.ts";
import { toList } from "../widgets/json.ts";
import type { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import {
  refuseOnError,
  type ViewerCall,
  type ViewerRoutes,
  withDashboardInPath,
} from "./routing.ts";

/** Links widgets. A linked widget shows only the member that is selected in another widget, its source. */
export const linkingRoutes: ViewerRoutes = {
  "POST api/dashboards/:sid/widgets/:widgetId/widget-linking": withDashboardInPath(changeLinks),
};

/** Returns all widgets whose sources have changed. */
function changeLinks(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const id = Number(path.widgetId);
  const ids = toList(body.widgetIds).map(Number);
  const sourcesOf = (widget: DataWidget): readonly number[] => {
    const others = (widget.linkedTo ?? []).filter((source) => source !== id);
    if (body.isSource === true) {
      if (widget.id === id) return [];
      return ids.includes(widget.id) ? [...others, id] : others;
    }
    return widget.id === id ? ids : others;
  };
  const redefine = (widget: DataWidget) => {
    const linkedTo = sourcesOf(widget);
    return String(linkedTo) === String(widget.linkedTo ?? []) ? widget : { ...widget, linkedTo };
  };
  return refuseOnError(dashboard.redefineAll(redefine));
}
