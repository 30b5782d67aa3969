import { nameOf, parentFolderOf } from "../Catalogue.ts";
import { findDateChoice } from "../company/calendar.ts";
import { listAccessibleDashboards } from "../dashboardLists.ts";
import { refuse } from "../routing.ts";
import { switchAnalysisType } from "../widgets/dialogs/analysisTypes.ts";
import { toFields, toList } from "../widgets/json.ts";
import { hasText } from "./dashboard/contents.ts";
import { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import { readPlace } from "./dashboard/places.ts";
import { isTabGroup } from "./dashboard/tabs.ts";
import {
  refuseOnError,
  type ViewerCall,
  type ViewerRoutes,
  withDashboardInPath,
} from "./routing.ts";

/** Lists and opens dashboards, and changes open ones, which are identified by their `sid`. */
export const dashboardRoutes: ViewerRoutes = {
  "GET api/dashboards": listDashboards,
  "POST api/dashboards/:id/open": (call) => openSavedDashboard(call, call.path.id),
  "POST api/dashboards/:sid/layout": withDashboardInPath(saveLayout),
  "POST api/dashboards/:sid/widgets/:widgetId/tab": withDashboardInPath(moveToTab),
  "POST api/dashboards/:sid/filters": withDashboardInPath(changeFilters),
  "DELETE api/dashboards/:sid/widgets": withDashboardInPath(removeAllWidgets),
  "DELETE api/dashboards/:sid/widgets/:widgetId": withDashboardInPath(removeWidget),
  "POST api/dashboards/:sid/widgets/:widgetId/select-member": withDashboardInPath(selectMember),
  "POST api/dashboards/:sid/widgets/:widgetId/filters": withDashboardInPath(changeWidgetFilters),
  "POST api/dashboards/:sid/widgets/:widgetId/press": withDashboardInPath(pressButton),
  "POST api/dashboards/:sid/widgets/:widgetId/type": withDashboardInPath(changeType),
  "POST api/dashboards/:sid/widgets/:widgetId/dates": withDashboardInPath(changeDates),
  "POST api/dashboards/:sid/widgets/:widgetId/content": withDashboardInPath(writeContent),
};

function listDashboards(call: ViewerCall): unknown {
  return listAccessibleDashboards(call).map(({ id, path }) => ({
    id,
    name: nameOf(path),
    folder: parentFolderOf(path).slice(1, -1).replaceAll("+", " "),
  }));
}

export function openSavedDashboard(
  { state, session }: ViewerCall,
  dashboardId: string | undefined,
): unknown {
  const found = state.catalogue.dashboards.find(({ id }) => id === dashboardId);
  if (!found) return refuse(404, "This dashboard no longer exists.");
  const opened = new OpenDashboard(state, session, found);
  state.viewerDashboards.set(opened.sid, opened);
  return refuseOnError(opened.describe());
}

/** Stores the positions of all widgets that were moved by one drag. */
function saveLayout(dashboard: OpenDashboard, { body }: ViewerCall): unknown {
  const movedWidgets = toList(body.widgets).map(toFields);
  dashboard.moveWidgets(new Map(movedWidgets.map((place) => [Number(place.id), readPlace(place)])));
  return {};
}

/** If the request names no group of tabs, the widget moves to the dashboard's own grid. */
function moveToTab(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const groupId = Number(body.groupId) || 0;
  const group = dashboard.content.widgets.filter(isTabGroup).find(({ id }) => id === groupId);
  const tab = Number(body.tab) || 0;
  if (groupId && !group?.tabs[tab]) return refuse(404, "There is no such tab.");
  const target = group ? { groupId, tab } : null;
  return refuseOnError(dashboard.moveToTab(Number(path.widgetId), target, readPlace(body)));
}

/**
 * The request contains either the dates of the whole dashboard, or the members of a dimension. The dimension
 * is identified by its two ids, such as "1 -1". All other filters stay as they are.
 */
function changeFilters(dashboard: OpenDashboard, { body }: ViewerCall): unknown {
  const current = dashboard.filters;
  const join = (name: string) => ({ ...toFields(current[name]), ...toFields(body[name]) });
  const dimension = join("dimension");
  return dashboard.filter({ ...current, ...body, dimension, isExcluded: join("isExcluded") });
}

function removeAllWidgets(dashboard: OpenDashboard): unknown {
  dashboard.removeWidgets(() => true);
  return {};
}

function removeWidget(dashboard: OpenDashboard, { path }: ViewerCall): unknown {
  dashboard.removeWidgets(({ id }) => id === Number(path.widgetId));
  return {};
}

/** Selects a member, to which linked widgets are then limited. Selecting the same member again ends that. */
function selectMember(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const widgetId = Number(path.widgetId);
  const { selected } = dashboard.changesOf(widgetId);
  const focusPath = toList(body.focusPath);
  const isSame = JSON.stringify(selected?.path) === JSON.stringify(focusPath);
  const member = {
    index: Number(body.focusIndex),
    hostCode: String(body.focusHostCode),
    name: String(body.focusName),
    path: focusPath,
  };
  return dashboard.addStep(widgetId, { focusPath }, { selected: isSame ? undefined : member });
}

/** The request contains all filters of the widget. */
function changeWidgetFilters(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  return dashboard.addStep(Number(path.widgetId), { widgetFilters: body });
}

/** Adds the step that the phone client stores for a button. The time shows which button was pressed last. */
function pressButton(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const step = { ...body, applyDownlevelTime: new Date().toISOString() };
  return dashboard.press(Number(path.widgetId), step);
}

function changeType(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  return dashboard.redefine(Number(path.widgetId), (widget) =>
    switchAnalysisType(widget, { newWidgetType: body.widgetType }),
  );
}

/** The request contains the label of the dates, such as "Last year". */
function changeDates(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const dates = findDateChoice(body.date);
  if (!dates) return { errorMessage: "There are no such dates." };
  return dashboard.redefine(Number(path.widgetId), (widget) => ({ ...widget, dates }));
}

function writeContent(dashboard: OpenDashboard, { path, body }: ViewerCall): unknown {
  const id = Number(path.widgetId);
  const isText = dashboard.content.widgets.some((widget) => widget.id === id && hasText(widget));
  if (!isText) return { errorMessage: "There is no text in this widget." };
  return dashboard.writeContent(id, String(body.content ?? ""));
}
