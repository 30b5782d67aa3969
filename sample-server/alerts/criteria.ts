import { formatValue, MEASURES, type Measure } from "../company/measures.ts";
import { calculateMeasure, type FigureRow } from "../company/query.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";

/** The condition of an alert, in the format that jobs store and clients send back. */
export type Criteria =
  | { readonly type: "and" | "or"; readonly operands: readonly Criteria[] }
  | {
      readonly type: "compare";
      readonly operator: Operator;
      readonly left: Term;
      readonly right: Term;
    };

type Operator = keyof typeof OPERATORS;

type Term =
  | { readonly type: "measure"; readonly measureId: number; readonly isLastYear?: boolean }
  | { readonly type: "number"; readonly value: number }
  | { readonly type: "multiply"; readonly factor: number; readonly term: Term };

const OPERATORS = {
  "<": (left: number, right: number) => left < right,
  "<=": (left: number, right: number) => left <= right,
  ">": (left: number, right: number) => left > right,
  ">=": (left: number, right: number) => left >= right,
};

/**
 * `row` contains the figures of this year, and then those of last year. Comparing missing figures returns
 * false.
 */
export function areCriteriaMet(criteria: Criteria, row: FigureRow): boolean {
  if (criteria.type === "compare") {
    return OPERATORS[criteria.operator](
      calculateTerm(criteria.left, row),
      calculateTerm(criteria.right, row),
    );
  }
  const isOperandMet = (operand: Criteria) => areCriteriaMet(operand, row);
  return criteria.type === "and"
    ? criteria.operands.every(isOperandMet)
    : criteria.operands.some(isOperandMet);
}

function calculateTerm(term: Term, row: FigureRow): number {
  if (term.type === "number") return term.value;
  if (term.type === "multiply") return term.factor * calculateTerm(term.term, row);
  const measure = findMeasure(term.measureId);
  return measure ? calculateMeasure(row, measure, term.isLastYear ? 1 : 0) : Number.NaN;
}

function findMeasure(id: unknown): Measure | undefined {
  return Object.values<Measure>(MEASURES).find((measure) => measure.id === id);
}

/** Returns a readable text, such as "Plan reached < 90.0%". Undefined if the value is not valid. */
export function formatCriteria(value: unknown): string | undefined {
  const { type, operands, operator, left, right } = toFields(value);
  if (type === "and" || type === "or") {
    const texts = toList(operands).map((operand) => formatOperand(operand, type));
    return texts.length > 0 && texts.every(isText) ? texts.join(` ${type} `) : undefined;
  }
  if (type !== "compare" || !Object.hasOwn(OPERATORS, String(operator))) return undefined;
  const unit = findUnit(left) ?? findUnit(right);
  const texts = [formatTerm(left, unit), formatTerm(right, unit)];
  return texts.every(isText) ? texts.join(` ${operator} `) : undefined;
}

function isText(text: string | undefined): text is string {
  return text !== undefined;
}

function formatOperand(operand: unknown, outer: string): string | undefined {
  const { type } = toFields(operand);
  const text = formatCriteria(operand);
  const isMixed = (type === "and" || type === "or") && type !== outer;
  return text && isMixed ? `(${text})` : text;
}

function formatTerm(value: unknown, unit: Measure["unit"] | undefined): string | undefined {
  const term = toFields(value);
  if (term.type === "measure") return formatMeasure(term);
  if (term.type === "number") return formatValue(Number(term.value), unit ?? "number");
  const factorTerm = term.type === "multiply" ? formatTerm(term.term, unit) : undefined;
  return factorTerm && `${term.factor} × ${factorTerm}`;
}

function formatMeasure({ measureId, isLastYear }: Fields): string | undefined {
  const name = findMeasure(measureId)?.name;
  return name && (isLastYear ? `${name} last year` : name);
}

function findUnit(value: unknown): Measure["unit"] | undefined {
  const { measureId, term } = toFields(value);
  return term ? findUnit(term) : findMeasure(measureId)?.unit;
}
