import type { Widget } from "../Widget.ts";
import type { DashboardLink } from "../WidgetProperties.ts";

export function dashboardLinksOf({ dashboardLinks, properties }: Widget): readonly DashboardLink[] {
  const { widgetContent } = properties ?? {};
  if (widgetContent?.showNavigationLinks === false) return [];
  const links = dashboardLinks ?? widgetContent?.dashboardLinks ?? [];
  return links.filter(({ isInvalid }) => !isInvalid);
}
