import type { Company } from "../company/company.ts";
import { isDataWidget } from "../widgets/answer.ts";
import { parse, toList } from "../widgets/json.ts";
import {
  type DashboardAnswer,
  type DashboardRequest,
  load,
  type OpenedDashboard,
  openDashboard,
  readFailure,
} from "./open.ts";
import { setScene } from "./scene.ts";

/**
 * Answers with the whole dashboard for a client that is going to keep it: the widgets that the client
 * names as a chart and as a grid, and all others in the form that it asks for.
 */
export function describeWhole(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardAnswer {
  const answer = openDashboard(company, dashboard, request);
  const scene = setScene(company, dashboard.makeContent(), request);
  const named = new Set(toList(parse(request.fields.widgetIds)).map(Number));
  const widgets = answer.widgets?.map((described) => {
    const widget = scene.content.widgets.find(({ id }) => id === described.id);
    if (!widget || readFailure(widget)) return described;
    const asked = load(scene, widget, true);
    if (!named.has(widget.id) || !isDataWidget(widget)) return { ...described, ...asked };
    const other = toMode(asked) === "grid" ? "chart" : "grid";
    const parameter = { ...scene.parameters.get(widget.id), mode: other };
    const parameters = new Map(scene.parameters).set(widget.id, parameter);
    return { ...described, ...load({ ...scene, parameters }, widget, true), ...asked };
  });
  return { ...answer, ...(widgets && { widgets }) };
}

function toMode({ properties }: { readonly [field: string]: unknown }): unknown {
  return (properties as { readonly mode?: unknown }).mode;
}
