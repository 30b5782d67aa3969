import type { Company } from "../company/company.ts";
import { listYears } from "../company/prices.ts";
import { describeDateSetups, readDateChange } from "../widgets/dates/applyDates.ts";
import type { WidgetDefinition } from "../widgets/definition.ts";
import { answerDialog } from "../widgets/dialogs/dialogs.ts";
import { makeSelectedMembersGrid } from "../widgets/grids/selectedMembersGrid.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { searchMembers } from "../widgets/memberSearch.ts";
import {
  describeButton,
  describeContentWidget,
  describeDataWidget,
  describeExpandedRows,
  describeTabs,
  describeUnloadedWidget,
  isDataWidget,
  type WidgetAnswer,
} from "../widgets/WidgetAnswer.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import {
  type DashboardState,
  findFilterError,
  findWidgetView,
  isChangedByOtherWidgets,
  isOutdated,
  makeWidgetContext,
  readDashboardState,
} from "./DashboardState.ts";
import { describeDashboardFilters, namePriceYear } from "./filterPanel.ts";
import { BREAKPOINTS, describeLayoutStructure, readWidgetIdsOfSlots } from "./layouts.ts";
import { addDashboardLinks } from "./links.ts";
import type { SampleDashboard } from "./sampleDashboards.ts";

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
  const state = readDashboardState(company, content, request);
  const layout = parseJson(fields.layout) ?? savedLayout ?? describeLayout(content);
  const states = describeWidgetStates(readWidgetIdsOfSlots(layout), fields);
  const visibleIds = new Set(listVisibleIds(states, request));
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
    ...describeDashboardFilters(company, content, state.selections, features),
    equivs: listYears(company).map((year) => ({
      name: String(year),
      description: namePriceYear(year),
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
    widgets: sortBySlot(state.content).map((widget) => {
      const isVisible = visibleIds.has(widget.id) && !getFailureMessage(widget);
      return addDashboardLinks(
        (isVisible ? describeLoadedWidget : describeHiddenWidget)(state, widget),
        widget,
        request,
      );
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
  const namedIds = toList(parseJson(fields.widgetIds)).map(Number);
  if (!fields.widgetId && namedIds.length === 0) return openDashboard(company, dashboard, request);

  const content = dashboard.makeContent();
  const state = readDashboardState(company, content, request);
  const requestedIds = listRequestedIds(state, fields, namedIds);
  const widgets = sortBySlot(state.content).filter(({ id }) => requestedIds.includes(id));
  const isApplying = ["applyFilters", "filterselection"].includes(fields.subAction ?? "");
  const refusal = isApplying ? findFilterError(state) : undefined;
  const errorMessage = refusal ?? widgets.flatMap((widget) => getFailureMessage(widget) ?? [])[0];
  if (errorMessage) return { sid, errorMessage };

  const otherAnswer = answerOtherRequest(state, widgets, fields);
  if (otherAnswer) return { sid, ...otherAnswer };

  const describe = fields.isExpansion === "true" ? describeRowExpansion : describeUpdatedWidget;
  const answers = widgets.map((widget) => describe(state, widget, request));
  const previousState =
    previousFields && readDashboardState(company, content, { fields: previousFields, features });
  const listChanged = (isChanged: typeof isOutdated) =>
    state.content.widgets
      .filter(isDataWidget)
      .filter((widget) => previousState && isChanged(widget, state, previousState));
  const outdated = listChanged(isOutdated);
  if (outdated.length === 0 && !isApplying) return { sid, widgets: answers };
  const reported = isStrict ? listChanged(isChangedByOtherWidgets) : outdated;
  const others = reported.filter((widget) => !widgets.includes(widget));
  return {
    sid,
    ...describeDashboardFilters(company, content, state.selections, features),
    widgets: [...answers, ...others.map((widget) => describeOutdatedWidget(state, widget))],
  };
}

/**
 * If widgets share their dates, a change in one of them changes the others. The client lists those that are
 * visible.
 */
function listRequestedIds(
  { content }: DashboardState,
  fields: DashboardRequest["fields"],
  namedIds: readonly number[],
): readonly number[] {
  if (!fields.widgetId) return namedIds;
  const widgetId = Number(fields.widgetId);
  const idsWithSharedDates = content.widgets
    .filter((widget) => "sharesDates" in widget)
    .map(({ id }) => id);
  const isShared = hasDateChange(fields) && idsWithSharedDates.includes(widgetId);
  return [widgetId, ...(isShared ? namedIds.filter((id) => idsWithSharedDates.includes(id)) : [])];
}

function hasDateChange({ dateSetup }: DashboardRequest["fields"]): boolean {
  return readDateChange(dateSetup).length > 0;
}

/** Leaves out the widget's position, which the client got when the dashboard opened. */
function describeUpdatedWidget(
  state: DashboardState,
  widget: WidgetDefinition,
  request: DashboardRequest,
): WidgetAnswer {
  const { fields } = request;
  const answer = addDashboardLinks(
    describeLoadedWidget(state, widget, isModeSwitch(fields)),
    widget,
    request,
  );
  const { layoutConfig: _, zIndex: __, ...properties } = toFields(answer.properties);
  const hasNewDates = hasDateChange(fields) && isDataWidget(widget);
  const dates = hasNewDates ? describeDateSetups(widget, state.widgetContext.company) : {};
  return { ...answer, properties, ...dates };
}

/**
 * Marks the widget as not loaded. The client then requests it when it becomes visible. Without the feature
 * `lazyLoadWidgets`, clients never do that, so they get the widget with its data.
 */
function describeOutdatedWidget(state: DashboardState, widget: WidgetDefinition): WidgetAnswer {
  const { id, type } = widget;
  const isLazy = state.widgetContext.features.lazyLoadWidgets;
  return isLazy ? { id, type, isLoaded: false } : describeLoadedWidget(state, widget);
}

/**
 * Answers requests for something other than figures, such as a search for members. Returns undefined if the
 * client wants the figures.
 */
function answerOtherRequest(
  state: DashboardState,
  widgets: readonly WidgetDefinition[],
  fields: DashboardRequest["fields"],
): Fields | undefined {
  const view = findWidgetView(state, widgets.find(isDataWidget)?.id);
  if (!view) return undefined;
  if (fields.memberSearchText !== undefined) return searchMembers(view, fields);
  if (fields.spawnParams === undefined) return answerDialog(view, fields);
  return {
    ...makeSelectedMembersGrid(view, toFields(parseJson(fields.spawnParams)), fields.pageSize),
  };
}

export function getFailureMessage(widget: WidgetDefinition): string | undefined {
  return isDataWidget(widget) ? widget.failure : undefined;
}

/** Whether the user has only switched between the widget's chart and its grid. */
function isModeSwitch({ fullWidgetRefresh, subAction }: DashboardRequest["fields"]): boolean {
  return fullWidgetRefresh === "true" && !subAction;
}

export function describeLoadedWidget(
  state: DashboardState,
  widget: WidgetDefinition,
  isModeSwitch = false,
): WidgetAnswer {
  const { content, parameters, selections, widgetContext } = state;
  const parameter = parameters.get(widget.id) ?? {};
  const tabGroup = findTabWidgetId(content, widget);
  if (isDataWidget(widget)) {
    return {
      ...describeDataWidget(widget, parameter, makeWidgetContext(state, widget), isModeSwitch),
      ...tabGroup,
    };
  }
  if (widget.type === "button") {
    return describeButton(
      widget,
      widgetContext.company,
      selections.pressedButtons.includes(widget),
    );
  }
  if (widget.type !== "tabWidget") return { ...describeContentWidget(widget), ...tabGroup };
  return describeTabs(widget, new Map(content.widgets.map(({ id, title }) => [id, title])));
}

function describeHiddenWidget(state: DashboardState, widget: WidgetDefinition): WidgetAnswer {
  // Clients never request tabs, because these contain only other widgets.
  if (widget.type === "tabWidget") return describeLoadedWidget(state, widget);
  // Pass no parameter, because the user's changes are only applied when the figures are calculated.
  return { ...describeUnloadedWidget(widget, {}), ...findTabWidgetId(state.content, widget) };
}

function describeRowExpansion(state: DashboardState, widget: WidgetDefinition): WidgetAnswer {
  const parameter = state.parameters.get(widget.id) ?? {};
  return isDataWidget(widget)
    ? describeExpandedRows(widget, parameter, makeWidgetContext(state, widget))
    : describeUnloadedWidget(widget, parameter);
}

function findTabWidgetId({ widgets }: DashboardContent, { id }: WidgetDefinition) {
  const group = widgets.find(
    (widget) => widget.type === "tabWidget" && widget.tabs.some((tab) => tab.widgets.includes(id)),
  );
  return group && { tabWidgetId: group.id };
}

/** Sorts the widgets in the order of the slots. Clients rely on this order. */
function sortBySlot({ widgets, slots }: DashboardContent): WidgetDefinition[] {
  const order = slots.flat();
  const slotPosition = ({ id }: WidgetDefinition) => order.indexOf(id) + 1 || order.length + 1;
  return widgets.toSorted((one, other) => slotPosition(one) - slotPosition(other));
}

function describeLayout({ layout, slots, header, background }: DashboardContent) {
  return {
    layoutType: layout,
    layoutStructure: describeLayoutStructure(layout, slots),
    header: header ?? "",
    background: background ?? "",
  };
}

/** In each slot, one widget is in front: the one that the client names, the one of an alert, or the first. */
function describeWidgetStates(slots: readonly number[][], fields: DashboardRequest["fields"]) {
  const sentStates = new Map(
    toList(parseJson(fields.widgetStates))
      .map(toFields)
      .map((state) => [state.id, state]),
  );
  const alertedId = toFields(parseJson(fields.widgetAlert)).id;
  return slots.flatMap((slot) => {
    const active =
      slot.find((id) => sentStates.get(id)?.isActive) ??
      slot.find((id) => id === alertedId) ??
      slot[0];
    return slot.map((id) => ({
      id,
      isActive: id === active,
      isMaximized: sentStates.get(id)?.isMaximized === true,
      isExpanded: sentStates.get(id)?.isContentExpanded === true,
    }));
  });
}

function listVisibleIds(
  states: ReturnType<typeof describeWidgetStates>,
  { features, fields }: DashboardRequest,
): number[] {
  // Servers without the feature `lazyLoadWidgets` ignore the field.
  const isLazy = features.lazyLoadWidgets && fields.lazyLoadWidgets === "true";
  if (!isLazy) return states.map(({ id }) => id);
  const maximized = states.filter(({ isMaximized }) => isMaximized);
  const active = states.filter(({ isActive }) => isActive);
  const visible =
    fields.requestSingleLayout === "true" ? [...maximized, ...active].slice(0, 1) : active;
  return [...maximized, ...visible].map(({ id }) => id);
}
