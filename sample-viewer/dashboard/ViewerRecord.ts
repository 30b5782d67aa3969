import { compareStructural, makeObservable, observableRef } from "mobx";
import type { ChangedFields, WidgetRecord } from "../../src/embedded/host/hostPage.ts";
import { isObject } from "../../src/shared/core/json.ts";

type Values = Readonly<Record<string, unknown>>;
type Listener = (changed: ChangedFields) => void;

/** The grid's fields are compared one by one. If any of them changes, the grid becomes a new object. */
const GRID = "swapGrid";
/** Answers may contain only some of the properties. The others stay unchanged. */
const PROPERTIES = "properties";

/**
 * The fields of a dashboard or a widget, as the server has sent them. Fields that an answer leaves out or
 * repeats remain the same objects, so that views only redraw what has changed.
 */
export class ViewerRecord implements WidgetRecord {
  /** All fields. A change creates a new object. */
  values: Values = {};
  readonly #listeners = new Set<Listener>();

  constructor(values: Values) {
    makeObservable(this, { values: observableRef });
    this.apply(values);
  }

  get(field: string): unknown {
    return this.values[field];
  }

  getPath(path: string): unknown {
    return path.split(".").reduce<unknown>((found, name) => {
      if (found instanceof ViewerRecord) return found.get(name);
      return typeof found === "object" && found !== null ? Reflect.get(found, name) : undefined;
    }, this);
  }

  getProperties(): unknown {
    return this.get(PROPERTIES);
  }

  set(field: string, value: unknown): void {
    this.values = { ...this.values, [field]: value };
  }

  apply(answer: object): ChangedFields {
    const values: Record<string, unknown> = { ...this.values };
    const changed: Record<string, true | ChangedFields> = {};
    for (const [name, value] of Object.entries(answer)) {
      // An answer about the whole widget has a type. Only such an answer contains the whole grid.
      const isFullAnswer = "type" in answer;
      const change =
        value === undefined ? undefined : findChange(name, this.values[name], value, isFullAnswer);
      if (!change) continue;
      values[name] = change.value;
      changed[name] = change.changed;
    }
    if (Object.keys(changed).length > 0) this.values = values;
    for (const listener of [...this.#listeners]) listener(changed);
    return changed;
  }

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
}

interface Change {
  readonly value: unknown;
  readonly changed: true | ChangedFields;
}

/** Returns undefined if nothing has changed. */
function findChange(
  name: string,
  before: unknown,
  newValue: unknown,
  isFullAnswer: boolean,
): Change | undefined {
  if (name === GRID && isObject(newValue)) return findGridChange(before, newValue, isFullAnswer);
  if (name === PROPERTIES && isObject(newValue)) {
    const own = isObject(before) ? before : {};
    const { value, changed } = mergeFields(own, newValue);
    return changed && { value, changed };
  }
  return compareStructural(before, newValue) ? undefined : { value: newValue, changed: true };
}

/** If the answer contains the whole grid, fields that it lacks are removed. */
function findGridChange(
  before: unknown,
  newFields: Values,
  isFullAnswer: boolean,
): Change | undefined {
  const currentFields = before instanceof ViewerRecord ? before.values : {};
  const isRemoved = (name: string) => isFullAnswer && newFields[name] === undefined;
  const removed = Object.keys(currentFields).filter(isRemoved);
  const { value, changed } = mergeFields(currentFields, newFields);
  if (!changed && removed.length === 0) return undefined;
  const remaining = Object.entries(value).filter(([name]) => !removed.includes(name));
  return {
    value: new ViewerRecord(Object.fromEntries(remaining)),
    changed: { ...changed, ...Object.fromEntries(removed.map((name) => [name, true as const])) },
  };
}

function mergeFields(
  currentFields: Values,
  newFields: Values,
): { value: Values; changed: ChangedFields | undefined } {
  const changes = Object.entries(newFields).filter(
    ([name, value]) => value !== undefined && !compareStructural(currentFields[name], value),
  );
  if (changes.length === 0) return { value: currentFields, changed: undefined };
  return {
    value: { ...currentFields, ...Object.fromEntries(changes) },
    changed: Object.fromEntries(changes.map(([name]) => [name, true as const])),
  };
}
