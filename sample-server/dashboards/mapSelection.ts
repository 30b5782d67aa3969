import type { Company } from "../company/company.ts";
import { isDataWidget } from "../widgets/answer.ts";
import { toKeyText } from "../widgets/drills/selections.ts";
import { readAreaFilter } from "../widgets/geo/selectArea.ts";
import { parse, toFields, toList } from "../widgets/json.ts";
import { lookAt } from "../widgets/view.ts";
import type { DashboardRequest, OpenedDashboard } from "./open.ts";
import { setScene, surround } from "./scene.ts";

/**
 * Turns an area that was marked on a map into what clients say in all later requests: a filter of the
 * dashboard, or one more step of the widget. All other requests stay as they are.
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
  const scene = setScene(company, content, request);
  const widget = scene.content.widgets
    .filter(isDataWidget)
    .find(({ id }) => id === Number(widgetId));
  if (!widget) return fields;
  const parameter = scene.parameters.get(widget.id) ?? {};
  const chosen = readAreaFilter(lookAt(widget, parameter, surround(scene, widget)), fields);
  if (!chosen) return fields;
  const { dimension, hostCodes } = chosen;
  if (subAction === "drillselection") {
    const step = { keyId: dimension.keyId, dimensionId: dimension.dimId ?? -1, hostCodes };
    return { ...fields, widgets: addStep(fields.widgets, widget.id, step) };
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

/** Without `globalFilterSets`, clients name the filter by its number. */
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
