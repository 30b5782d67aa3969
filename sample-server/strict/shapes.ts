import { toFields } from "../widgets/json.ts";
import named from "./shapes.json" with { type: "json" };

/**
 * What a value may be: a record with its fields, or words such as `id | null`. The words are
 * - `text`, `number`, `integer`, `boolean`, `any`, and the names in `shapes.json`;
 * - `null`, `true`, `12`, `'word'` for just this value, and `/pattern/` for a text;
 * - `id[]` for a list, `id[+]` for one that isn't empty, `id?` for `id | null`.
 */
type Shape = string | RecordShape;

/**
 * All fields of a record. `name?` may be missing, `name? + other` comes only together with the
 * other one, `name%` is encoded once more than its form. `...` takes over the fields of another
 * record, and `*` stands for any further ones.
 */
export interface RecordShape {
  readonly [field: string]: Shape;
}

export interface Field {
  readonly name: string;
  readonly shape: Shape;
  readonly isOptional: boolean;
  readonly isEncoded: boolean;
  readonly companion: string | undefined;
}

type Faults = readonly string[];

const shapes: RecordShape = named;

const kinds: Readonly<Record<string, (value: unknown) => boolean>> = {
  any: () => true,
  text: (value) => typeof value === "string",
  number: (value) => typeof value === "number",
  integer: Number.isInteger,
  boolean: (value) => typeof value === "boolean",
};

/** Says what is wrong with the value that stands at this place. */
export function findFaults(value: unknown, shape: Shape, place: string): Faults {
  if (typeof shape !== "string") {
    return isRecord(value) ? findInRecord(value, shape, place) : [`${place} is no record`];
  }
  const attempts = shape.split(" | ").flatMap((word) => {
    const faults = tryWord(value, word, place);
    return faults ? [faults] : [];
  });
  return attempts.length > 0 ? findClosest(attempts) : [`${place} is no ${shape}`];
}

/** What is none of several things is meant as the one that it is closest to. */
export function findClosest(attempts: readonly Faults[]): Faults {
  return attempts.reduce((best, other) => (other.length < best.length ? other : best));
}

/** `check` looks at the value of a field that is there. */
export function compareFields(
  given: readonly string[],
  shape: RecordShape,
  check: (field: Field) => Faults,
): Faults {
  const fields = listFields(shape);
  const others = given.filter((name) => !fields.has(name));
  const any = fields.get("*");
  return [
    ...others.flatMap((name) => (any ? check({ ...any, name }) : [`${name} is unknown`])),
    ...[...fields.values()].flatMap((field) => {
      const { name, companion, isOptional } = field;
      if (!given.includes(name)) return isOptional ? [] : [`${name} is missing`];
      if (companion && !given.includes(companion)) return [`${name} stands without ${companion}`];
      return check(field);
    }),
  ];
}

function findInRecord(value: object, shape: RecordShape, place: string): Faults {
  const fields = toFields(value);
  const check = (field: Field) => findFaults(fields[field.name], field.shape, field.name);
  return compareFields(Object.keys(fields), shape, check).map((fault) => `${place}.${fault}`);
}

/** Nothing for a value of quite another kind. */
function tryWord(value: unknown, word: string, place: string): Faults | undefined {
  const list = /^(.*)\[(\+?)\]$/.exec(word);
  if (list) {
    const [, item = "", isFilled] = list;
    if (!Array.isArray(value) || (isFilled && value.length === 0)) return undefined;
    return value.flatMap((each, index) => findFaults(each, item, `${place}[${index}]`));
  }
  if (word.endsWith("?")) return value === null ? [] : tryWord(value, word.slice(0, -1), place);
  const shape = shapes[word];
  if (shape === undefined) return isJust(value, word) ? [] : undefined;
  if (typeof shape === "string") return findFaults(value, shape, place);
  return isRecord(value) ? findInRecord(value, shape, place) : undefined;
}

function isJust(value: unknown, word: string): boolean {
  if (word.startsWith("'")) return value === word.slice(1, -1);
  if (word.startsWith("/")) {
    return typeof value === "string" && new RegExp(word.slice(1, -1)).test(value);
  }
  return kinds[word]?.(value) ?? value === JSON.parse(word);
}

function isRecord(value: unknown): value is object {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** By their names. A record's own fields take the place of those that it takes over. */
function listFields(shape: RecordShape): ReadonlyMap<string, Field> {
  const fields = new Map<string, Field>();
  for (const [key, value] of Object.entries(shape)) {
    if (key === "...") {
      const other = shapes[String(value)];
      if (typeof other === "object")
        for (const [name, field] of listFields(other)) fields.set(name, field);
      continue;
    }
    const [, name = "", mark, companion] = /^(.+?)([?%]?)(?: \+ (.+))?$/.exec(key) ?? [];
    fields.set(name, {
      name,
      companion,
      shape: value,
      isOptional: mark === "?" || name === "*",
      isEncoded: mark === "%",
    });
  }
  return fields;
}
