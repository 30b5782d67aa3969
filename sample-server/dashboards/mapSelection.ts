import type { Company } from "../company/company.ts";
import { formatDimensionIds } from "../widgets/drills/selections.ts";
import { readAreaFilter } from "../widgets/geo/mapArea.ts";
import { parseJson, toFields, toList } from "../widgets/json.ts";
import { findWidgetView, readDashboardState } from "./DashboardState.ts";
import type { DashboardRequest, OpenedDashboard } from "./openDashboard.ts";

/**
 * If the user has selected an area on a map, replaces it by what clients send in later requests: a filter of
 * the dashboard, or a step of the widget. Otherwise, returns the fields unchanged.
 */
export function resolveMapSelection(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardRequest["fields"] {
  const { fields } = request;
  const { subAction, widgetId } = fields;
  if (subAction !== "filterselection" && subAction !== "drillselection") return fields;
  const content = dashboard.makeContent();
  const view = findWidgetView(readDashboardState(company, content, request), widgetId);
  const areaFilter = view && readAreaFilter(view, fields);
  if (!areaFilter) return fields;
  const { dimension, hostCodes } = areaFilter;
  if (subAction === "drillselection") {
    const step = { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1, hostCodes };
    return { ...fields, widgets: addStep(fields.widgets, view.widget.id, step) };
  }
  const id =
    (content.filters ?? []).findIndex((each) => company.dimensions[each] === dimension) + 1;
  return selectMembers(fields, formatDimensionIds(dimension), String(id), hostCodes);
}

function addStep(widgets: string | undefined, id: number, step: object): string {
  const parameters = toList(parseJson(widgets)).map(toFields);
  const ownParameter = parameters.find((parameter) => Number(parameter.id) === id) ?? { id };
  const others = parameters.filter((parameter) => parameter !== ownParameter);
  return JSON.stringify([
    ...others,
    { ...ownParameter, downLevels: [...toList(ownParameter.downLevels), step] },
  ]);
}

/** Without `globalFilterSets`, clients identify the filter by its number. */
function selectMembers(
  fields: DashboardRequest["fields"],
  key: string,
  number: string,
  hostCodes: readonly string[],
): DashboardRequest["fields"] {
  const name = fields.workspaceFilters === undefined ? "filterSelections" : "workspaceFilters";
  const selections = toFields(parseJson(fields[name]));
  const { [number]: _, ...others } = toFields(selections.dimension);
  const dimension = { ...others, [key]: hostCodes };
  const isExcluded = { ...toFields(selections.isExcluded), [key]: false };
  return { ...fields, [name]: JSON.stringify({ ...selections, dimension, isExcluded }) };
}
