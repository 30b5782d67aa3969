import { findDimensionId, listDimensions } from "../company/company.ts";
import type { DashboardContent } from "../dashboards/DashboardContent.ts";
import { addWidgetsToSlots, type GridArea } from "../dashboards/layouts.ts";
import { refuse } from "../routing.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { readDimension, readHostCodes } from "../widgets/drills/selections.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import { isTabGroup } from "./dashboard/tabs.ts";
import { chooseMembers } from "./filters/chooseMembers.ts";
import { refuseOnError, type ViewerCall, type ViewerRoutes, withOpenDashboard } from "./routing.ts";

/** Copies parts of one dashboard into another. */
export const importRoutes: ViewerRoutes = {
  "GET api/importfromdashboard/details/:id": (call) =>
    withSourceDashboard(call, call.path.id, describeSource),
  "POST api/importfromdashboard": (call) =>
    withOpenDashboard(call, String(call.body.destinationDashboardSID), (dashboard) =>
      withSourceDashboard(call, call.body.sourceDashboardId, (source) =>
        importParts(dashboard, source, call),
      ),
    ),
};

/** The settings that can be copied, with the names that users see. */
const SETTINGS = {
  background: "Background color",
  backgroundImage: "Background picture",
  header: "Header",
} as const;

type SettingKey = keyof typeof SETTINGS;

function withSourceDashboard(
  { state, session }: ViewerCall,
  id: unknown,
  answer: (source: OpenDashboard) => unknown,
): unknown {
  const saved = state.catalogue.dashboards.find((dashboard) => dashboard.id === id);
  if (!saved) return refuse(404, "This dashboard no longer exists.");
  return refuseOnError(answer(new OpenDashboard(state, session, saved)));
}

function describeSource(source: OpenDashboard): unknown {
  const { content } = source;
  const { errorMessage, filterList } = source.describe();
  if (errorMessage) return { errorMessage };
  const settings = Object.entries(SETTINGS).map(([key, name]) => ({
    key,
    name,
    selected: false,
    value: content[key as SettingKey] || "None",
  }));
  return {
    widgets: content.widgets.map(({ id, type, title }) => ({
      id,
      title,
      widgetType: type,
      selected: false,
    })),
    groupedSettings: [{ group: "Appearance", selected: false, settings }],
    filterItems: toList(filterList)
      .map(toFields)
      .filter(({ keyId }) => keyId !== undefined)
      .map((item) => ({ ...item, selected: false })),
  };
}

/** Returns the whole dashboard, because filters change all of its widgets. */
function importParts(dashboard: OpenDashboard, source: OpenDashboard, call: ViewerCall): unknown {
  const { body, state } = call;
  const { content } = dashboard;
  const widgetIds = includeWidgetsInTabs(
    source.content,
    toList(body.widgetIdsToImport).map(Number),
  );
  const copiedWidgets = source.content.widgets.filter(({ id }) => widgetIds.includes(id));
  const newIds = new Map(copiedWidgets.map(({ id }) => [id, dashboard.takeId()]));
  const items = toList(body.filterItems).map(toFields);
  const existing = dashboard.places;
  const answer = dashboard.revise(
    {
      ...copyWidgets(content, source.content, copiedWidgets, newIds),
      ...copySettings(source.content, toList(body.settingsToImport)),
      filters: [...new Set([...(content.filters ?? []), ...findFilters(call, items)])],
    },
    joinFilters(state.company, dashboard.filters, items),
  );
  if (answer.errorMessage) return answer;
  dashboard.moveWidgets(placeBelow([...existing.values()], source, newIds));
  return dashboard.describe();
}

/** If a group of tabs is copied, the widgets in its tabs are copied, too. */
function includeWidgetsInTabs(
  { widgets }: DashboardContent,
  ids: readonly number[],
): readonly number[] {
  const groups = widgets.filter(isTabGroup).filter(({ id }) => ids.includes(id));
  return [...ids, ...groups.flatMap(({ tabs }) => tabs.flatMap((tab) => tab.widgets))];
}

/** The copies get new ids. References to the old ones in tabs, links and steps are updated. */
function copyWidgets(
  content: DashboardContent,
  source: DashboardContent,
  copiedWidgets: readonly WidgetDefinition[],
  newIds: ReadonlyMap<number, number>,
): DashboardContent {
  const toNewIds = (oldIds: readonly number[]) => oldIds.flatMap((id) => newIds.get(id) ?? []);
  const copies = copiedWidgets.map((widget): WidgetDefinition => {
    const copy = { ...widget, id: newIds.get(widget.id) ?? 0 };
    if (isTabGroup(copy)) {
      return {
        ...copy,
        tabs: copy.tabs.map((tab) => ({ ...tab, widgets: toNewIds(tab.widgets) })),
      };
    }
    return isDataWidget(copy) && copy.linkedTo
      ? { ...copy, linkedTo: toNewIds(copy.linkedTo) }
      : copy;
  });
  const steps = [...(source.parameters ?? [])].flatMap(([id, parameter]) =>
    toNewIds([id]).map((own) => [own, parameter] as const),
  );
  return {
    ...content,
    widgets: [...content.widgets, ...copies],
    ...addWidgetsToSlots(content, [...newIds.values()]),
    parameters: new Map([...(content.parameters ?? []), ...steps]),
  };
}

function copySettings(
  source: DashboardContent,
  keys: readonly unknown[],
): Partial<DashboardContent> {
  const known = Object.keys(SETTINGS).filter((key) => keys.includes(key)) as SettingKey[];
  return Object.fromEntries(known.map((key) => [key, source[key]]));
}

function findFilters({ state: { company } }: ViewerCall, items: readonly Fields[]) {
  const requested = items.map((item) => readDimension(company, item));
  const found = listDimensions(company).filter((dimension) => requested.includes(dimension));
  return found.flatMap((dimension) => findDimensionId(company, dimension) ?? []);
}

function joinFilters(
  company: ViewerCall["state"]["company"],
  filters: Fields,
  items: readonly Fields[],
): Fields {
  return items.reduce((joined, item) => {
    const dimension = readDimension(company, item);
    const members = readHostCodes(item.members);
    const isExcluded = item.isExclude === true;
    return dimension ? chooseMembers(joined, { dimension, members, isExcluded }) : joined;
  }, filters);
}

type Placed = {
  readonly position: Pick<GridArea, "x" | "y">;
  readonly size: Pick<GridArea, "width" | "height">;
};

/** Places the copies below all existing widgets, in their original arrangement. */
function placeBelow(
  existing: readonly Placed[],
  source: OpenDashboard,
  newIds: ReadonlyMap<number, number>,
): ReadonlyMap<number, GridArea> {
  const bottom = Math.max(0, ...existing.map(({ position, size }) => position.y + size.height));
  const copied = [...source.places].flatMap(([id, place]) => {
    const newId = newIds.get(id);
    return newId ? [{ own: newId, ...place }] : [];
  });
  const top = Math.min(...copied.map(({ position }) => position.y));
  return new Map(
    copied.map(({ own, position, size }) => [
      own,
      { x: position.x, y: position.y - top + bottom, ...size },
    ]),
  );
}
