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

/** One thing that members must fulfil. */
export interface Rule {
  readonly operator: string;
  readonly tested: Figure;
  /** What the figure is compared with. */
  readonly value: string | Compared;
  /** The ends of a range. */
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

/** Why what was typed into a rule can't be used, as the key of its explanation. */
export function findRuleMistake(rule: Rule) {
  if (isRange(rule)) return findMistake(rule.min) ?? findMistake(rule.max);
  return typeof rule.value === "string" ? findMistake(rule.value) : undefined;
}

/** The same rule with another operator. What was typed comes along, else what it was compared with. */
export function withOperator(rule: Rule, operator: string): Rule {
  const { value, min, max } = rule;
  const next = { ...rule, operator };
  if (isRange(next) === isRange(rule)) return next;
  return isRange(next)
    ? { ...next, min: typeof value === "string" ? value : EMPTY.min, max: max || EMPTY.max }
    : { ...next, value: typeof value !== "string" && min === EMPTY.min ? value : min };
}

/** Where in the node of a rule one of its parts stands. */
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
 * The rules of a filter as a tree, which is how they are stored. The first filter of the sample server
 * has "or" for "Or", and a figure as a number, so what was not changed is written as it came.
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
