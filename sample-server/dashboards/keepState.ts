import type { Company } from "../company/company.ts";
import type { ReceivedRequest } from "../requests.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { turnIntoFilter } from "./chosenLocations.ts";
import type { DashboardContent } from "./definition.ts";
import { isRemoval, readSaved } from "./filters.ts";
import type { OpenedDashboard } from "./open.ts";
import { continueFrom, readParameters, type WidgetParameters } from "./parameters.ts";

/** A dashboard as a user has left it, for others or for later. */
export interface Kept extends Pick<OpenedDashboard, "makeContent"> {
  /** What the request that opens it need not say. */
  readonly look: Readonly<Record<string, string>>;
}

const LOOK = ["layout", "widgetStates", "workspaceFilters", "filterSelections"];

/** The steps of the user become part of the dashboard; whoever opens it goes on from there. */
export function keepState(
  company: Company,
  { makeContent }: Pick<OpenedDashboard, "makeContent">,
  fields: ReceivedRequest["fields"],
): Kept {
  const steps = withoutRemovals(readParameters(fields.widgets));
  return {
    makeContent: () => {
      const content = makeContent();
      const parameters = continueFrom(listSaved(company, content, fields), steps);
      return { ...content, parameters, ...readSaved(company, fields) };
    },
    look: Object.fromEntries(
      Object.entries(turnIntoFilter(company, fields)).filter(([name]) => LOOK.includes(name)),
    ),
  };
}

/**
 * What had been done to the widgets of a saved dashboard. Other prices or dates for all take the place of
 * those that single widgets were saved with: clients know nothing of these, and can't take them back.
 */
export function listSaved(
  company: Company,
  { parameters = new Map(), savedDates, savedPrices }: DashboardContent,
  fields: ReceivedRequest["fields"],
): WidgetParameters {
  const now = readSaved(company, fields);
  const hasDates = now.savedDates !== undefined && now.savedDates !== savedDates;
  const hasPrices = now.savedPrices !== savedPrices;
  const over = [
    ...(hasDates || pressesDates(fields) ? ["thisDateRange", "lastDateRange"] : []),
    ...(hasPrices ? ["appliedEquiv"] : []),
  ];
  const isLeft = ([name]: [string, unknown]) => !over.includes(name);
  const isOver = (step: Fields) => hasDates && step.dateSetup !== undefined;
  return new Map(
    [...parameters].map(([id, { downLevels, ...saved }]) => [
      id,
      {
        ...Object.fromEntries(Object.entries(saved).filter(isLeft)),
        downLevels: toList(downLevels).filter((step) => !isOver(toFields(step))),
      },
    ]),
  );
}

/** Whoever opens a dashboard tells no more than what was done since. */
function pressesDates({ widgets }: ReceivedRequest["fields"]): boolean {
  return [...readParameters(widgets).values()]
    .flatMap(({ downLevels }) => toList(downLevels).map(toFields))
    .some(({ applyButtonDate }) => applyButtonDate === true);
}

/** Without them, the filters stay as they are kept beside, and can be chosen again. */
function withoutRemovals(parameters: WidgetParameters): WidgetParameters {
  return new Map(
    [...parameters].map(([id, parameter]) => {
      const downLevels = toList(parameter.downLevels).filter((step) => !isRemoval(toFields(step)));
      return [id, { ...parameter, downLevels }];
    }),
  );
}
