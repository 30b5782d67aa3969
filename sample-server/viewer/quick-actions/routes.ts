import { nameOf } from "../../Catalogue.ts";
import { findDimensionId, listDimensions } from "../../company/company.ts";
import { listAccessibleDashboards } from "../../dashboardLists.ts";
import type { DashboardAnswer } from "../../dashboards/openDashboard.ts";
import { refuse } from "../../routing.ts";
import { ADD_WIDGET_CONFIGS, switchAnalysisType } from "../../widgets/dialogs/analysisTypes.ts";
import { describeGroupBys, previewGroupBys } from "../../widgets/dialogs/groupByList.ts";
import { CUBES } from "../../widgets/dialogs/grouping.ts";
import { describeMeasures, listAvailableMeasures } from "../../widgets/dialogs/measureList.ts";
import { describeDimension, readDimension } from "../../widgets/drills/selections.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { openSavedDashboard } from "../dashboards.ts";
import { chooseMembers } from "../filters/chooseMembers.ts";
import { type ViewerCall, type ViewerRoutes, withOpenDashboard } from "../routing.ts";
import { QUICK_ACTIONS } from "./actions.ts";

type Handler = (dashboard: OpenDashboard, call: ViewerCall) => unknown;

const inBody = (answer: Handler) => (call: ViewerCall) =>
  withOpenDashboard(call, String(call.body.dashboardSessionId), (dashboard) =>
    answer(dashboard, call),
  );

/** For actions on a widget, whose id is in the body of the request. */
const aboutWidget = (
  answer: (view: WidgetView, dashboard: OpenDashboard, body: Fields) => unknown,
) =>
  inBody((dashboard, { body }) => {
    const { widgetId } = body;
    const view = typeof widgetId === "number" ? dashboard.lookAt(widgetId) : undefined;
    return view ? answer(view, dashboard, body) : refuse(400, "This widget shows no figures.");
  });

/** Lists the options of each action, and performs the actions. */
export const quickActions: ViewerRoutes = {
  "GET api/quickactions/list": () => ({ quickActions: QUICK_ACTIONS }),
  "POST api/quickactions/measures/list": aboutWidget(listMeasures),
  "POST api/quickactions/measures": aboutWidget(addMeasures),
  "POST api/quickactions/groups/list": aboutWidget((view) =>
    nameBys(toList(previewGroupBys(view, { includeAvailableBys: "true" }).availableBys)),
  ),
  "POST api/quickactions/groups": aboutWidget(setGroups),
  "POST api/quickactions/cube/list": () => ({
    cubes: CUBES.map(({ id, description }) => ({ id, name: description, description })),
  }),
  "POST api/quickactions/cube": aboutWidget(changeCube),
  "POST api/quickactions/filter/list": ({ state: { company } }) =>
    nameBys(listDimensions(company).map((dimension) => describeDimension(company, dimension))),
  "POST api/quickactions/members/list": listMembers,
  "POST api/quickactions/filter": inBody(createFilter),
  "POST api/quickactions/dashboard/list": (call) =>
    listAccessibleDashboards(call).map(({ id, path }) => ({
      dashboardId: id,
      displayPath: path.slice(1).replaceAll("+", " ").replaceAll("/", " / "),
      name: nameOf(path),
    })),
  "POST api/quickactions/dashboard": (call) =>
    openSavedDashboard(call, String(call.body.dashboardId)),
  "POST api/quickactions/widget": inBody(createWidget),
};

/** Lists the measures that the widget doesn't show, and those from which the user has removed a column. */
function listMeasures(view: WidgetView, dashboard: OpenDashboard): unknown {
  const shown = describeMeasures(view).filter((entry) => "isHidden" in entry && !entry.isHidden);
  const ids = new Set(shown.map((entry) => toFields(entry).measureId));
  const { removed = [] } = dashboard.changesOf(view.widget.id).columns ?? {};
  return {
    measures: listAvailableMeasures()
      .children.flatMap(({ children }): readonly Fields[] => children)
      .filter(({ measureId }) => !ids.has(measureId) || removed.some(isColumnOf([measureId]))),
  };
}

