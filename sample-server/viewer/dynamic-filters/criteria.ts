import type { DateRange } from "../../company/calendar.ts";
import { shiftOneYearBack, splitRange } from "../../company/calendar.ts";
import type { Company } from "../../company/company.ts";
import type { Dimension, Member } from "../../company/dimensions.ts";
import { DECIMALS, MEASURES, type Measure } from "../../company/measures.ts";
import {
  calculateMeasure,
  type FigureRow,
  type Filter,
  isEmptyRow,
  queryFigures,
} from "../../company/query.ts";
import { CHANGE_DECIMALS, calculateChange } from "../../widgets/grids/columns.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";

const COMPARISONS: Readonly<
  Record<string, (left: number, right: number, isSame: boolean) => boolean>
> = {
  greaterThan: (left, right, isSame) => left > right && !isSame,
  greaterThanOrEqual: (left, right, isSame) => left > right || isSame,
  lessThan: (left, right, isSame) => left < right && !isSame,
  lessThanOrEqual: (left, right, isSame) => left < right || isSame,
  equal: (_, __, isSame) => isSame,
  notEqual: (_, __, isSame) => !isSame,
};

/** Calculated in the same way as the columns of a grid. */
const FIGURES: Readonly<Record<string, (now: number, before: number, measure: Measure) => number>> =
  {
    this: (now) => now,
    last: (_, before) => before,
    diff: (now, before) => now - before,
    change: (now, before, { unit }) => calculateChange(now, before, unit === "percent"),
  };

interface MemberQuery {
  readonly company: Company;
  readonly dimension: Dimension;
  readonly range: DateRange;
  /** The periods of the range in which the rules must be met. */
  readonly periods: unknown;
  readonly filters: readonly Filter[];
}

/** Returns the members whose figures meet the rules. Members without figures never do. */
export function findMembers(criteria: Fields, query: MemberQuery): readonly Member[] {
  const { company, dimension, filters } = query;
  const periods = choosePeriods(query);
  const rows = queryFigures(company, {
    measures: Object.values(MEASURES),
    by: [dimension],
    periods: [...periods, ...periods.map(shiftOneYearBack)],
    filters,
  });
  const holds = (row: FigureRow) => {
    const isMetIn = (_: DateRange, now: number) => isMet(criteria, row, now, now + periods.length);
    return query.periods === "any" ? periods.some(isMetIn) : periods.every(isMetIn);
  };
  return dimension.members.filter((_, index) => {
    const row = rows[index];
    return row !== undefined && !isEmptyRow(row) && holds(row);
  });
}

function choosePeriods({ range, periods }: MemberQuery): readonly DateRange[] {
  const months = splitRange(range, "month");
  if (periods === "any" || periods === "all") return months;
  if (periods === "firstTimeFrame") return months.slice(0, 1);
  if (periods === "lastTimeFrame") return months.slice(-1);
  if (periods === "firstAndLastTimeFrames") return [...months.slice(0, 1), ...months.slice(-1)];
  return [range];
}

/** `now` and `before` are the indexes of two periods in the row. */
function isMet(node: Fields, row: FigureRow, now: number, before: number): boolean {
  const { nodeType, operands } = node;
  if (operands) {
    const isOperandMet = (operand: unknown) => isMet(toFields(operand), row, now, before);
    const isOr = String(nodeType).toLowerCase() === "or";
    return isOr ? toList(operands).some(isOperandMet) : toList(operands).every(isOperandMet);
  }
  const read = (place: string) => compute(toFields(node[place]), row, now, before);
  if (nodeType === "between" || nodeType === "notBetween") {
    const figure = read("operand");
    const isInside = figure >= read("min") && figure <= read("max");
    return Number.isFinite(figure) && isInside === (nodeType === "between");
  }
  const [left, right] = [read("left"), read("right")];
  if (!Number.isFinite(left) || !Number.isFinite(right)) return false;
  const decimals = countDecimals(toFields(node.left));
  // Compare the rounded figures, because users only see these in the grid.
  const isSame = Number(left.toFixed(decimals)) === Number(right.toFixed(decimals));
  return COMPARISONS[String(nodeType)]?.(left, right, isSame) === true;
}

function compute(
  { nodeType, value, id }: Fields,
  row: FigureRow,
  now: number,
  before: number,
): number {
  // Clients send numbers as they show them, such as "250,000".
  if (nodeType === "number") return Number.parseFloat(String(value).replaceAll(",", ""));
  const { measure, parameter } = readFigure(id);
  if (!measure) return Number.NaN;
  const figureIn = (period: number) => calculateMeasure(row, measure, period);
  return FIGURES[parameter]?.(figureIn(now), figureIn(before), measure) ?? Number.NaN;
}

function countDecimals({ id }: Fields): number {
  const { measure, parameter } = readFigure(id);
  return measure && parameter !== "change" ? DECIMALS[measure.unit] : CHANGE_DECIMALS;
}

const SIGNS: Readonly<Record<string, string>> = {
  greaterThan: ">",
  greaterThanOrEqual: "≥",
  lessThan: "<",
  lessThanOrEqual: "≤",
  equal: "=",
  notEqual: "≠",
};

const WORDS: Readonly<Record<string, string>> = {
  last: " last year",
  diff: " difference",
  change: " change",
};

/** Returns a readable text, such as "Sales > 5,000,000 or Sales change ≥ 8". */
export function writeRules({ nodeType, operands, operand, left, right, min, max }: Fields): string {
  if (operands) {
    const isOr = String(nodeType).toLowerCase() === "or";
    return toList(operands)
      .map(toFields)
      .map(writeRules)
      .join(isOr ? " or " : " and ");
  }
  if (operand) {
    const word = nodeType === "between" ? "from" : "not from";
    return `${writeTerm(operand)} ${word} ${writeTerm(min)} to ${writeTerm(max)}`;
  }
  return `${writeTerm(left)} ${SIGNS[String(nodeType)] ?? ""} ${writeTerm(right)}`;
}

function writeTerm(node: unknown): string {
  const { nodeType, value, id } = toFields(node);
  if (nodeType === "number") {
    return typeof value === "number" ? value.toLocaleString("en-US") : String(value);
  }
  const { measure, parameter } = readFigure(id);
  return `${measure?.name ?? ""}${WORDS[parameter] ?? ""}`;
}

function readFigure(id: unknown) {
  const [, measureId, parameter = ""] = String(id).slice(4, -4).split(":><:");
  const measure = Object.values<Measure>(MEASURES).find((one) => String(one.id) === measureId);
  return { measure, parameter };
}
