import type { Company } from "../company/company.ts";
import type { Filter } from "../company/query.ts";
import { isDataWidget } from "../widgets/answer.ts";
import { applyChartType } from "../widgets/chartTypes.ts";
import type { DataWidget } from "../widgets/definition.ts";
import { replay } from "../widgets/drill.ts";
import { parse, toFields, toList } from "../widgets/json.ts";
import { toKeyText } from "../widgets/selections.ts";
import type { Surroundings } from "../widgets/view.ts";
import type { DashboardContent } from "./definition.ts";
import { readDashboardFilters } from "./filters.ts";
import type { DashboardRequest } from "./open.ts";
import { continueFrom, readParameters, type WidgetParameters } from "./parameters.ts";

/** A dashboard as its user sees it: with all that a request says about its state. */
export interface Scene {
  readonly content: DashboardContent;
  readonly parameters: WidgetParameters;
  readonly selections: ReturnType<typeof readDashboardFilters>;
  readonly surroundings: Surroundings;
}

export function setScene(
  company: Company,
  content: DashboardContent,
  { fields, features }: Pick<DashboardRequest, "fields" | "features">,
): Scene {
  const parameters = readState(content, fields);
  const chosen = parse(fields.workspaceFilters ?? fields.filterSelections);
  const selections = readDashboardFilters(company, content, chosen, parameters);
  const widgets = content.widgets.map((widget) =>
    isDataWidget(widget) ? applyChartType(widget, parameters.get(widget.id) ?? {}) : widget,
  );
  return {
    content: { ...content, widgets },
    parameters,
    selections,
    surroundings: { company, features, ...selections },
  };
}

function readState(content: DashboardContent, fields: DashboardRequest["fields"]) {
  const saved = content.parameters ?? new Map();
  const given = readParameters(fields.widgets);
  const states = new Map(
    toList(parse(fields.widgetStates))
      .map(toFields)
      .map((state) => [Number(state.id), state]),
  );
  const parameters = continueFrom(saved, given);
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

/** What a request changes at once; the client remembers it as a step after the answer. */
function readChanges({ subAction, batchDashboardActionParams }: DashboardRequest["fields"]) {
  if (subAction !== "batchUpdate") return [];
  return toList(parse(batchDashboardActionParams))
    .map(toFields)
    .filter((change) => change.subAction === "updateProperties")
    .map(({ properties }) => ({ widgetProperties: properties }));
}

/** What holds for one widget beside its own settings. */
export function surround(scene: Scene, widget: DataWidget): Surroundings {
  return { ...scene.surroundings, linked: readFocus(scene, widget) };
}

/** The members in focus in the widgets that this one follows. */
function readFocus({ content, parameters, surroundings }: Scene, widget: DataWidget) {
  const { company, features } = surroundings;
  if (!features.widgetLinking) return [];
  const sources = content.widgets
    .filter(isDataWidget)
    .filter(({ id }) => widget.linkedTo?.includes(id));
  return sources.flatMap(({ id, by = [] }) => {
    const levels = by.map((dimension) => company.dimensions[dimension]);
    return replay(company, levels, toList(parameters.get(id)?.downLevels)).focus;
  });
}

/** Whether anything else than its own steps has changed what a widget shows. */
export function isOutdated(widget: DataWidget, now: Scene, before: Scene): boolean {
  const write = (scene: Scene) =>
    JSON.stringify([
      scene.selections.dates,
      [...scene.selections.filters, ...readFocus(scene, widget)].map(writeFilter),
    ]);
  return write(now) !== write(before);
}

function writeFilter({ dimension, ...members }: Filter) {
  return [toKeyText(dimension), members];
}
