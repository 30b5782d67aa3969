import type { Company } from "../company/company.ts";
import { listYears } from "../company/prices.ts";
import {
  announceWidget,
  expandWidget,
  isDataWidget,
  loadButton,
  loadContent,
  loadTabs,
  loadWidget,
  type WidgetAnswer,
} from "../widgets/answer.ts";
import { readDateChange, writeDates } from "../widgets/dates/applyDates.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { answerDialog } from "../widgets/dialogs/dialogs.ts";
import { spawnGrid } from "../widgets/grids/spawnedGrid.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { searchMembers } from "../widgets/memberSearch.ts";
import type { DashboardContent } from "./definition.ts";
import { describeDashboardFilters, describePrices } from "./filterPanel.ts";
import { arrangeSlots, BREAKPOINTS, readSlots } from "./layouts.ts";
import { addLinks } from "./links.ts";
import type { SampleDashboard } from "./sampleDashboards.ts";
import {
  isChangedByOthers,
  isOutdated,
  lookInto,
  refuseFilters,
  type Scene,
  setScene,
  surround,
} from "./scene.ts";

/** A request about an open dashboard. Each one contains everything that the user has changed in it. */
export interface DashboardRequest {
  /** Decoded form fields. */
  readonly fields: Readonly<Record<string, string>>;
  readonly features: Readonly<Record<string, boolean>>;
  /** The address from which clients load maps. */
  readonly mapService?: string;
  /** Grids have the format of older servers. */
  readonly hasOlderGrids?: boolean;
  /** The currency in which the user wants to see amounts. */
  readonly currencyId?: string;
  /** Identifies the open dashboard in all requests. */
  readonly sid: string;
  /** The fields of the previous request. Comparing them shows what the user has changed. */
  readonly previousFields?: Readonly<Record<string, string>> | undefined;
  /** The layout that a user has saved with the dashboard. */
  readonly savedLayout?: unknown;
  /** The user may save the dashboard under another name. */
  readonly isAdvancedViewer?: boolean;
  /** The server sends only what clients can rely on. */
  readonly isStrict?: boolean;
  /** Finds the dashboard that a link leads to. */
  readonly findByPath?: (path: string) => Pick<SampleDashboard, "id"> | undefined;
}

/** What the server needs to show a dashboard. */
export type OpenedDashboard = Pick<SampleDashboard, "id" | "path" | "makeContent">;

export interface DashboardAnswer {
  readonly widgets?: readonly WidgetAnswer[];
  /** The reason why the answer has no widgets. */
  readonly errorMessage?: string;
  readonly [field: string]: unknown;
}

