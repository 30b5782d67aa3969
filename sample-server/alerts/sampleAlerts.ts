import { resolveDateChoice, shiftOneYearBack } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { DimensionId } from "../company/dimensions.ts";
import { MEASURES } from "../company/measures.ts";
import { queryFigures } from "../company/query.ts";
import type { SampleDashboard } from "../dashboards/sampleDashboards.ts";
import { areCriteriaMet, type Criteria } from "./criteria.ts";

/**
 * A job that regularly searches a dimension for members that meet the criteria. If there are any, it sends an
 * alert.
 */
export interface AlertJob {
  readonly id: number;
  readonly everyDays: number;
  readonly jobName: string;
  readonly subject: string;
  readonly dashboardPath: string;
  readonly widgetId: number;
  readonly dimensionId: DimensionId;
  readonly criteria: Criteria;
}

const measure = (measureId: number, isLastYear = false) =>
  ({ type: "measure", measureId, isLastYear }) as const;
const number = (value: number) => ({ type: "number", value }) as const;

export const ALERT_JOBS: readonly AlertJob[] = [
  {
    id: 41,
    everyDays: 2,
    jobName: "Stores behind their plan",
    subject: "Less than 90% of the plan",
    dashboardPath: "/Published/Sales+Overview",
    widgetId: 7,
    dimensionId: "store",
    criteria: { type: "compare", operator: "<", left: measure(4), right: number(90) },
  },
  {
    id: 42,
    everyDays: 4,
    jobName: "Returns & complaints <daily>",
    subject: "Returns are <b>growing</b>",
    dashboardPath: "/Published/Sales+Overview",
    widgetId: 11,
    dimensionId: "store",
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
    dashboardPath: "/Published/Store+Manager's+Day",
    widgetId: 10,
    dimensionId: "product",
    criteria: { type: "compare", operator: "<=", left: measure(13), right: number(0) },
  },
];

/** Returns the alerts that today's figures cause, each with the dashboard that explains it. */
export function findCurrentAlerts(company: Company, dashboards: readonly SampleDashboard[]) {
  return ALERT_JOBS.flatMap((job) => {
    const { jobName, subject, widgetId, criteria } = job;
    const message = findJobMessage(company, job);
    const id = findDashboardOfJob(dashboards, job)?.id;
    if (!id || message === undefined) return [];
    const widgetAlert = { id: widgetId, jobName, subject, message, criteriaFormula: criteria };
    return [{ id, showWidget: widgetId, widgetAlert }];
  });
}

export function findDashboardOfJob(
  dashboards: readonly SampleDashboard[],
  { dashboardPath }: AlertJob,
): SampleDashboard | undefined {
  return dashboards.find((dashboard) => dashboard.path === dashboardPath);
}

/**
 * Returns the job's message about the figures of an earlier day. Undefined if no member meets the criteria.
 */
export function findJobMessage(company: Company, job: AlertJob, daysAgo = 0): string | undefined {
  const names = findMatchingNames(company, job, daysAgo);
  return names.length > 0 ? `This concerns ${names.join(", ")}.` : undefined;
}

function findMatchingNames(
  company: Company,
  { dimensionId, criteria }: AlertJob,
  daysAgo: number,
): string[] {
  const dimension = company.dimensions[dimensionId];
  const { first, last } = company.days;
  const range = resolveDateChoice("yearToDate", { first, last: last - daysAgo });
  const measures = Object.values(MEASURES);
  const rows = queryFigures(company, {
    measures,
    by: [dimension],
    periods: [range, shiftOneYearBack(range)],
  });
  return dimension.members.flatMap(({ name }, position) => {
    const row = rows[position];
    return row && areCriteriaMet(criteria, row) ? [name] : [];
  });
}
