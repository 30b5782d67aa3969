import { areShallowEqual } from "./areShallowEqual.ts";
import { isObject, type JsonObject } from "./json.ts";

/** Converts data from outside to the expected type. Returns undefined if that is impossible. */
export type Reader<Value> = (data: unknown) => Value | undefined;

export const readText: Reader<string> = (data) => (typeof data === "string" ? data : undefined);

export const readBoolean: Reader<boolean> = (data) =>
  typeof data === "boolean" ? data : undefined;

export const readJsonObject: Reader<JsonObject> = (data) => (isObject(data) ? data : undefined);

/** Reads a date and time, such as "2026-03-02T09:30:00Z". */
export const readDateTime: Reader<Date> = (data) => {
  const date = new Date(readText(data) ?? "");
  return Number.isNaN(date.getTime()) ? undefined : date;
};

/** Converts numbers to text, because servers may send a code that consists of digits as a number. */
export const readTextOrNumber: Reader<string> = (data) =>
  typeof data === "number" ? String(data) : readText(data);

/** Doesn't convert numbers to text, because the id must be sent back to the server unchanged. */
export const readId: Reader<number | string> = (data) =>
  typeof data === "number" ? data : readText(data);

/** Also accepts texts such as "12.5", because servers send most numbers as texts (strict: `numbersSentAsText`). */
export const readNumber: Reader<number> = (data) => {
  const amount = typeof data === "string" && data.trim() !== "" ? Number(data) : data;
  return Number.isFinite(amount) ? (amount as number) : undefined;
};

/** Returns the original list if its items are unchanged. */
function reuseIfSame<Value>(values: readonly Value[], data: readonly unknown[]): readonly Value[] {
  return areShallowEqual(values, data) ? (data as Value[]) : values;
}

/** Skips items that can't be read. */
export function readList<Value>(read: Reader<Value>): Reader<readonly Value[]> {
  return (data) =>
    Array.isArray(data)
      ? reuseIfSame(
          data.map(read).filter((value): value is Value & {} => value !== undefined),
          data,
        )
      : undefined;
}

export type MapOf<Value> = { readonly [name: string]: Value };

/** Reads an object with arbitrary keys. Skips entries that can't be read. */
export function readMap<Value>(read: Reader<Value>): Reader<MapOf<Value>> {
  return (data) => {
    if (!isObject(data)) return undefined;
    const entries = Object.entries(data).flatMap(([name, entryData]) => {
      const value = read(entryData);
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

/** The type of the object that these readers return. Only the required fields always exist. */
type ReadResult<Readers, RequiredName extends keyof Readers> = {
  readonly [Name in RequiredName]: ValueOf<Readers[Name]>;
} & {
  readonly [Name in Exclude<keyof Readers, RequiredName>]?: ValueOf<Readers[Name]>;
};

/**
 * Reads each field separately. Invalid fields count as missing. Without a required field, the result is
 * undefined.
 */
export function readObject<
  Readers extends MapOf<Reader<unknown>>,
  RequiredName extends keyof Readers = never,
>(readers: Readers, ...required: RequiredName[]): Reader<ReadResult<Readers, RequiredName>>;
export function readObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...required: (keyof Shape)[]
): Reader<Shape>;
export function readObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...required: (keyof Shape)[]
): Reader<Shape> {
  const names = Object.keys(readers) as (keyof Shape & string)[];
  return (data) => {
    if (!isObject(data)) return undefined;
    const read: Partial<Shape> = {};
    for (const name of names) {
      const value = readers[name](data[name]);
      if (value !== undefined) read[name] = value;
    }
    return required.every((name) => name in read) ? (read as Shape) : undefined;
  };
}

/** Returns the original object if the readers change nothing. */
function applyReaders(
  data: JsonObject,
  readers: readonly (readonly [string, Reader<unknown>])[],
): JsonObject {
  let read: { [name: string]: unknown } | undefined;
  for (const [name, reader] of readers) {
    const value = reader(data[name]);
    const hasValue = value !== undefined;
    if (hasValue ? value === data[name] : !(name in data)) continue;
    read ??= { ...data };
    if (hasValue) read[name] = value;
    else delete read[name];
  }
  return read ?? data;
}

/**
 * Reads these fields, and leaves all others unchanged, because other code reads them or sends them back to
 * the server.
 */
export function readLooseObject<Shape extends object>(
  readers: ReadersOf<Shape>,
  ...required: (keyof Shape)[]
): Reader<Shape> {
  const known = Object.entries<Reader<unknown>>(readers);
  return (data) => {
    if (!isObject(data)) return undefined;
    const read = applyReaders(data, known) as Shape;
    return required.every((name) => read[name] !== undefined) ? read : undefined;
  };
}

export function readOneOf<const Word>(...words: readonly Word[]): Reader<Word> {
  return (data) => words.find((word) => word === data);
}

export function readEither<One, Other>(
  one: Reader<One>,
  other: Reader<Other>,
): Reader<One | Other> {
  return (data) => one(data) ?? other(data);
}

/** Reads a list without changing the positions of its items. Those that can't be read become `none`. */
export function readPositionalList<Value, None>(
  read: Reader<Value>,
  none: None,
): Reader<readonly (Value | None)[]> {
  return (data) =>
    Array.isArray(data)
      ? reuseIfSame(
          data.map((item) => read(item) ?? none),
          data,
        )
      : undefined;
}
