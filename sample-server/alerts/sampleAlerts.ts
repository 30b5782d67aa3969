import { chooseRange, yearBefore } from "../company/calendar.ts";
import type { Company } from "../company/company.ts";
import type { DimensionId } from "../company/dimensions.ts";
import { MEASURES } from "../company/measures.ts";
import { ask } from "../company/query.ts";
import type { SampleDashboard } from "../dashboards/catalogue.ts";
import { type Criteria, isMet } from "./criteria.ts";

/** Looks for members of a dimension to whom the criteria apply. */
interface Job {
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

const JOBS: readonly Job[] = [
  {
    jobName: "Stores behind their plan",
    subject: "Less than 90% of the plan",
    path: "/Published/Sales+Overview",
    widgetId: 7,
    by: "store",
    criteria: { type: "compare", operator: "<", left: measure(4), right: number(90) },
  },
  {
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
    jobName: "Sold out",
    subject: "Nothing left in stock",
    path: "/Published/Store+Manager's+Day",
    widgetId: 10,
    by: "product",
    criteria: { type: "compare", operator: "<=", left: measure(13), right: number(0) },
  },
];

/** The alerts that today's figures set off, each with the dashboard that explains it. */
export function findAlerts(company: Company, dashboards: readonly SampleDashboard[]) {
  return JOBS.flatMap(({ jobName, subject, path, widgetId, by, criteria }) => {
    const names = findConcerned(company, by, criteria);
    const id = dashboards.find((dashboard) => dashboard.path === path)?.id;
    if (!id || names.length === 0) return [];
    const message = `This concerns ${names.join(", ")}.`;
    const widgetAlert = { id: widgetId, jobName, subject, message, criteriaFormula: criteria };
    return [{ id, showWidget: widgetId, widgetAlert }];
  });
}

function findConcerned(company: Company, by: DimensionId, criteria: Criteria): string[] {
  const dimension = company.dimensions[by];
  const range = chooseRange("yearToDate", company.days);
  const measures = Object.values(MEASURES);
  const rows = ask(company, { measures, by: [dimension], periods: [range, yearBefore(range)] });
  return dimension.members.flatMap(({ name }, position) => {
    const row = rows[position];
    return row && isMet(criteria, row) ? [name] : [];
  });
}