/** Describes the whole dashboard. Only the widgets that are visible at first have data. */
export function openDashboard(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardAnswer {
  const content = dashboard.makeContent();
  if (content.errorMessage) return { errorMessage: content.errorMessage };
  const { fields, features, sid } = request;
  const savedLayout = content.isExploring ? undefined : request.savedLayout;
  const scene = setScene(company, content, request);
  const layout = parse(fields.layout) ?? savedLayout ?? describeLayout(content);
  const states = describeStates(readSlots(layout), fields);
  const seen = new Set(findSeen(states, request));
  const { id, path } = dashboard;
  const segments = path.replaceAll("+", " ").split("/");
  return {
    id,
    sid,
    path,
    name: segments.at(-1),
    type: segments[1]?.toLowerCase(),
    categoryId: 1,
    currentMode: content.isExploring ? "explore" : "view",
    isExploreView: content.isExploring ?? false,
    isAdvancedViewer: request.isAdvancedViewer === true,
    isBuilder: true,
    isMobileReady: true,
    imageUrl: `images/dashboards/${id}.svg`,
    ...describeDashboardFilters(company, content, scene.selections, features),
    equivs: listYears(company).map((year) => ({
      name: String(year),
      description: describePrices(year),
    })),
    // Clients already know the layout that they preview, so strict servers don't send it.
    layout: request.isStrict && fields.preview === "true" ? savedLayout : layout,
    mobileWidgets: states,
    preferences: {
      layoutMode: "responsive",
      dashboardBackgroundColor: content.background ?? "",
      dashboardBackgroundImage: content.backgroundImage ?? "None",
      breakpointConfigs: content.layout === "dl" ? BREAKPOINTS : [],
    },
    widgets: listInLayout(scene.content).map((widget) => {
      const isSeen = seen.has(widget.id) && !readFailure(widget);
      return addLinks((isSeen ? load : announce)(scene, widget), widget, request);
    }),
  };
}

/** Returns the widgets that the client names, or all of them if it names none. */
export function updateDashboard(
  company: Company,
  dashboard: OpenedDashboard,
  request: DashboardRequest,
): DashboardAnswer {
  const { fields, features, isStrict, previousFields, sid } = request;
  const named = toList(parse(fields.widgetIds)).map(Number);
  if (!fields.widgetId && named.length === 0) return openDashboard(company, dashboard, request);

  const content = dashboard.makeContent();
  const scene = setScene(company, content, request);
  const wanted = listWanted(scene, fields, named);
  const widgets = listInLayout(scene.content).filter(({ id }) => wanted.includes(id));
  const isApplying = ["applyFilters", "filterselection"].includes(fields.subAction ?? "");
  const refusal = isApplying ? refuseFilters(scene) : undefined;
  const errorMessage = refusal ?? widgets.flatMap((widget) => readFailure(widget) ?? [])[0];
  if (errorMessage) return { sid, errorMessage };

  const question = askWidget(scene, widgets, fields);
  if (question) return { sid, ...question };

  const answer = fields.isExpansion === "true" ? expand : renew;
  const answers = widgets.map((widget) => answer(scene, widget, request));
  const before = previousFields && setScene(company, content, { fields: previousFields, features });
  const listChanged = (isChanged: typeof isOutdated) =>
    scene.content.widgets
      .filter(isDataWidget)
      .filter((widget) => before && isChanged(widget, scene, before));
  const outdated = listChanged(isOutdated);
  if (outdated.length === 0 && !isApplying) return { sid, widgets: answers };
  const told = isStrict ? listChanged(isChangedByOthers) : outdated;
  const others = told.filter((widget) => !widgets.includes(widget));
  return {
    sid,
    ...describeDashboardFilters(company, content, scene.selections, features),
    widgets: [...answers, ...others.map((widget) => outdate(scene, widget))],
  };
}

/**
 * If widgets share their dates, a change in one of them changes the others. The client lists those that are
 * visible.
 */
function listWanted(
  { content }: Scene,
  fields: DashboardRequest["fields"],
  named: readonly number[],
): readonly number[] {
  if (!fields.widgetId) return named;
  const widgetId = Number(fields.widgetId);
  const sharing = content.widgets.filter((widget) => "sharesDates" in widget).map(({ id }) => id);
  const isShared = changesDates(fields) && sharing.includes(widgetId);
  return [widgetId, ...(isShared ? named.filter((id) => sharing.includes(id)) : [])];
}

function changesDates({ dateSetup }: DashboardRequest["fields"]): boolean {
  return readDateChange(dateSetup).length > 0;
}

/** Leaves out the widget's position, which the client got when the dashboard opened. */
function renew(scene: Scene, widget: WidgetDefinition, request: DashboardRequest): WidgetAnswer {
  const { fields } = request;
  const answer = addLinks(load(scene, widget, isModeSwitch(fields)), widget, request);
  const { layoutConfig: _, zIndex: __, ...properties } = toFields(answer.properties);
  const hasNewDates = changesDates(fields) && isDataWidget(widget);
  const dates = hasNewDates ? writeDates(widget, scene.surroundings.company) : {};
  return { ...answer, properties, ...dates };
}

/**
 * Marks the widget as not loaded. The client then requests it when it becomes visible. Without the feature
 * `lazyLoadWidgets`, clients never do that, so they get the widget with its data.
 */
function outdate(scene: Scene, widget: WidgetDefinition): WidgetAnswer {
  const { id, type } = widget;
  const isLazy = scene.surroundings.features.lazyLoadWidgets;
  return isLazy ? { id, type, isLoaded: false } : load(scene, widget);
}

/**
 * Answers requests for something other than figures, such as a search for members. Returns undefined if the
 * client wants the figures.
 */
function askWidget(
  scene: Scene,
  widgets: readonly WidgetDefinition[],
  fields: DashboardRequest["fields"],
): Fields | undefined {
  const view = lookInto(scene, widgets.find(isDataWidget)?.id);
  if (!view) return undefined;
  if (fields.memberSearchText !== undefined) return searchMembers(view, fields);
  if (fields.spawnParams === undefined) return answerDialog(view, fields);
  return { ...spawnGrid(view, toFields(parse(fields.spawnParams)), fields.pageSize) };
}

export function readFailure(widget: WidgetDefinition): string | undefined {
  return isDataWidget(widget) ? widget.failure : undefined;
}

/** Whether the user has only switched between the widget's chart and its grid. */
function isModeSwitch({ fullWidgetRefresh, subAction }: DashboardRequest["fields"]): boolean {
  return fullWidgetRefresh === "true" && !subAction;
}

export function load(scene: Scene, widget: WidgetDefinition, isSwitch = false): WidgetAnswer {
  const { content, parameters, selections, surroundings } = scene;
  const parameter = parameters.get(widget.id) ?? {};
  const place = findTab(content, widget);
  if (isDataWidget(widget)) {
    return { ...loadWidget(widget, parameter, surround(scene, widget), isSwitch), ...place };
  }
  if (widget.type === "button") {
    return loadButton(widget, surroundings.company, selections.pressed.includes(widget));
  }
  if (widget.type !== "tabWidget") return { ...loadContent(widget), ...place };
  return loadTabs(widget, new Map(content.widgets.map(({ id, title }) => [id, title])));
}

function announce(scene: Scene, widget: WidgetDefinition): WidgetAnswer {
  // Clients never request tabs, because these contain only other widgets.
  if (widget.type === "tabWidget") return load(scene, widget);
  // Pass no parameter, because the user's changes are only applied when the figures are calculated.
  return { ...announceWidget(widget, {}), ...findTab(scene.content, widget) };
}

function expand(scene: Scene, widget: WidgetDefinition): WidgetAnswer {
  const parameter = scene.parameters.get(widget.id) ?? {};
  return isDataWidget(widget)
    ? expandWidget(widget, parameter, surround(scene, widget))
    : announceWidget(widget, parameter);
}

function findTab({ widgets }: DashboardContent, { id }: WidgetDefinition) {
  const group = widgets.find(
    (widget) => widget.type === "tabWidget" && widget.tabs.some((tab) => tab.widgets.includes(id)),
  );
  return group && { tabWidgetId: group.id };
}

/** Sorts the widgets in the order of the slots. Clients rely on this order. */
function listInLayout({ widgets, slots }: DashboardContent): WidgetDefinition[] {
  const order = slots.flat();
  const place = ({ id }: WidgetDefinition) => order.indexOf(id) + 1 || order.length + 1;
  return widgets.toSorted((one, other) => place(one) - place(other));
}

function describeLayout({ layout, slots, header, background }: DashboardContent) {
  return {
    layoutType: layout,
    layoutStructure: arrangeSlots(layout, slots),
    header: header ?? "",
    background: background ?? "",
  };
}

/** In each slot, one widget is in front: the one that the client names, the one of an alert, or the first. */
function describeStates(slots: readonly number[][], fields: DashboardRequest["fields"]) {
  const given = new Map(
    toList(parse(fields.widgetStates))
      .map(toFields)
      .map((state) => [state.id, state]),
  );
  const alerted = toFields(parse(fields.widgetAlert)).id;
  return slots.flatMap((slot) => {
    const active =
      slot.find((id) => given.get(id)?.isActive) ?? slot.find((id) => id === alerted) ?? slot[0];
    return slot.map((id) => ({
      id,
      isActive: id === active,
      isMaximized: given.get(id)?.isMaximized === true,
      isExpanded: given.get(id)?.isContentExpanded === true,
    }));
  });
}

function findSeen(
  states: ReturnType<typeof describeStates>,
  { features, fields }: DashboardRequest,
): number[] {
  // Servers without the feature `lazyLoadWidgets` ignore the field.
  const isLazy = features.lazyLoadWidgets && fields.lazyLoadWidgets === "true";
  if (!isLazy) return states.map(({ id }) => id);
  const maximized = states.filter(({ isMaximized }) => isMaximized);
  const active = states.filter(({ isActive }) => isActive);
  const seen =
    fields.requestSingleLayout === "true" ? [...maximized, ...active].slice(0, 1) : active;
  return [...maximized, ...seen].map(({ id }) => id);
}
