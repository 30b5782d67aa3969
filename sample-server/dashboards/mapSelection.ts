import type { Company } from "../company/company.ts";
import { toKeyText } from "../widgets/drills/selections.ts";
import { readAreaFilter } from "../widgets/geo/selectArea.ts";
import { parse, toFields, toList } from "../widgets/json.ts";
import type { DashboardRequest, OpenedDashboard } from "./open.ts";
import { lookInto, setScene } from "./scene.ts";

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
  const view = lookInto(setScene(company, content, request), widgetId);
  const chosen = view && readAreaFilter(view, fields);
  if (!chosen) return fields;
  const { dimension, hostCodes } = chosen;
  if (subAction === "drillselection") {
    const step = { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1, hostCodes };
    return { ...fields, widgets: addStep(fields.widgets, view.widget.id, step) };
  }
  const id =
    (content.filters ?? []).findIndex((each) => company.dimensions[each] === dimension) + 1;
  return selectMembers(fields, toKeyText(dimension), String(id), hostCodes);
}

function addStep(widgets: string | undefined, id: number, step: object): string {
  const parameters = toList(parse(widgets)).map(toFields);
  const own = parameters.find((parameter) => Number(parameter.id) === id) ?? { id };
  const others = parameters.filter((parameter) => parameter !== own);
  return JSON.stringify([...others, { ...own, downLevels: [...toList(own.downLevels), step] }]);
}

/** Without `globalFilterSets`, clients identify the filter by its number. */
function selectMembers(
  fields: DashboardRequest["fields"],
  key: string,
  number: string,
  hostCodes: readonly string[],
): DashboardRequest["fields"] {
  const name = fields.workspaceFilters === undefined ? "filterSelections" : "workspaceFilters";
  const selections = toFields(parse(fields[name]));
  const { [number]: _, ...others } = toFields(selections.dimension);
  const dimension = { ...others, [key]: hostCodes };
  const isExcluded = { ...toFields(selections.isExcluded), [key]: false };
  return { ...fields, [name]: JSON.stringify({ ...selections, dimension, isExcluded }) };
}
