import { formatValue, MEASURES, type Measure } from "../company/measures.ts";
import { type Row, valueIn } from "../company/query.ts";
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
export function isMet(criteria: Criteria, row: Row): boolean {
  if (criteria.type === "compare") {
    return OPERATORS[criteria.operator](compute(criteria.left, row), compute(criteria.right, row));
  }
  const isOperandMet = (operand: Criteria) => isMet(operand, row);
  return criteria.type === "and"
    ? criteria.operands.every(isOperandMet)
    : criteria.operands.some(isOperandMet);
}

function compute(term: Term, row: Row): number {
  if (term.type === "number") return term.value;
  if (term.type === "multiply") return term.factor * compute(term.term, row);
  const measure = findMeasure(term.measureId);
  return measure ? valueIn(row, measure, term.isLastYear ? 1 : 0) : Number.NaN;
}

function findMeasure(id: unknown): Measure | undefined {
  return Object.values<Measure>(MEASURES).find((measure) => measure.id === id);
}

/** Returns a readable text, such as "Plan reached < 90.0%". Undefined if the value is not valid. */
export function writeCriteria(value: unknown): string | undefined {
  const { type, operands, operator, left, right } = toFields(value);
  if (type === "and" || type === "or") {
    const texts = toList(operands).map((operand) => writeOperand(operand, type));
    return texts.length > 0 && texts.every(isText) ? texts.join(` ${type} `) : undefined;
  }
  if (type !== "compare" || !Object.hasOwn(OPERATORS, String(operator))) return undefined;
  const unit = findUnit(left) ?? findUnit(right);
  const texts = [writeTerm(left, unit), writeTerm(right, unit)];
  return texts.every(isText) ? texts.join(` ${operator} `) : undefined;
}

function isText(text: string | undefined): text is string {
  return text !== undefined;
}

function writeOperand(operand: unknown, outer: string): string | undefined {
  const { type } = toFields(operand);
  const text = writeCriteria(operand);
  const isMixed = (type === "and" || type === "or") && type !== outer;
  return text && isMixed ? `(${text})` : text;
}

function writeTerm(value: unknown, unit: Measure["unit"] | undefined): string | undefined {
  const term = toFields(value);
  if (term.type === "measure") return writeMeasure(term);
  if (term.type === "number") return formatValue(Number(term.value), unit ?? "number");
  const inner = term.type === "multiply" ? writeTerm(term.term, unit) : undefined;
  return inner && `${term.factor} × ${inner}`;
}

function writeMeasure({ measureId, isLastYear }: Fields): string | undefined {
  const name = findMeasure(measureId)?.name;
  return name && (isLastYear ? `${name} last year` : name);
}

function findUnit(value: unknown): Measure["unit"] | undefined {
  const { measureId, term } = toFields(value);
  return term ? findUnit(term) : findMeasure(measureId)?.unit;
}
