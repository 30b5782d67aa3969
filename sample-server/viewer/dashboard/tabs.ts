import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import type { TabWidget, WidgetDefinition } from "../../widgets/definition.ts";

export interface TabPlace {
  readonly groupId: number;
  /** The first is 0. */
  readonly tab: number;
}

/** By the ids of the widgets. Null means the dashboard's own grid. */
export type TabPlaces = ReadonlyMap<number, TabPlace | null>;

/** Returns the dashboard with widgets in the tabs into which users have moved them. */
export function placeInTabs(content: DashboardContent, moved: TabPlaces): DashboardContent {
  if (moved.size === 0) return content;
  return {
    ...content,
    widgets: content.widgets.map((widget) => (isTabGroup(widget) ? fill(widget, moved) : widget)),
  };
}

function fill(group: TabWidget, moved: TabPlaces): TabWidget {
  const isHere = (place: TabPlace | null, tab: number) =>
    place?.groupId === group.id && place.tab === tab;
  const tabs = group.tabs.map((tab, index) => {
    const added = [...moved].filter(([, place]) => isHere(place, index)).map(([id]) => id);
    return { ...tab, widgets: [...tab.widgets.filter((id) => !moved.has(id)), ...added] };
  });
  return { ...group, tabs };
}

export function isTabGroup(widget: WidgetDefinition): widget is TabWidget {
  return widget.type === "tabWidget";
}
