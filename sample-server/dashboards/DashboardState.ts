import type { Company } from "../company/company.ts";
import { convertToPricesOf, readPriceYear } from "../company/prices.ts";
import type { Filter } from "../company/query.ts";
import { applyChartType } from "../widgets/charts/chartTypes.ts";
import { applyDates, readDateChange } from "../widgets/dates/applyDates.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { refuseWithoutGroupBy } from "../widgets/dialogs/groupByList.ts";
import { applyMeasures } from "../widgets/dialogs/measureList.ts";
import { replaySteps } from "../widgets/drills/drill.ts";
import {
  findFilterMembers,
  formatDimensionIds,
  readMemberFilters as readFilters,
} from "../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import {
  listInitialGroupBys,
  makeWidgetView,
  type WidgetContext,
  type WidgetView,
} from "../widgets/WidgetView.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import { readDashboardSelections } from "./dashboardSelections.ts";
import type { DashboardRequest } from "./openDashboard.ts";
import { readSavedParameters } from "./savedState.ts";
import { readSelectedLocations } from "./selectedLocations.ts";
import { mergeParameters, readParameters, type WidgetParameters } from "./widgetParameters.ts";

/** A dashboard as the user sees it, in the state that the request describes. */
export interface DashboardState {
  readonly content: DashboardContent;
  readonly parameters: WidgetParameters;
  readonly selections: ReturnType<typeof readDashboardSelections>;
  readonly widgetContext: WidgetContext;
  /** The company with all amounts converted to the selected prices. */
  readonly companyAtPrices: Company;
}

export function readDashboardState(
  company: Company,
  content: DashboardContent,
  request: Pick<
    DashboardRequest,
    "fields" | "features" | "mapService" | "hasOlderGrids" | "currencyId"
  >,
): DashboardState {
  const { fields, features, mapService, hasOlderGrids, currencyId } = request;
  const parameters = readWidgetStates(company, content, fields);
  const selections = readStateSelections(company, content, request, parameters);
  // Include the saved steps. If a single widget is explored, the steps of the buttons are only there.
  const allParameters = [...(content.parameters?.values() ?? []), ...parameters.values()];
  const steps = allParameters.flatMap(listSteps);
  const replacedStepTimes = selections.dates ? listReplacedStepTimes(steps) : undefined;
  const widgets = content.widgets.map((widget) => {
    const parameter = parameters.get(widget.id) ?? {};
    if (!isDataWidget(widget)) return widget;
    const withDates = applyDates(
      widget,
      parameters,
      content.widgets,
      company.days,
      replacedStepTimes,
    );
    return refuseWithoutGroupBy(
      applyMeasures(applyChartType(withDates, parameter), parameter),
      parameter,
    );
  });
  return {
    content: { ...content, widgets },
    parameters,
    selections,
    widgetContext: {
      company,
      features,
      mapService,
      hasOlderGrids,
      currencyId,
      filters: [
        ...selections.filters,
        ...readSelectedLocations(company, fields.locationSelections),
        // Each filter applies by itself, even if several have the same dimension.
        ...toList(parseJson(fields.recipientFilters)).flatMap((one) => readFilters(company, one)),
      ],
      dates: selections.dates,
    },
    companyAtPrices: selections.priceYear
      ? convertToPricesOf(company, selections.priceYear)
      : company,
  };
}

function readStateSelections(
  company: Company,
  content: DashboardContent,
  { fields, features }: Pick<DashboardRequest, "fields" | "features">,
  parameters: WidgetParameters,
) {
  const { filterSelections, workspaceFilters } = fields;
  const sentSelections = features.privateCollections
    ? (workspaceFilters ?? filterSelections)
    : (filterSelections ?? workspaceFilters);
  // Before the dashboard is open, clients don't know all of its filters.
  const isComplete = fields.sid !== undefined && fields.workspaceFilters !== undefined;
  return readDashboardSelections(
    company,
    content,
    parseJson(sentSelections),
    parameters,
    isComplete,
  );
}

/**
 * Returns the times of all steps before the last press of a date button, because the button's dates replace
 * theirs. Clients still send these steps, so that they apply again when the user releases the button.
 */
function listReplacedStepTimes(steps: readonly Fields[]) {
  const presses = steps.filter(({ applyButtonDate }) => applyButtonDate === true).map(timeOf);
  return new Set(steps.map(timeOf).filter((time) => presses.some((press) => time < press)));
}

function listSteps({ downLevels }: Fields): readonly Fields[] {
  return toList(downLevels).map(toFields);
}

function timeOf({ applyDownlevelTime }: Fields): string {
  return String(applyDownlevelTime);
}

