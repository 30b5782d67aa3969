import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import type { DashboardResponse } from "../../dashboard/DashboardResponse.ts";

/**
 * The parts of a dashboard that contain the names of background images: one of the dashboard, and one of each
 * tab.
 */
export type Backgrounds = Pick<DashboardResponse, "preferences" | "widgets">;

export function listBackgroundImageNames({ preferences, widgets = [] }: Backgrounds): unknown[] {
  const tabs = widgets.flatMap((widget) => tabsOf(widget) ?? []);
  return [
    preferences?.dashboardBackgroundImage,
    ...tabs.map((tab) => toObject(toObject(tab).properties).backgroundImage),
  ];
}

export function replaceBackgrounds(
  { preferences, widgets = [] }: Backgrounds,
  replace: (name: unknown) => unknown,
): Required<Pick<Backgrounds, "widgets">> & Backgrounds {
  const own = preferences?.dashboardBackgroundImage;
  return {
    ...(preferences && { preferences }),
    ...(own !== undefined && {
      preferences: { ...preferences, dashboardBackgroundImage: replace(own) },
    }),
    widgets: widgets.map((widget) => {
      const tabs = tabsOf(widget);
      return tabs ? { ...widget, tabs: tabs.map((tab) => replaceInTab(tab, replace)) } : widget;
    }),
  };
}

function replaceInTab(tab: unknown, replace: (name: unknown) => unknown): unknown {
  const properties = toObject(toObject(tab).properties);
  if (!isObject(tab) || properties.backgroundImage === undefined) return tab;
  const backgroundImage = replace(properties.backgroundImage);
  return { ...tab, properties: { ...properties, backgroundImage } };
}

function tabsOf({ tabs }: JsonObject): readonly unknown[] | undefined {
  return Array.isArray(tabs) ? tabs : undefined;
}
