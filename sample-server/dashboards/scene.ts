import type { Company } from "../company/company.ts";
import { atPricesOf, findPrices } from "../company/prices.ts";
import type { Filter } from "../company/query.ts";
import { isDataWidget } from "../widgets/answer.ts";
import { applyChartType } from "../widgets/charts/chartTypes.ts";
import { applyDates, readDateChange } from "../widgets/dates/applyDates.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { checkGroups } from "../widgets/dialogs/groupList.ts";
import { applyMeasures } from "../widgets/dialogs/measureList.ts";
import { replay } from "../widgets/drills/drill.ts";
import {
  findMembers,
  readSelections as readFilters,
  toKeyText,
} from "../widgets/drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { listLevels, lookAt, type Surroundings, type WidgetView } from "../widgets/view.ts";
import { readChosenLocations } from "./chosenLocations.ts";
import type { DashboardContent } from "./definition.ts";
import { readDashboardFilters } from "./filters.ts";
import { listSaved } from "./keepState.ts";
import type { DashboardRequest } from "./open.ts";
import { continueFrom, readParameters, type WidgetParameters } from "./parameters.ts";

/** A dashboard as the user sees it, in the state that the request describes. */
export interface Scene {
  readonly content: DashboardContent;
  readonly parameters: WidgetParameters;
  readonly selections: ReturnType<typeof readDashboardFilters>;
  readonly surroundings: Surroundings;
  /** The company with all amounts converted to the selected prices. */
  readonly restated: Company;
}

export function setScene(
  company: Company,
  content: DashboardContent,
  request: Pick<
    DashboardRequest,
    "fields" | "features" | "mapService" | "hasOlderGrids" | "currencyId"
  >,
): Scene {
  const { fields, features, mapService, hasOlderGrids, currencyId } = request;
  const parameters = readState(company, content, fields);
  const selections = readSelections(company, content, request, parameters);
  // Include the saved steps. If a single widget is explored, the steps of the buttons are only there.
  const all = [...(content.parameters?.values() ?? []), ...parameters.values()];
  const steps = all.flatMap(listSteps);
  const overruled = selections.dates ? listOverruled(steps) : undefined;
  const widgets = content.widgets.map((widget) => {
    const parameter = parameters.get(widget.id) ?? {};
    if (!isDataWidget(widget)) return widget;
    const dated = applyDates(widget, parameters, content.widgets, company.days, overruled);
    return checkGroups(applyMeasures(applyChartType(dated, parameter), parameter), parameter);
  });
  return {
    content: { ...content, widgets },
    parameters,
    selections,
    surroundings: {
      company,
      features,
      mapService,
      hasOlderGrids,
      currencyId,
      filters: [
        ...selections.filters,
        ...readChosenLocations(company, fields.locationSelections),
        // Each filter applies by itself, even if several have the same dimension.
        ...toList(parse(fields.recipientFilters)).flatMap((one) => readFilters(company, one)),
      ],
      dates: selections.dates,
    },
    restated: selections.prices ? atPricesOf(company, selections.prices) : company,
  };
}

function readSelections(
  company: Company,
  content: DashboardContent,
  { fields, features }: Pick<DashboardRequest, "fields" | "features">,
  parameters: WidgetParameters,
) {
  const { filterSelections, workspaceFilters } = fields;
  const chosen = features.privateCollections
    ? (workspaceFilters ?? filterSelections)
    : (filterSelections ?? workspaceFilters);
  // Before the dashboard is open, clients don't know all of its filters.
  const isComplete = fields.sid !== undefined && fields.workspaceFilters !== undefined;
  return readDashboardFilters(company, content, parse(chosen), parameters, isComplete);
}

/**
 * Returns the times of all steps before the last press of a date button, because the button's dates replace
 * theirs. Clients still send these steps, so that they apply again when the user releases the button.
 */
function listOverruled(steps: readonly Fields[]) {
  const presses = steps.filter(({ applyButtonDate }) => applyButtonDate === true).map(timeOf);
  return new Set(steps.map(timeOf).filter((time) => presses.some((press) => time < press)));
}

function listSteps({ downLevels }: Fields): readonly Fields[] {
  return toList(downLevels).map(toFields);
}

