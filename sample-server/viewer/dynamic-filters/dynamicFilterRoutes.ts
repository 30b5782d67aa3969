import { refuse } from "../../routing.ts";
import { describeFilters } from "../../widgets/drills/breadcrumb.ts";
import { formatDimensionIds } from "../../widgets/drills/selections.ts";
import { type Fields, toFields } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { OpenDashboard } from "../dashboard/OpenDashboard.ts";
import { type ViewerCall, type ViewerRoutes, withOpenDashboard } from "../routing.ts";
import { CUBES, describeMeasures } from "./cubes.ts";
import { findPassing } from "./passing.ts";

/** Filters that select members by rules about their figures. */
export const dynamicFilters: ViewerRoutes = {
  "GET api/querycontext/cubes": () => CUBES.map(({ id, name }) => ({ value: id, label: name })),
  "POST api/querycontext/availablekeys": listKeys,
  "GET api/querycontext/measures": ({ fields }) => {
    const cube = findCube(fields.cubeId);
    return cube ? describeMeasures(cube) : refuse(404, "There is no such cube.");
  },
  "GET api/filters/dynamic": ({ state }) => state.dynamicFilters.all,
  "GET api/filters/get/dynamic/:categoryId/:filterId": ({ state, path }) =>
    state.dynamicFilters.find(path.filterId) ?? { message: "This filter no longer exists." },
  "POST api/filters/save": save,
  "POST api/filters/apply": (call) =>
    withOpenDashboard(call, String(call.body.sid), (dashboard) => apply(dashboard, call)),
};

function findCube(id: unknown) {
  return CUBES.find((cube) => String(cube.id) === String(id));
}

/** Clients preselect the first key. If the widget lists members, it is their key. */
function listKeys({ state, body }: ViewerCall): unknown {
  const cube = findCube(body.cubeId);
  if (!cube) return { errorMessage: "There is no such cube." };
  const listed = state.viewerDashboards
    .get(String(body.dashboardSID))
    ?.lookAt(Number(body.widgetId))?.by;
  const keys = cube.keys.map((key) => state.company.dimensions[key]);
  keys.sort((one, other) => Number(other === listed) - Number(one === listed));
  return keys.map(({ keyId, name }) => ({
    keyId,
    value: String(keyId),
    label: name,
    keyDescription: name,
  }));
}

function save({ state, body }: ViewerCall): unknown {
  const filter = toFields(body.dynamicFilterData);
  const name = String(filter.dynamicFilterName ?? "").trim();
  if (!name) return refuse(400, "A filter needs a name.");
  const isOther = (other: Fields) =>
    other.dynamicFilterName === name && other.filterId !== filter.filterId;
  if (state.dynamicFilters.all.some(isOther)) {
    return refuse(400, `There is already a filter with the name "${name}".`);
  }
  return state.dynamicFilters.save({ ...filter, dynamicFilterName: name });
}

/** Finds the members that meet the rules now, and filters the dashboard or a widget by them. */
function apply(dashboard: OpenDashboard, { state, body }: ViewerCall): unknown {
  const widgetId = Number(body.widgetId);
  const view = dashboard.lookAt(widgetId);
  const found = findPassing({ dashboard, state, view }, toFields(body.dynamicFilterData));
  if (typeof found === "string") return { message: found };
  const { dimension, hostCodes: chosen } = found;
  const key = formatDimensionIds(dimension);
  dashboard.rules.add({
    widgetId: view?.widget.id,
    identifier: key,
    hostCodes: chosen,
    rules: toFields(body.dynamicFilterData),
  });
  const add = (before: Fields) => ({
    ...before,
    dimension: { ...toFields(before.dimension), [key]: chosen },
    isExcluded: { ...toFields(before.isExcluded), [key]: false },
  });
  const answer = view ? filterWidget(dashboard, view, add) : filterAll(dashboard, add);
  const { errorMessage } = toFields(answer);
  return errorMessage ? { message: errorMessage } : { responseWithFilters: answer };
}

type Change = (before: Fields) => Fields;

function filterAll(dashboard: OpenDashboard, add: Change) {
  return dashboard.filter(add(dashboard.filters));
}

function filterWidget(dashboard: OpenDashboard, view: WidgetView, add: Change) {
  const { id } = view.widget;
  const { downLevels } = dashboard.changesOf(id);
  const edited = downLevels.findLast((step) => step.widgetFilters)?.widgetFilters;
  const widgetFilters = add(toFields(edited ?? writeFilters(view)));
  return dashboard.addStep(id, { widgetFilters });
}

/** Returns all filters of a widget, even those without members, because missing filters count as removed. */
function writeFilters(view: WidgetView): Fields {
  const items = describeFilters(view).map(toFields);
  const own = items.filter(({ group }) => group === "widget" || group === "date");
  const write = (name: string) =>
    Object.fromEntries(own.map((item) => [item.identifier, item[name]]));
  return { dimension: write("members"), isExcluded: write("isExclude") };
}
