import type { Company } from "../company/company.ts";
import type { ReceivedRequest } from "../requests.ts";
import { turnIntoFilter } from "./chosenLocations.ts";
import type { OpenedDashboard } from "./open.ts";
import { continueFrom, readParameters } from "./parameters.ts";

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
  const steps = readParameters(fields.widgets);
  return {
    makeContent: () => {
      const content = makeContent();
      return { ...content, parameters: continueFrom(content.parameters ?? new Map(), steps) };
    },
    look: Object.fromEntries(
      Object.entries(turnIntoFilter(company, fields)).filter(([name]) => LOOK.includes(name)),
    ),
  };
}