const isColumnOf = (measureIds: readonly unknown[]) => (dataIndex: string) =>
  measureIds.some((id) => dataIndex.endsWith(`_${id}`));

function addMeasures(view: WidgetView, dashboard: OpenDashboard, { measures }: Fields): unknown {
  const added = toList(measures).map(toFields);
  const ids = added.map(({ measureId }) => measureId);
  const known = describeMeasures(view).filter((entry) => !ids.includes(toFields(entry).measureId));
  const shown = added.map((entry) => ({ ...entry, type: "measure", isHidden: false }));
  const { removed = [] } = dashboard.changesOf(view.widget.id).columns ?? {};
  const isBack = isColumnOf(ids);
  const columns = { removed: removed.filter((one) => !isBack(one)) };
  return dashboard.addStep(view.widget.id, { measures: [...known, ...shown] }, { columns });
}

function setGroups(view: WidgetView, dashboard: OpenDashboard, { groupBys }: Fields): unknown {
  const inOrder = toList(groupBys).map((group, index) => ({
    ...toFields(group),
    drillOrder: index + 1,
  }));
  const step = { groupBys: inOrder, cubeId: view.drill.cubeId };
  return asDashboard(dashboard.addStep(view.widget.id, step));
}

function changeCube(view: WidgetView, dashboard: OpenDashboard, { cube }: Fields): unknown {
  const cubeId = toFields(cube).id;
  if (!CUBES.some(({ id }) => id === cubeId)) return refuse(400, "There is no such cube.");
  return dashboard.addStep(view.widget.id, { groupBys: describeGroupBys(view), cubeId });
}

/** Converts an answer about one widget into the format of answers about a dashboard. */
function asDashboard(answer: DashboardAnswer): DashboardAnswer {
  if (answer.errorMessage) return answer;
  const { otherWidgets, sid, ...widget } = answer;
  return { sid, widgets: [widget, ...toList(otherWidgets)] } as DashboardAnswer;
}

function nameBys(groups: readonly unknown[]): unknown {
  const described = groups.map(toFields);
  return { availableBys: described.map((by) => ({ ...by, description: by.displayText })) };
}

function listMembers({ state, body }: ViewerCall): unknown {
  const { filterItem } = toFields(body.filterRetrievalParams);
  const dimension = readDimension(state.company, filterItem);
  if (!dimension) return refuse(400, "There is nothing to choose from.");
  return { members: dimension.members.map(({ hostCode, name }) => ({ hostcode: hostCode, name })) };
}

/** If the dashboard already has this filter, it gets the new members. */
function createFilter(dashboard: OpenDashboard, { state: { company }, body }: ViewerCall): unknown {
  const dimension = readDimension(company, body.keyDimension);
  const id = findDimensionId(company, dimension);
  if (!dimension || !id) return refuse(400, "Nothing can be filtered by this.");
  const { content, filters } = dashboard;
  const members = toList(body.selectedMembers).map((member) => String(toFields(member).hostCode));
  return dashboard.revise(
    { ...content, filters: [...new Set([...(content.filters ?? []), id])] },
    chooseMembers(filters, { dimension, members }),
  );
}

function createWidget(dashboard: OpenDashboard, { body }: ViewerCall): unknown {
  const { widgetType } = toFields(body.addWidgetConfig);
  const config = ADD_WIDGET_CONFIGS.find((one) => one.widgetType === widgetType);
  if (!config) return refuse(400, "There is no such widget.");
  const start = {
    id: 0,
    type: "comparative",
    title: config.displayName,
    measures: ["sales"],
  } as const;
  const widget = switchAnalysisType(start, { newWidgetType: widgetType });
  // Ignore the position in the request, because it is always the first one.
  return dashboard.addWidget(widget);
}
