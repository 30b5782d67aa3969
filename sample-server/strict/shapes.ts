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
  readonly check: (value: unknown, path: string) => Faults | undefined;
  readonly isOptional?: boolean;
  /** The field must be encoded before the whole form is encoded. */
  readonly isEncodedTwice?: boolean;
}

/** The allowed fields of an object. `"*"` stands for any others. */
export type FieldShapes = Readonly<Record<string, Shape>>;

/**
 * All known requests, by method and operation. An operation may have several variants with different fields.
 */
export type KnownRequests = Readonly<Record<string, Readonly<Record<string, FieldShapes>>>>;

export const anything = makeShape("thing at all", () => true);
export const text = makeShape("text", (value) => typeof value === "string");
export const number = makeShape("number", (value) => typeof value === "number");
export const integer = makeShape("integer", Number.isInteger);
export const boolean = makeShape("boolean", (value) => typeof value === "boolean");

export function oneOf(...values: readonly (string | number | boolean | null)[]): Shape {
  const name = values.map((value) => JSON.stringify(value)).join(" or ");
  return makeShape(name, (value) => values.some((each) => each === value));
}

export function textMatching(pattern: RegExp): Shape {
  return makeShape(String(pattern), (value) => typeof value === "string" && pattern.test(value));
}

export function listOf(item: Shape): Shape {
  return {
    name: `list of ${item.name}`,
    check: (value, path) =>
      Array.isArray(value)
        ? value.flatMap((each, index) => findFaults(each, item, `${path}[${index}]`))
        : undefined,
  };
}

export function nonEmptyListOf(item: Shape): Shape {
  const { check, name } = listOf(item);
  return {
    name: `filled ${name}`,
    check: (value, path) =>
      Array.isArray(value) && value.length > 0 ? check(value, path) : undefined,
  };
}

export function anyOf(...shapes: readonly Shape[]): Shape {
  return {
    name: shapes.map(({ name }) => name).join(" or "),
    check: (value, path) => {
      const attempts = shapes.flatMap((shape) => {
        const faults = shape.check(value, path);
        return faults ? [faults] : [];
      });
      return attempts.length > 0 ? findFewestFaults(attempts) : undefined;
    },
  };
}

export function orNull(shape: Shape): Shape {
  return anyOf(shape, oneOf(null));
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
    check: (value, path) => {
      if (typeof value !== "object" || value === null || Array.isArray(value)) return undefined;
      const data = toFields(value);
      const names = Object.keys(data);
      const withoutCompanion = Object.entries(companions).filter(
        ([name, other]) => names.includes(name) && !names.includes(String(other)),
      );
      return [
        ...findFieldFaults(names, fields, (name, shape) => findFaults(data[name], shape, name)),
        ...withoutCompanion.map(([name, other]) => `${name} stands without ${String(other)}`),
      ].map((fault) => `${path}.${fault}`);
    },
  };
}

/** Allows objects with any field names. All values must have the same shape. */
export function mapOf(item: Shape): Shape {
  return record({ "*": item });
}

/** Finds the shape only when it is needed, so that objects may contain objects of the same shape. */
export function lazyShape(find: () => Shape): Shape {
  return { name: "record", check: (value, path) => find().check(value, path) };
}

export function optional(shape: Shape): Shape {
  return { ...shape, isOptional: true };
}

export function encodedTwice(shape: Shape): Shape {
  return { ...shape, isEncodedTwice: true };
}

export function findFaults(value: unknown, shape: Shape, path: string): Faults {
  return shape.check(value, path) ?? [`${path} is no ${shape.name}`];
}

/** Returns the shortest list of faults, because the client probably meant that variant. */
export function findFewestFaults(attempts: readonly Faults[]): Faults {
  return attempts.reduce((best, other) => (other.length < best.length ? other : best));
}

/**
 * Returns the faults of an object with these field names. `check` returns the faults in the value of one
 * field.
 */
export function findFieldFaults(
  names: readonly string[],
  { "*": anyField, ...fields }: FieldShapes,
  check: (name: string, shape: Shape) => Faults,
): Faults {
  const unknownNames = names.filter((name) => !Object.hasOwn(fields, name));
  return [
    ...unknownNames.flatMap((name) => (anyField ? check(name, anyField) : [`${name} is unknown`])),
    ...Object.entries(fields).flatMap(([name, shape]) => {
      if (names.includes(name)) return check(name, shape);
      return shape.isOptional ? [] : [`${name} is missing`];
    }),
  ];
}

function makeShape(name: string, isOfKind: (value: unknown) => boolean): Shape {
  return { name, check: (value) => (isOfKind(value) ? [] : undefined) };
}
