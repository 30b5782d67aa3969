import type { Company } from "../company/company.ts";
import type { ReceivedRequest } from "../requests.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { turnIntoFilter } from "./chosenLocations.ts";
import type { DashboardContent } from "./definition.ts";
import { isRemoval, readSaved } from "./filters.ts";
import type { OpenedDashboard } from "./open.ts";
import { continueFrom, readParameters, type WidgetParameters } from "./parameters.ts";

/** A dashboard in the state in which a user has saved or shared it. */
export interface Kept extends Pick<OpenedDashboard, "makeContent"> {
  /** The saved layout and filters. They are added to the request that opens the dashboard. */
  readonly look: Readonly<Record<string, string>>;
}

const LOOK = ["layout", "widgetStates", "workspaceFilters", "filterSelections"];

/** Makes the user's steps part of the dashboard, so that it later opens in the same state. */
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
 * Returns the saved state of the widgets. If the user has since selected other dates or prices for the whole
 * dashboard, this drops those of single widgets. Clients don't know them, so users couldn't reset them.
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

function pressesDates({ widgets }: ReceivedRequest["fields"]): boolean {
  return [...readParameters(widgets).values()]
    .flatMap(({ downLevels }) => toList(downLevels).map(toFields))
    .some(({ applyButtonDate }) => applyButtonDate === true);
}

/**
 * Drops the steps that removed filters of the dashboard. These filters are saved separately, and with such a
 * step, users couldn't choose their members again.
 */
function withoutRemovals(parameters: WidgetParameters): WidgetParameters {
  return new Map(
    [...parameters].map(([id, parameter]) => {
      const downLevels = toList(parameter.downLevels).filter((step) => !isRemoval(toFields(step)));
      return [id, { ...parameter, downLevels }];
    }),
  );
}
