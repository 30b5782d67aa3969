import type { Company } from "../company/company.ts";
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
 * Describes a dashboard for a copy on the device, with the data of all widgets. Each widget is either a chart
 * or a grid, as the client requests.
 */
export function describeWhole(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardAnswer {
  const answer = openDashboard(company, dashboard, request);
  const scene = setScene(company, dashboard.makeContent(), request);
  const widgets = answer.widgets?.map((described) => {
    const widget = scene.content.widgets.find(({ id }) => id === described.id);
    const isKnown = widget && !readFailure(widget);
    return isKnown ? { ...described, ...load(scene, widget, true) } : described;
  });
  return { ...answer, ...(widgets && { widgets }) };
}
