import { nameOf } from "../Catalogue.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { toFields } from "../widgets/json.ts";
import type { WidgetAnswer } from "../widgets/WidgetAnswer.ts";
import type { DashboardRequest } from "./openDashboard.ts";

/** Adds the widget's links to other dashboards. Without `newBreadcrumb`, they are in its properties. */
export function addDashboardLinks(
  answer: WidgetAnswer,
  widget: WidgetDefinition,
  { features, findByPath }: DashboardRequest,
): WidgetAnswer {
  const { dashboardLinks } = widget;
  if (widget.type === "button" && widget.dashboardPath) {
    return { ...answer, navigationUrl: `id=${findByPath?.(widget.dashboardPath)?.id ?? ""}` };
  }
  if (!dashboardLinks) return answer;
  const links = dashboardLinks.map(({ title, path }) => {
    const dashboardId = findByPath?.(path)?.id;
    return {
      title,
      name: nameOf(path),
      categoryId: 1,
      ...(dashboardId && { dashboardId, url: `&id=${dashboardId}` }),
      isInvalid: dashboardId === undefined,
    };
  });
  if (features.newBreadcrumb) return { ...answer, dashboardLinks: links };
  const properties = toFields(answer.properties);
  const widgetContent = { ...toFields(properties.widgetContent), dashboardLinks: links };
  return { ...answer, properties: { ...properties, widgetContent } };
}
