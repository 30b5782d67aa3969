import type { Company } from "../company/company.ts";
import type { ReceivedRequest } from "../requests.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import { isDashboardFilterRemoval, readDatesAndPrices } from "./dashboardSelections.ts";
import type { OpenedDashboard } from "./openDashboard.ts";
import { addLocationsToFilters } from "./selectedLocations.ts";
import { mergeParameters, readParameters, type WidgetParameters } from "./widgetParameters.ts";

/** A dashboard in the state in which a user has saved or shared it. */
export interface SavedState extends Pick<OpenedDashboard, "makeContent"> {
  /** The saved layout and filters. They are added to the request that opens the dashboard. */
  readonly openingFields: Readonly<Record<string, string>>;
}

const OPENING_FIELDS = ["layout", "widgetStates", "workspaceFilters", "filterSelections"];

/** Makes the user's steps part of the dashboard, so that it later opens in the same state. */
export function makeSavedState(
  company: Company,
  { makeContent }: Pick<OpenedDashboard, "makeContent">,
  fields: ReceivedRequest["fields"],
): SavedState {
  const steps = dropFilterRemovals(readParameters(fields.widgets));
  return {
    makeContent: () => {
      const content = makeContent();
      const parameters = mergeParameters(readSavedParameters(company, content, fields), steps);
      return { ...content, parameters, ...readDatesAndPrices(company, fields) };
    },
    openingFields: Object.fromEntries(
      Object.entries(addLocationsToFilters(company, fields)).filter(([name]) =>
        OPENING_FIELDS.includes(name),
      ),
    ),
  };
}

/**
 * Returns the saved state of the widgets. If the user has since selected other dates or prices for the whole
 * dashboard, this drops those of single widgets. Clients don't know them, so users couldn't reset them.
 */
export function readSavedParameters(
  company: Company,
  { parameters = new Map(), savedDates, savedPriceYear }: DashboardContent,
  fields: ReceivedRequest["fields"],
): WidgetParameters {
  const selected = readDatesAndPrices(company, fields);
  const hasDates = selected.savedDates !== undefined && selected.savedDates !== savedDates;
  const hasPrices = selected.savedPriceYear !== savedPriceYear;
  const droppedFields = [
    ...(hasDates || hasPressedDateButton(fields) ? ["thisDateRange", "lastDateRange"] : []),
    ...(hasPrices ? ["appliedEquiv"] : []),
  ];
  const isKept = ([name]: [string, unknown]) => !droppedFields.includes(name);
  const isReplaced = (step: Fields) => hasDates && step.dateSetup !== undefined;
  return new Map(
    [...parameters].map(([id, { downLevels, ...saved }]) => [
      id,
      {
        ...Object.fromEntries(Object.entries(saved).filter(isKept)),
        downLevels: toList(downLevels).filter((step) => !isReplaced(toFields(step))),
      },
    ]),
  );
}

function hasPressedDateButton({ widgets }: ReceivedRequest["fields"]): boolean {
  return [...readParameters(widgets).values()]
    .flatMap(({ downLevels }) => toList(downLevels).map(toFields))
    .some(({ applyButtonDate }) => applyButtonDate === true);
}

/**
 * Drops the steps that removed filters of the dashboard. These filters are saved separately, and with such a
 * step, users couldn't choose their members again.
 */
function dropFilterRemovals(parameters: WidgetParameters): WidgetParameters {
  return new Map(
    [...parameters].map(([id, parameter]) => {
      const downLevels = toList(parameter.downLevels).filter(
        (step) => !isDashboardFilterRemoval(toFields(step)),
      );
      return [id, { ...parameter, downLevels }];
    }),
  );
}
