import { chooseRange, yearBefore } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { DimensionId } from "../company/dimensions.ts";
import { MEASURES } from "../company/measures.ts";
import { ask } from "../company/query.ts";
import type { SampleDashboard } from "../dashboards/sampleDashboards.ts";
import { type Criteria, isMet } from "./criteria.ts";

/**
 * A job that regularly searches a dimension for members that meet the criteria. If there are any, it sends an
 * alert.
 */
export interface Job {
  readonly id: number;
  readonly everyDays: number;
  readonly jobName: string;
  readonly subject: string;
  readonly path: string;
  readonly widgetId: number;
  readonly by: DimensionId;
  readonly criteria: Criteria;
}

const measure = (measureId: number, isLastYear = false) =>
  ({ type: "measure", measureId, isLastYear }) as const;
const number = (value: number) => ({ type: "number", value }) as const;

export const JOBS: readonly Job[] = [
  {
    id: 41,
    everyDays: 2,
    jobName: "Stores behind their plan",
    subject: "Less than 90% of the plan",
    path: "/Published/Sales+Overview",
    widgetId: 7,
    by: "store",
    criteria: { type: "compare", operator: "<", left: measure(4), right: number(90) },
  },
  {
    id: 42,
    everyDays: 4,
    jobName: "Returns & complaints <daily>",
    subject: "Returns are <b>growing</b>",
    path: "/Published/Sales+Overview",
    widgetId: 11,
    by: "store",
    criteria: {
      type: "and",
      operands: [
        {
          type: "compare",
          operator: ">",
          left: measure(9),
          right: { type: "multiply", factor: 1.2, term: measure(9, true) },
        },
        {
          type: "or",
          operands: [
            { type: "compare", operator: ">=", left: measure(10), right: number(5) },
            { type: "compare", operator: "<", left: measure(1), right: measure(1, true) },
          ],
        },
      ],
    },
  },
  {
    id: 43,
    everyDays: 7,
    jobName: "Sold out",
    subject: "Nothing left in stock",
    path: "/Published/Store+Manager's+Day",
    widgetId: 10,
    by: "product",
    criteria: { type: "compare", operator: "<=", left: measure(13), right: number(0) },
  },
];

/** Returns the alerts that today's figures cause, each with the dashboard that explains it. */
export function findAlerts(company: Company, dashboards: readonly SampleDashboard[]) {
  return JOBS.flatMap((job) => {
    const { jobName, subject, widgetId, criteria } = job;
    const message = runJob(company, job);
    const id = findDashboard(dashboards, job)?.id;
    if (!id || message === undefined) return [];
    const widgetAlert = { id: widgetId, jobName, subject, message, criteriaFormula: criteria };
    return [{ id, showWidget: widgetId, widgetAlert }];
  });
}

export function findDashboard(
  dashboards: readonly SampleDashboard[],
  { path }: Job,
): SampleDashboard | undefined {
  return dashboards.find((dashboard) => dashboard.path === path);
}

/**
 * Returns the job's message about the figures of an earlier day. Undefined if no member meets the criteria.
 */
export function runJob(company: Company, job: Job, daysAgo = 0): string | undefined {
  const names = findConcerned(company, job, daysAgo);
  return names.length > 0 ? `This concerns ${names.join(", ")}.` : undefined;
}

function findConcerned(company: Company, { by, criteria }: Job, daysAgo: number): string[] {
  const dimension = company.dimensions[by];
  const { first, last } = company.days;
  const range = chooseRange("yearToDate", { first, last: last - daysAgo });
  const measures = Object.values(MEASURES);
  const rows = ask(company, { measures, by: [dimension], periods: [range, yearBefore(range)] });
  return dimension.members.flatMap(({ name }, position) => {
    const row = rows[position];
    return row && isMet(criteria, row) ? [name] : [];
  });
}