function readWidgetStates(
  company: Company,
  content: DashboardContent,
  fields: DashboardRequest["fields"],
) {
  const sentParameters = readParameters(fields.widgets);
  const states = new Map(
    toList(parseJson(fields.widgetStates))
      .map(toFields)
      .map((state) => [Number(state.id), state]),
  );
  const parameters = mergeParameters(readSavedParameters(company, content, fields), sentParameters);
  return new Map(
    content.widgets.map(({ id }) => {
      const parameter = parameters.get(id) ?? {};
      const mode = sentParameters.get(id)?.mode ?? states.get(id)?.mode ?? parameter.mode;
      const changes = Number(fields.widgetId) === id ? readChanges(fields) : [];
      return [
        id,
        { ...parameter, mode, downLevels: [...toList(parameter.downLevels), ...changes] },
      ];
    }),
  );
}

/** Returns what this request changes. In later requests, the client sends it as a step. */
function readChanges(fields: DashboardRequest["fields"]) {
  const { subAction, batchDashboardActionParams, dateSetup } = fields;
  if (subAction !== "batchUpdate") return readDateChange(dateSetup);
  return toList(parseJson(batchDashboardActionParams))
    .map(toFields)
    .filter((change) => change.subAction === "updateProperties")
    .map(({ properties }) => ({ widgetProperties: properties }));
}

/** Returns everything that determines what a widget shows, except for the widget's own settings. */
export function makeWidgetContext(state: DashboardState, widget: DataWidget): WidgetContext {
  const { appliedEquiv } = state.parameters.get(widget.id) ?? {};
  const { widgetContext } = state;
  const widgetPriceYear = readPriceYear(widgetContext.company, appliedEquiv);
  const usesDashboardPrices = appliedEquiv === undefined && !widget.ignoresFilters;
  const priceYear = usesDashboardPrices ? state.selections.priceYear : widgetPriceYear;
  const companyAtPrices = widgetPriceYear
    ? convertToPricesOf(widgetContext.company, widgetPriceYear)
    : state.companyAtPrices;
  const company = priceYear ? companyAtPrices : widgetContext.company;
  return { ...widgetContext, company, priceYear, linkedFilters: listLinkedFilters(state, widget) };
}

/** Undefined for widgets without figures, such as buttons. */
export function findWidgetView(state: DashboardState, widgetId: unknown): WidgetView | undefined {
  const { content, parameters } = state;
  const widget = content.widgets.filter(isDataWidget).find(({ id }) => id === Number(widgetId));
  return (
    widget &&
    makeWidgetView(widget, parameters.get(widget.id) ?? {}, makeWidgetContext(state, widget))
  );
}

/** Returns filters for the focused members of the widgets that this one follows. */
function listLinkedFilters(
  { content, parameters, widgetContext }: DashboardState,
  widget: DataWidget,
) {
  const { company, features } = widgetContext;
  if (!features.widgetLinking) return [];
  const sources = content.widgets
    .filter(isDataWidget)
    .filter(({ id }) => widget.linkedTo?.includes(id));
  return sources.flatMap((source) => {
    const steps = toList(parameters.get(source.id)?.downLevels);
    const { focus } = replaySteps(company, listInitialGroupBys(company, source), steps);
    return focus.map((filter) => ({ ...filter, source: source.title }));
  });
}

/** Returns an error message if a filter excludes all members. */
export function findFilterError(state: DashboardState): string | undefined {
  const { content, parameters, widgetContext } = state;
  const widgetFilters = content.widgets
    .filter(isDataWidget)
    .flatMap(
      (widget) =>
        makeWidgetView(widget, parameters.get(widget.id) ?? {}, widgetContext).drill.filters,
    );
  const emptyFilter = [...widgetContext.filters, ...widgetFilters].find(
    (filter) =>
      filter.isExcluded && findFilterMembers(filter).length === filter.dimension.members.length,
  );
  return (
    emptyFilter && `Every ${emptyFilter.dimension.name} is excluded. Please leave at least one.`
  );
}

/**
 * Whether the widget shows something else for another reason than its own steps, such as a filter of the
 * dashboard.
 */
export function isOutdated(
  widget: DataWidget,
  now: DashboardState,
  before: DashboardState,
): boolean {
  const write = ({ selections, widgetContext }: DashboardState) =>
    JSON.stringify([
      selections.dates,
      selections.priceYear,
      widgetContext.filters.map(writeFilter),
    ]);
  return write(now) !== write(before) || isChangedByOtherWidgets(widget, now, before);
}

/** Whether another widget has changed this one, because it follows that widget or shares its dates. */
export function isChangedByOtherWidgets(
  widget: DataWidget,
  now: DashboardState,
  before: DashboardState,
): boolean {
  const write = (state: DashboardState) =>
    JSON.stringify([
      widget.sharesDates && readDates(state, widget),
      listLinkedFilters(state, widget).map(writeFilter),
    ]);
  return write(now) !== write(before);
}

function readDates({ content }: DashboardState, { id }: DataWidget) {
  return content.widgets.filter(isDataWidget).find((widget) => widget.id === id)?.dateSetups;
}

function writeFilter({ dimension, ...members }: Filter) {
  return [formatDimensionIds(dimension), members];
}