function timeOf({ applyDownlevelTime }: Fields): string {
  return String(applyDownlevelTime);
}

function readState(
  company: Company,
  content: DashboardContent,
  fields: DashboardRequest["fields"],
) {
  const given = readParameters(fields.widgets);
  const states = new Map(
    toList(parse(fields.widgetStates))
      .map(toFields)
      .map((state) => [Number(state.id), state]),
  );
  const parameters = continueFrom(listSaved(company, content, fields), given);
  return new Map(
    content.widgets.map(({ id }) => {
      const parameter = parameters.get(id) ?? {};
      const mode = given.get(id)?.mode ?? states.get(id)?.mode ?? parameter.mode;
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
  return toList(parse(batchDashboardActionParams))
    .map(toFields)
    .filter((change) => change.subAction === "updateProperties")
    .map(({ properties }) => ({ widgetProperties: properties }));
}

/** Returns everything that determines what a widget shows, except for the widget's own settings. */
export function surround(scene: Scene, widget: DataWidget): Surroundings {
  const { appliedEquiv } = scene.parameters.get(widget.id) ?? {};
  const { surroundings } = scene;
  const own = findPrices(surroundings.company, appliedEquiv);
  const isDashboards = appliedEquiv === undefined && !widget.ignoresFilters;
  const prices = isDashboards ? scene.selections.prices : own;
  const restated = own ? atPricesOf(surroundings.company, own) : scene.restated;
  const company = prices ? restated : surroundings.company;
  return { ...surroundings, company, prices, linked: readFocus(scene, widget) };
}

/** Undefined for widgets without figures, such as buttons. */
export function lookInto(scene: Scene, widgetId: unknown): WidgetView | undefined {
  const { content, parameters } = scene;
  const widget = content.widgets.filter(isDataWidget).find(({ id }) => id === Number(widgetId));
  return widget && lookAt(widget, parameters.get(widget.id) ?? {}, surround(scene, widget));
}

/** Returns filters for the focused members of the widgets that this one follows. */
function readFocus({ content, parameters, surroundings }: Scene, widget: DataWidget) {
  const { company, features } = surroundings;
  if (!features.widgetLinking) return [];
  const sources = content.widgets
    .filter(isDataWidget)
    .filter(({ id }) => widget.linkedTo?.includes(id));
  return sources.flatMap((source) => {
    const steps = toList(parameters.get(source.id)?.downLevels);
    const { focus } = replay(company, listLevels(company, source), steps);
    return focus.map((filter) => ({ ...filter, source: source.title }));
  });
}

/** Returns an error message if a filter excludes all members. */
export function refuseFilters(scene: Scene): string | undefined {
  const { content, parameters, surroundings } = scene;
  const own = content.widgets
    .filter(isDataWidget)
    .flatMap(
      (widget) => lookAt(widget, parameters.get(widget.id) ?? {}, surroundings).drill.filters,
    );
  const empty = [...surroundings.filters, ...own].find(
    (filter) => filter.isExcluded && findMembers(filter).length === filter.dimension.members.length,
  );
  return empty && `Every ${empty.dimension.name} is excluded. Please leave at least one.`;
}

/**
 * Whether the widget shows something else for another reason than its own steps, such as a filter of the
 * dashboard.
 */
export function isOutdated(widget: DataWidget, now: Scene, before: Scene): boolean {
  const write = ({ selections, surroundings }: Scene) =>
    JSON.stringify([selections.dates, selections.prices, surroundings.filters.map(writeFilter)]);
  return write(now) !== write(before) || isChangedByOthers(widget, now, before);
}

/** Whether another widget has changed this one, because it follows that widget or shares its dates. */
export function isChangedByOthers(widget: DataWidget, now: Scene, before: Scene): boolean {
  const write = (scene: Scene) =>
    JSON.stringify([
      widget.sharesDates && readDates(scene, widget),
      readFocus(scene, widget).map(writeFilter),
    ]);
  return write(now) !== write(before);
}

function readDates({ content }: Scene, { id }: DataWidget) {
  return content.widgets.filter(isDataWidget).find((widget) => widget.id === id)?.dateSetups;
}

function writeFilter({ dimension, ...members }: Filter) {
  return [toKeyText(dimension), members];
}
