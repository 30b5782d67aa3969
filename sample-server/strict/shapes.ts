import { toFields } from "../widgets/json.ts";

type Faults = readonly string[];

/** Describes which values are allowed. */
export interface Shape {
  /** Used in messages about refused requests. */
  readonly name: string;
  /**
   * Returns the faults of a value. `path` is its position in the request, such as `widgets[0].sort`.
   * Undefined if the value has a different type.
   */
  readonly compare: (value: unknown, place: string) => Faults | undefined;
  readonly isOptional?: boolean;
  /** The field must be encoded before the whole form is encoded. */
  readonly isEncoded?: boolean;
}

/** The allowed fields of an object. `"*"` stands for any others. */
export type FieldShapes = Readonly<Record<string, Shape>>;

/**
 * All known requests, by method and operation. An operation may have several variants with different fields.
 */
export type Questions = Readonly<Record<string, Readonly<Record<string, FieldShapes>>>>;

export const anything = kind("thing at all", () => true);
export const text = kind("text", (value) => typeof value === "string");
export const number = kind("number", (value) => typeof value === "number");
export const integer = kind("integer", Number.isInteger);
export const boolean = kind("boolean", (value) => typeof value === "boolean");

export function just(...values: readonly (string | number | boolean | null)[]): Shape {
  const name = values.map((value) => JSON.stringify(value)).join(" or ");
  return kind(name, (value) => values.some((each) => each === value));
}

export function textLike(pattern: RegExp): Shape {
  return kind(String(pattern), (value) => typeof value === "string" && pattern.test(value));
}

export function listOf(item: Shape): Shape {
  return {
    name: `list of ${item.name}`,
    compare: (value, place) =>
      Array.isArray(value)
        ? value.flatMap((each, index) => findFaults(each, item, `${place}[${index}]`))
        : undefined,
  };
}

export function someOf(item: Shape): Shape {
  const { compare, name } = listOf(item);
  return {
    name: `filled ${name}`,
    compare: (value, place) =>
      Array.isArray(value) && value.length > 0 ? compare(value, place) : undefined,
  };
}

export function anyOf(...shapes: readonly Shape[]): Shape {
  return {
    name: shapes.map(({ name }) => name).join(" or "),
    compare: (value, place) => {
      const attempts = shapes.flatMap((shape) => {
        const faults = shape.compare(value, place);
        return faults ? [faults] : [];
      });
      return attempts.length > 0 ? findClosest(attempts) : undefined;
    },
  };
}

export function orNull(shape: Shape): Shape {
  return anyOf(shape, just(null));
}

/**
 * `companions` lists fields that need another one. With `{ isCrossBy: "isViewBy" }`, `isCrossBy` is only
 * allowed together with `isViewBy`.
 */
export function record<Fields extends FieldShapes>(
  fields: Fields,
  companions: { readonly [Name in keyof Fields]?: keyof Fields } = {},
): Shape {
  return {
    name: "record",
    compare: (value, place) => {
      if (typeof value !== "object" || value === null || Array.isArray(value)) return undefined;
      const given = toFields(value);
      const names = Object.keys(given);
      const alone = Object.entries(companions).filter(
        ([name, other]) => names.includes(name) && !names.includes(String(other)),
      );
      return [
        ...compareFields(names, fields, (name, shape) => findFaults(given[name], shape, name)),
        ...alone.map(([name, other]) => `${name} stands without ${String(other)}`),
      ].map((fault) => `${place}.${fault}`);
    },
  };
}

/** Allows objects with any field names. All values must have the same shape. */
export function mapOf(item: Shape): Shape {
  return record({ "*": item });
}

/** Finds the shape only when it is needed, so that objects may contain objects of the same shape. */
export function later(find: () => Shape): Shape {
  return { name: "record", compare: (value, place) => find().compare(value, place) };
}

export function optional(shape: Shape): Shape {
  return { ...shape, isOptional: true };
}

export function encoded(shape: Shape): Shape {
  return { ...shape, isEncoded: true };
}

export function findFaults(value: unknown, shape: Shape, place: string): Faults {
  return shape.compare(value, place) ?? [`${place} is no ${shape.name}`];
}

/** Returns the shortest list of faults, because the client probably meant that variant. */
export function findClosest(attempts: readonly Faults[]): Faults {
  return attempts.reduce((best, other) => (other.length < best.length ? other : best));
}

/**
 * Returns the faults of an object with these field names. `check` returns the faults in the value of one
 * field.
 */
export function compareFields(
  given: readonly string[],
  { "*": any, ...fields }: FieldShapes,
  check: (name: string, shape: Shape) => Faults,
): Faults {
  const others = given.filter((name) => !Object.hasOwn(fields, name));
  return [
    ...others.flatMap((name) => (any ? check(name, any) : [`${name} is unknown`])),
    ...Object.entries(fields).flatMap(([name, shape]) => {
      if (given.includes(name)) return check(name, shape);
      return shape.isOptional ? [] : [`${name} is missing`];
    }),
  ];
}

function kind(name: string, isOfKind: (value: unknown) => boolean): Shape {
  return { name, compare: (value) => (isOfKind(value) ? [] : undefined) };
}
