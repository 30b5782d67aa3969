import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { findNumberError } from "./amounts.ts";
import {
  boundCodec,
  type Codec,
  type ComparedFigure,
  comparedCodec,
  figureCodec,
  type MeasureFigure,
} from "./codecs.ts";

/** A condition for the figures of members, such as "Sales > 1,000". */
export interface Rule {
  readonly operator: string;
  readonly tested: MeasureFigure;
  /** What the tested figure is compared with: a number or another figure. */
  readonly value: string | ComparedFigure;
  /** The ends of the range. Only used if the operator tests a range. */
  readonly min: string;
  readonly max: string;
}

const DEFAULT_RULE: Omit<Rule, "tested"> = {
  operator: "greaterThan",
  value: "1",
  min: "1",
  max: "1",
};

export function createDefaultRule(measureId: string, measureName: string): Rule {
  return { ...DEFAULT_RULE, tested: { id: measureId, label: measureName, parameter: "this" } };
}

export function hasRangeOperator({ operator }: Pick<Rule, "operator">): boolean {
  return operator === "between" || operator === "notBetween";
}

/** Returns the text key of the error message if the user's input is invalid. */
export function findRuleError(rule: Rule) {
  if (hasRangeOperator(rule)) return findNumberError(rule.min) ?? findNumberError(rule.max);
  return typeof rule.value === "string" ? findNumberError(rule.value) : undefined;
}

/**
 * Returns the rule with another operator. A typed number is kept when a single value becomes a range, or the
 * reverse.
 */
export function withOperator(rule: Rule, operator: string): Rule {
  const { value, min, max } = rule;
  const next = { ...rule, operator };
  if (hasRangeOperator(next) === hasRangeOperator(rule)) return next;
  return hasRangeOperator(next)
    ? {
        ...next,
        min: typeof value === "string" ? value : DEFAULT_RULE.min,
        max: max || DEFAULT_RULE.max,
      }
    : { ...next, value: typeof value !== "string" && min === DEFAULT_RULE.min ? value : min };
}

/** Reads and writes one field of a rule. `storedField` is the name of the field in the server's format. */
function makeRulePart<Name extends keyof Rule>(
  storedField: string,
  name: Name,
  codec: Codec<Rule[Name]>,
) {
  return {
    read: (node: JsonObject) => ({ [name]: codec.read(toObject(node[storedField])) }),
    write: (rule: Rule) => ({ [storedField]: codec.write(rule[name]) }),
  };
}

const COMPARISON = [
  makeRulePart("left", "tested", figureCodec),
  makeRulePart("right", "value", comparedCodec),
];
const RANGE = [
  makeRulePart("operand", "tested", figureCodec),
  makeRulePart("min", "min", boundCodec),
  makeRulePart("max", "max", boundCodec),
];
const rulePartsOf = (rule: Pick<Rule, "operator">) => (hasRangeOperator(rule) ? RANGE : COMPARISON);

function readRule(node: JsonObject): Rule {
  const rule = { ...DEFAULT_RULE, tested: figureCodec.read({}), operator: String(node.nodeType) };
  return Object.assign(rule, ...rulePartsOf(rule).map(({ read }) => read(node)));
}

function writeRule(rule: Rule): JsonObject {
  const bounds = hasRangeOperator(rule) && { includeBounds: true };
  const parts = rulePartsOf(rule).map(({ write }) => write(rule));
  return Object.assign({ nodeType: rule.operator }, ...parts, bounds);
}

/**
 * Converts the rules of a filter from and to the tree that the server stores. Unchanged rules are written
 * exactly as they were, because other programs may write them differently. For example, they use "or" instead
 * of "Or", and numbers instead of texts.
 */
export class Formula {
  readonly isAnd: boolean;
  readonly rules: readonly Rule[];
  readonly #stored: JsonObject;
  readonly #nodes: ReadonlyMap<string, JsonObject>;

  constructor(stored?: unknown) {
    this.#stored = toObject(stored);
    const nodes = toObjects(this.#stored.operands);
    this.isAnd = String(this.#stored.nodeType).toLowerCase() !== "or";
    this.rules = nodes.map(readRule);
    this.#nodes = new Map(nodes.map((node) => [JSON.stringify(readRule(node)), node]));
  }

  toStoredFormula(isAnd: boolean, rules: readonly Rule[]): JsonObject {
    const nodeType = isAnd ? "And" : "Or";
    return {
      nodeType: isAnd === this.isAnd ? (this.#stored.nodeType ?? nodeType) : nodeType,
      operands: rules.map((rule) => this.#nodes.get(JSON.stringify(rule)) ?? writeRule(rule)),
    };
  }
}
