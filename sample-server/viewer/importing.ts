import { findDimensionId, listDimensions } from "../company/company.ts";
import type { DashboardContent } from "../dashboards/definition.ts";
import { addToSlots, type Place } from "../dashboards/layouts.ts";
import { refuse } from "../routing.ts";
import { isDataWidget } from "../widgets/answer.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { readDimension, readHostCodes } from "../widgets/drills/selections.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import { isTabGroup } from "./dashboard/tabs.ts";
import { chooseMembers } from "./filters/chooseMembers.ts";
import { aboutOpen, orRefuse, type ViewerCall, type ViewerRoutes } from "./routing.ts";

/** Copies parts of one dashboard into another. */
export const importing: ViewerRoutes = {
  "GET api/importfromdashboard/details/:id": (call) =>
    aboutSource(call, call.path.id, describeSource),
  "POST api/importfromdashboard": (call) =>
    aboutOpen(call, String(call.body.destinationDashboardSID), (dashboard) =>
      aboutSource(call, call.body.sourceDashboardId, (source) => bring(dashboard, source, call)),
    ),
};

/** The settings that can be copied, with the names that users see. */
const SETTINGS = {
  background: "Background color",
  backgroundImage: "Background picture",
  header: "Header",
} as const;

type SettingKey = keyof typeof SETTINGS;

function aboutSource(
  { state, session }: ViewerCall,
  id: unknown,
  answer: (source: OpenDashboard) => unknown,
): unknown {
  const saved = state.catalogue.dashboards.find((dashboard) => dashboard.id === id);
  if (!saved) return refuse(404, "This dashboard no longer exists.");
  return orRefuse(answer(new OpenDashboard(state, session, saved)));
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
function bring(dashboard: OpenDashboard, source: OpenDashboard, call: ViewerCall): unknown {
  const { body, state } = call;
  const { content } = dashboard;
  const wanted = withTabs(source.content, toList(body.widgetIdsToImport).map(Number));
  const found = source.content.widgets.filter(({ id }) => wanted.includes(id));
  const ids = new Map(found.map(({ id }) => [id, dashboard.takeId()]));
  const items = toList(body.filterItems).map(toFields);
  const before = dashboard.places;
  const answer = dashboard.revise(
    {
      ...addWidgets(content, source.content, found, ids),
      ...copySettings(source.content, toList(body.settingsToImport)),
      filters: [...new Set([...(content.filters ?? []), ...findFilters(call, items)])],
    },
    joinFilters(state.company, dashboard.filters, items),
  );
  if (answer.errorMessage) return answer;
  dashboard.moveWidgets(placeBelow([...before.values()], source, ids));
  return dashboard.describe();
}

/** If a group of tabs is copied, the widgets in its tabs are copied, too. */
function withTabs({ widgets }: DashboardContent, ids: readonly number[]): readonly number[] {
  const groups = widgets.filter(isTabGroup).filter(({ id }) => ids.includes(id));
  return [...ids, ...groups.flatMap(({ tabs }) => tabs.flatMap((tab) => tab.widgets))];
}

/** The copies get new ids. References to the old ones in tabs, links and steps are updated. */
function addWidgets(
  content: DashboardContent,
  source: DashboardContent,
  found: readonly WidgetDefinition[],
  ids: ReadonlyMap<number, number>,
): DashboardContent {
  const rename = (given: readonly number[]) => given.flatMap((id) => ids.get(id) ?? []);
  const copies = found.map((widget): WidgetDefinition => {
    const copy = { ...widget, id: ids.get(widget.id) ?? 0 };
    if (isTabGroup(copy)) {
      return { ...copy, tabs: copy.tabs.map((tab) => ({ ...tab, widgets: rename(tab.widgets) })) };
    }
    return isDataWidget(copy) && copy.linkedTo
      ? { ...copy, linkedTo: rename(copy.linkedTo) }
      : copy;
  });
  const steps = [...(source.parameters ?? [])].flatMap(([id, parameter]) =>
    rename([id]).map((own) => [own, parameter] as const),
  );
  return {
    ...content,
    widgets: [...content.widgets, ...copies],
    ...addToSlots(content, [...ids.values()]),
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
  const wanted = items.map((item) => readDimension(company, item));
  const found = listDimensions(company).filter((dimension) => wanted.includes(dimension));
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
  readonly position: Pick<Place, "x" | "y">;
  readonly size: Pick<Place, "width" | "height">;
};

/** Places the copies below all existing widgets, in their original arrangement. */
function placeBelow(
  standing: readonly Placed[],
  source: OpenDashboard,
  ids: ReadonlyMap<number, number>,
): ReadonlyMap<number, Place> {
  const bottom = Math.max(0, ...standing.map(({ position, size }) => position.y + size.height));
  const taken = [...source.places].flatMap(([id, place]) => {
    const own = ids.get(id);
    return own ? [{ own, ...place }] : [];
  });
  const top = Math.min(...taken.map(({ position }) => position.y));
  return new Map(
    taken.map(({ own, position, size }) => [
      own,
      { x: position.x, y: position.y - top + bottom, ...size },
    ]),
  );
}
