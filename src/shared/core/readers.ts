import { isSameList } from "./isSameList.ts";
import { isObject, type JsonObject } from "./json.ts";

/** Converts data from outside to the expected type. Returns undefined if that is impossible. */
export type Reader<Value> = (given: unknown) => Value | undefined;

export const readText: Reader<string> = (given) => (typeof given === "string" ? given : undefined);

export const readBoolean: Reader<boolean> = (given) =>
  typeof given === "boolean" ? given : undefined;

export const readJsonObject: Reader<JsonObject> = (given) => (isObject(given) ? given : undefined);

/** Reads a date and time, such as "2026-03-02T09:30:00Z". */
export const readDateTime: Reader<Date> = (given) => {
  const moment = new Date(readText(given) ?? "");
  return Number.isNaN(moment.getTime()) ? undefined : moment;
};

/** Converts numbers to text, because servers may send a code that consists of digits as a number. */
export const readTextOrNumber: Reader<string> = (given) =>
  typeof given === "number" ? String(given) : readText(given);

/** Doesn't convert numbers to text, because the id must be sent back to the server unchanged. */
export const readId: Reader<number | string> = (given) =>
  typeof given === "number" ? given : readText(given);

/** Also accepts texts such as "12.5", because servers send most numbers as texts (strict: `texts`). */
export const readNumber: Reader<number> = (given) => {
  const amount = typeof given === "string" && given.trim() !== "" ? Number(given) : given;
  return Number.isFinite(amount) ? (amount as number) : undefined;
};

/** Returns the original list if its items are unchanged. */
function reuseIfSame<Value>(values: readonly Value[], given: readonly unknown[]): readonly Value[] {
  return isSameList(values, given) ? (given as Value[]) : values;
}

/** Skips items that can't be read. */
export function readList<Value>(read: Reader<Value>): Reader<readonly Value[]> {
  return (given) =>
    Array.isArray(given)
      ? reuseIfSame(
          given.map(read).filter((value): value is Value & {} => value !== undefined),
          given,
        )
      : undefined;
}

export type MapOf<Value> = { readonly [name: string]: Value };

/** Reads an object with arbitrary keys. Skips entries that can't be read. */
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

/** A reader for each field of a type. The compiler reports missing ones. */
export type ReadersOf<Shape> = {
  readonly [Name in keyof Shape]-?: Reader<NonNullable<Shape[Name]>>;
};

type ValueOf<Read> = Read extends Reader<infer Value> ? Value : never;

/** The type of the object that these readers return. Only the required fields are sure to exist. */
type ReadResult<Readers, Needed extends keyof Readers> = {
  readonly [Name in Needed]: ValueOf<Readers[Name]>;
} & {
  readonly [Name in Exclude<keyof Readers, Needed>]?: ValueOf<Readers[Name]>;
};

/**
 * Reads each field separately. Invalid fields count as missing. Without a required field, the result is
 * undefined.
 */
export function readObject<
  Readers extends MapOf<Reader<unknown>>,
  Needed extends keyof Readers = never,
>(readers: Readers, ...needed: Needed[]): Reader<ReadResult<Readers, Needed>>;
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

/** Returns the original object if the readers change nothing. */
function applyReaders(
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

/**
 * Reads these fields, and leaves all others unchanged, because other code reads them or sends them back to
 * the server.
 */
export function readLooseObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...needed: (keyof Shape)[]
): Reader<Shape> {
  const known = Object.entries<Reader<unknown>>(readers);
  return (given) => {
    if (!isObject(given)) return undefined;
    const read = applyReaders(given, known) as Shape;
    return needed.every((name) => read[name] !== undefined) ? read : undefined;
  };
}

export function readOneOf<const Word>(...words: readonly Word[]): Reader<Word> {
  return (given) => words.find((word) => word === given);
}

export function readEither<One, Other>(
  one: Reader<One>,
  other: Reader<Other>,
): Reader<One | Other> {
  return (given) => one(given) ?? other(given);
}

/** Reads a list without changing the positions of its items. Those that can't be read become `none`. */
export function readPositionalList<Value, None>(
  read: Reader<Value>,
  none: None,
): Reader<readonly (Value | None)[]> {
  return (given) =>
    Array.isArray(given)
      ? reuseIfSame(
          given.map((item) => read(item) ?? none),
          given,
        )
      : undefined;
}
