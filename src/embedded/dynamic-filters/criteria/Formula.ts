import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { findMistake } from "./amounts.ts";
import {
  boundForm,
  type Compared,
  comparedForm,
  type Figure,
  type Form,
  figureForm,
} from "./forms.ts";

/** A condition for the figures of members. */
export interface Rule {
  readonly operator: string;
  readonly tested: Figure;
  /** The number or figure with which the tested one is compared. */
  readonly value: string | Compared;
  /** The ends of the range, if the operator needs one. */
  readonly min: string;
  readonly max: string;
}

const EMPTY: Omit<Rule, "tested"> = { operator: "greaterThan", value: "1", min: "1", max: "1" };

export function makeRule(id: string, label: string): Rule {
  return { ...EMPTY, tested: { id, label, parameter: "this" } };
}

export function isRange({ operator }: Pick<Rule, "operator">): boolean {
  return operator === "between" || operator === "notBetween";
}

/** Returns the text key of the error message if the user's input is invalid. */
export function findRuleMistake(rule: Rule) {
  if (isRange(rule)) return findMistake(rule.min) ?? findMistake(rule.max);
  return typeof rule.value === "string" ? findMistake(rule.value) : undefined;
}

/**
 * Returns the rule with another operator. A typed number is kept when a single value becomes a range, or the
 * reverse.
 */
export function withOperator(rule: Rule, operator: string): Rule {
  const { value, min, max } = rule;
  const next = { ...rule, operator };
  if (isRange(next) === isRange(rule)) return next;
  return isRange(next)
    ? { ...next, min: typeof value === "string" ? value : EMPTY.min, max: max || EMPTY.max }
    : { ...next, value: typeof value !== "string" && min === EMPTY.min ? value : min };
}

/** Reads and writes one part of a rule. `place` is its field in the stored format. */
function part<Name extends keyof Rule>(place: string, name: Name, form: Form<Rule[Name]>) {
  return {
    read: (node: JsonObject) => ({ [name]: form.read(toObject(node[place])) }),
    write: (rule: Rule) => ({ [place]: form.write(rule[name]) }),
  };
}

const COMPARISON = [part("left", "tested", figureForm), part("right", "value", comparedForm)];
const RANGE = [
  part("operand", "tested", figureForm),
  part("min", "min", boundForm),
  part("max", "max", boundForm),
];
const partsOf = (rule: Pick<Rule, "operator">) => (isRange(rule) ? RANGE : COMPARISON);

function readRule(node: JsonObject): Rule {
  const rule = { ...EMPTY, tested: figureForm.read({}), operator: String(node.nodeType) };
  return Object.assign(rule, ...partsOf(rule).map(({ read }) => read(node)));
}

function writeRule(rule: Rule): JsonObject {
  const bounds = isRange(rule) && { includeBounds: true };
  const parts = partsOf(rule).map(({ write }) => write(rule));
  return Object.assign({ nodeType: rule.operator }, ...parts, bounds);
}

/**
 * Converts the rules of a filter from and to the tree that the server stores. Unchanged rules are written
 * exactly as they were, because filters may contain other spellings. For example, the first filter of the
 * sample server has "or" instead of "Or", and a number instead of a text.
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

  write(isAnd: boolean, rules: readonly Rule[]): JsonObject {
    const nodeType = isAnd ? "And" : "Or";
    return {
      nodeType: isAnd === this.isAnd ? (this.#stored.nodeType ?? nodeType) : nodeType,
      operands: rules.map((rule) => this.#nodes.get(JSON.stringify(rule)) ?? writeRule(rule)),
    };
  }
}
