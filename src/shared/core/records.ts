import { observable, runInAction } from "mobx";
import { isObject, withoutNestedNulls } from "./json.ts";
import { readNumber, readTextOrNumber } from "./readers.ts";
import { uuid } from "./uuid.ts";

export interface Field<Value> {
  /** Converts data from outside. Returns the default value for undefined. */
  readonly convert: (data: unknown) => Value;
  readonly isSaved: boolean;
}

export type Fields = { readonly [name: string]: Field<unknown> };
type ValuesOf<Declared extends Fields> = {
  -readonly [Name in keyof Declared]: Declared[Name] extends Field<infer Value> ? Value : never;
};

export function field<Value>(convert: (data: unknown) => Value): Field<Value> {
  return { convert, isSaved: true };
}

export function text(defaultValue = ""): Field<string> {
  return field((data) => readTextOrNumber(data) ?? defaultValue);
}

export function flag(defaultValue = false): Field<boolean> {
  return field((data) => (typeof data === "boolean" ? data : defaultValue));
}

export function number(): Field<number | undefined> {
  return field(readNumber);
}

/** Any JSON value. Its type is not checked. */
export function json<Value>(): Field<Value | undefined> {
  return field((data) => (withoutNestedNulls(data) ?? undefined) as Value | undefined);
}

/** A JSON object. Any other value is read as undefined. */
export function object<Value extends object>(): Field<Value | undefined> {
  return field((data) => (isObject(data) ? (withoutNestedNulls(data) as Value) : undefined));
}

/** A JSON object in which nulls are not removed, because the code that reads it expects them. */
export function rawObject<Value extends object>(): Field<Value | undefined> {
  return field((data) => (isObject(data) ? (data as Value) : undefined));
}

/** A JSON list. Null items are removed, and so are nulls within the other items. */
export function list<Item>(): Field<readonly Item[] | undefined> {
  return field((data) => withoutNestedNulls(readRawList<Item>(data)));
}

/**
 * A JSON list. Null items are removed, but the others stay unchanged, because they are sent back to the
 * server.
 */
export function rawList<Item>(): Field<readonly Item[] | undefined> {
  return field(readRawList<Item>);
}

function readRawList<Item>(data: unknown): readonly Item[] | undefined {
  return Array.isArray(data) ? data.filter((item) => item !== null) : undefined;
}

export function unsaved<Value>(declared: Field<Value>): Field<Value> {
  return { ...declared, isSaved: false };
}

interface RecordMethods<Values> {
  /** Unique among records of this kind. Never changes. */
  readonly recordId: string;
  get<Name extends keyof Values>(name: Name): Values[Name];
  set<Name extends keyof Values>(name: Name, value: Values[Name]): void;
  /** Sets the fields that the data contains. The others stay unchanged. */
  merge(data: object): void;
  getSavedFields(): Partial<Values>;
}

type RecordOf<Declared extends Fields> = ValuesOf<Declared> & RecordMethods<ValuesOf<Declared>>;

type RecordClass<Declared extends Fields> = new (
  data?: object,
  recordId?: string,
) => RecordOf<Declared>;

/**
 * Creates a class with the declared fields as observable properties. Add getters in a subclass. To change a
 * list or an object in a field, assign a new one.
 */
export function defineRecord<Declared extends Fields>(fields: Declared): RecordClass<Declared> {
  type Values = ValuesOf<Declared>;
  const names = Object.keys(fields) as (keyof Values & string)[];

  class Record implements RecordMethods<Values> {
    readonly recordId: string;
    readonly #values: Values;

    constructor(data: object = {}, recordId = uuid()) {
      this.recordId = recordId;
      const values = Object.fromEntries(
        names.map((name) => [name, convert(name, getOwnValue(data, name))]),
      );
      this.#values = observable(values, {}, { deep: false }) as Values;
    }

    get<Name extends keyof Values>(name: Name): Values[Name] {
      return this.#values[name];
    }

    set<Name extends keyof Values>(name: Name, value: Values[Name]): void {
      this.#values[name] = value;
    }

    merge(data: object): void {
      runInAction(() => {
        for (const name of names) {
          if (name in data) this.set(name, convert(name, getOwnValue(data, name)));
        }
      });
    }

    getSavedFields(): Partial<Values> {
      const saved: Partial<Values> = {};
      for (const name of names) if (fields[name]?.isSaved) saved[name] = this.#values[name];
      return saved;
    }
  }

  function convert<Name extends keyof Values & string>(name: Name, data: unknown): Values[Name] {
    return fields[name]?.convert(data) as Values[Name];
  }

  for (const name of names) {
    Object.defineProperty(Record.prototype, name, {
      get(this: Record) {
        return this.get(name);
      },
      set(this: Record, value: Values[typeof name]) {
        this.set(name, value);
      },
    });
  }
  return Record as unknown as RecordClass<Declared>;
}

function getOwnValue(data: object, name: string): unknown {
  return Object.hasOwn(data, name) ? (data as { [key: string]: unknown })[name] : undefined;
}
