import type { ButtonWidget, DataWidget } from "../widgets/definition.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import { listFilteredDimensions, readButtonStates } from "./buttonStates.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import type { OpenedDashboard } from "./openDashboard.ts";
import { mergeParameters, readParameters, type WidgetParameters } from "./widgetParameters.ts";

/** The id that clients send to create a new dashboard. */
const NEW_DASHBOARD_ID = "00000000-0000-0000-0000-000000000000";

/**
 * Creates an unsaved dashboard for exploring. It contains one widget of the source, all of its widgets, or a
 * first widget to start with. `widgets` is the state of the widgets, which clients don't send again. `saved`
 * contains the dates and prices for the whole dashboard, and the saved state that still applies.
 */
export function makeExploredDashboard(
  source?: OpenedDashboard,
  widgetId?: number,
  widgets?: string,
  saved?: Pick<DashboardContent, "parameters" | "savedDates" | "savedPriceYear">,
): OpenedDashboard {
  const content = source?.makeContent() ?? NEW_CONTENT;
  const savedParameters = saved?.parameters ?? content.parameters ?? new Map();
  const parameters = mergeParameters(savedParameters, readParameters(widgets));
  const widget = content.widgets.filter(isDataWidget).find(({ id }) => id === widgetId);
  const singleWidgetContent = widget && {
    layout: "l1" as const,
    slots: [[widget.id]],
    widgets: [addButtonMembers(widget, content, parameters)],
  };
  return {
    id: source?.id ?? NEW_DASHBOARD_ID,
    path: source?.path ?? "",
    makeContent: () => ({
      ...content,
      ...singleWidgetContent,
      ...saved,
      parameters,
      isExploring: true,
    }),
  };
}

/**
 * An explored widget has no buttons beside it. Clients send the members that buttons had set as filters, but
 * only if the dashboard has these filters. This function adds the other members to the widget.
 */
function addButtonMembers(
  widget: DataWidget,
  content: DashboardContent,
  parameters: WidgetParameters,
): DataWidget {
  const { pressed } = readButtonStates(content, parameters);
  const isOffered = (button: ButtonWidget) =>
    listFilteredDimensions(button).every((id) => content.filters?.includes(id));
  const members = pressed.filter((button) => !isOffered(button)).map((button) => button.members);
  return { ...widget, members: Object.assign({}, widget.members, ...members) };
}

const NEW_CONTENT: DashboardContent = {
  layout: "l1",
  slots: [[1]],
  filters: ["region", "store", "department"],
  widgets: [
    {
      id: 1,
      type: "comparative",
      title: "Sales",
      measures: ["sales"],
      by: ["region", "store", "department", "category", "product"],
    },
  ],
};
