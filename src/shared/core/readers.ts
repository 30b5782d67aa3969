import { isSameList } from "./isSameList.ts";
import { isObject, type JsonObject } from "./json.ts";

/** Gives a value from outside as the type that the client works with; undefined for any other. */
export type Reader<Value> = (given: unknown) => Value | undefined;

export const readText: Reader<string> = (given) => (typeof given === "string" ? given : undefined);

export const readFlag: Reader<boolean> = (given) =>
  typeof given === "boolean" ? given : undefined;

/** Any object, as it came. */
export const readJsonObject: Reader<JsonObject> = (given) => (isObject(given) ? given : undefined);

/** A moment in the form in which JSON writes it. */
export const readMoment: Reader<Date> = (given) => {
  const moment = new Date(readText(given) ?? "");
  return Number.isNaN(moment.getTime()) ? undefined : moment;
};

/** A text. A number counts as one, such as a code in digits. */
export const readWord: Reader<string> = (given) =>
  typeof given === "number" ? String(given) : readText(given);

/** A number or a text: whoever sent it gets it back as it came. */
export const readId: Reader<number | string> = (given) =>
  typeof given === "number" ? given : readText(given);

/** A number, which may be written as a text (strict: `texts`). */
export const readAmount: Reader<number> = (given) => {
  const amount = typeof given === "string" && given.trim() !== "" ? Number(given) : given;
  return Number.isFinite(amount) ? (amount as number) : undefined;
};

/** A list of which nothing had to be changed is given back itself. */
function asGiven<Value>(values: readonly Value[], given: readonly unknown[]): readonly Value[] {
  return isSameList(values, given) ? (given as Value[]) : values;
}

/** Entries that can't be read are left out. */
export function readList<Value>(read: Reader<Value>): Reader<readonly Value[]> {
  return (given) =>
    Array.isArray(given)
      ? asGiven(
          given.map(read).filter((value): value is Value & {} => value !== undefined),
          given,
        )
      : undefined;
}

export type MapOf<Value> = { readonly [name: string]: Value };

/** By names that come from outside, too. Entries that can't be read are left out. */
export function readMap<Value>(read: Reader<Value>): Reader<MapOf<Value>> {
  return (given) => {
    if (!isObject(given)) return undefined;
    const entries = Object.entries(given).flatMap(([name, sent]) => {
      const value = read(sent);
      return value === undefined ? [] : [[name, value] as const];
    });
    return Object.fromEntries(entries);
  };
}

/** The compiler names the fields that lack a reader. */
export type ReadersOf<Shape> = {
  readonly [Name in keyof Shape]-?: Reader<NonNullable<Shape[Name]>>;
};

type ValueOf<Read> = Read extends Reader<infer Value> ? Value : never;

/** What these readers give: a field that is not needed may be missing. */
type ReadBy<Readers, Needed extends keyof Readers> = {
  readonly [Name in Needed]: ValueOf<Readers[Name]>;
} & {
  readonly [Name in Exclude<keyof Readers, Needed>]?: ValueOf<Readers[Name]>;
};

/** Reads each field by itself: an odd one counts as not sent. Without a needed one there is no object. */
export function readObject<
  Readers extends MapOf<Reader<unknown>>,
  Needed extends keyof Readers = never,
>(readers: Readers, ...needed: Needed[]): Reader<ReadBy<Readers, Needed>>;
export function readObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...needed: (keyof Shape)[]
): Reader<Shape>;
export function readObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...needed: (keyof Shape)[]
): Reader<Shape> {
  const names = Object.keys(readers) as (keyof Shape & string)[];
  return (given) => {
    if (!isObject(given)) return undefined;
    const read: Partial<Shape> = {};
    for (const name of names) {
      const value = readers[name](given[name]);
      if (value !== undefined) read[name] = value;
    }
    return needed.every((name) => name in read) ? (read as Shape) : undefined;
  };
}

/** The object with these fields as they were read: itself, if nothing in it is odd. */
function withRead(
  given: JsonObject,
  readers: readonly (readonly [string, Reader<unknown>])[],
): JsonObject {
  let read: { [name: string]: unknown } | undefined;
  for (const [name, reader] of readers) {
    const value = reader(given[name]);
    const isThere = value !== undefined;
    if (isThere ? value === given[name] : !(name in given)) continue;
    read ??= { ...given };
    if (isThere) read[name] = value;
    else delete read[name];
  }
  return read ?? given;
}

/** Reads these fields of an object, and leaves all else in it as it came: others read it, or want it back. */
export function readWithin<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...needed: (keyof Shape)[]
): Reader<Shape> {
  const known = Object.entries<Reader<unknown>>(readers);
  return (given) => {
    if (!isObject(given)) return undefined;
    const read = withRead(given, known) as Shape;
    return needed.every((name) => read[name] !== undefined) ? read : undefined;
  };
}

/** One of some words. */
export function readOneOf<const Word>(...words: readonly Word[]): Reader<Word> {
  return (given) => words.find((word) => word === given);
}

/** The first of several readers that can make something of it. */
export function readEither<One, Other>(
  one: Reader<One>,
  other: Reader<Other>,
): Reader<One | Other> {
  return (given) => one(given) ?? other(given);
}

/** Of a list in which places count: what can't be read is none. */
export function readInPlaces<Value, None>(
  read: Reader<Value>,
  none: None,
): Reader<readonly (Value | None)[]> {
  return (given) =>
    Array.isArray(given)
      ? asGiven(
          given.map((item) => read(item) ?? none),
          given,
        )
      : undefined;
}
