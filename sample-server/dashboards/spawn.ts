import { isDataWidget } from "../widgets/answer.ts";
import type { ButtonWidget, DataWidget } from "../widgets/definition.ts";
import { dimensionsOf, readButtons } from "./buttons.ts";
import type { DashboardContent } from "./definition.ts";
import type { OpenedDashboard } from "./open.ts";
import { continueFrom, readParameters, type WidgetParameters } from "./parameters.ts";

/** What a client names when it wants a new dashboard. */
const NEW_DASHBOARD = "00000000-0000-0000-0000-000000000000";

/**
 * A dashboard for exploring that nobody has saved: with one widget of another dashboard, with all of
 * them, or new with a first widget to start from. `widgets` tells what the user had done to them,
 * which the client forgets from here on, and `saved` what was chosen for all by then, with what still
 * counts beside it of what the dashboard was saved with.
 */
export function spawnDashboard(
  source?: OpenedDashboard,
  widgetId?: number,
  widgets?: string,
  saved?: Pick<DashboardContent, "parameters" | "savedDates" | "savedPrices">,
): OpenedDashboard {
  const content = source?.makeContent() ?? NEW_CONTENT;
  const before = saved?.parameters ?? content.parameters ?? new Map();
  const parameters = continueFrom(before, readParameters(widgets));
  const widget = content.widgets.filter(isDataWidget).find(({ id }) => id === widgetId);
  const alone = widget && {
    layout: "l1" as const,
    slots: [[widget.id]],
    widgets: [addMembers(widget, content, parameters)],
  };
  return {
    id: source?.id ?? NEW_DASHBOARD,
    path: source?.path ?? "",
    makeContent: () => ({ ...content, ...alone, ...saved, parameters, isExploring: true }),
  };
}

/** Buttons stay behind. What they set comes with the filters, unless the dashboard has none for it. */
function addMembers(
  widget: DataWidget,
  content: DashboardContent,
  parameters: WidgetParameters,
): DataWidget {
  const { pressed } = readButtons(content, parameters);
  const isOffered = (button: ButtonWidget) =>
    dimensionsOf(button).every((id) => content.filters?.includes(id));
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
