import type { Company } from "../company/company.ts";
import { readDashboardState } from "./DashboardState.ts";
import {
  type DashboardAnswer,
  type DashboardRequest,
  describeLoadedWidget,
  getFailureMessage,
  type OpenedDashboard,
  openDashboard,
} from "./openDashboard.ts";

/**
 * Describes a dashboard for a copy on the device, with the data of all widgets. Each widget is either a chart
 * or a grid, as the client requests.
 */
export function describeDashboardForDevice(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardAnswer {
  const answer = openDashboard(company, dashboard, request);
  const state = readDashboardState(company, dashboard.makeContent(), request);
  const widgets = answer.widgets?.map((described) => {
    const widget = state.content.widgets.find(({ id }) => id === described.id);
    const isKnown = widget && !getFailureMessage(widget);
    return isKnown ? { ...described, ...describeLoadedWidget(state, widget, true) } : described;
  });
  return { ...answer, ...(widgets && { widgets }) };
}
