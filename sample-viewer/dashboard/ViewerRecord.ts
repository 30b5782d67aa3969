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
    for (const [name, given] of Object.entries(answer)) {
      // An answer about the whole widget has a type. Only such an answer contains the whole grid.
      const isWhole = "type" in answer;
      const change =
        given === undefined ? undefined : compare(name, this.values[name], given, isWhole);
      if (!change) continue;
      values[name] = change.value;
      changed[name] = change.changed;
    }
    if (Object.keys(changed).length > 0) this.values = values;
    for (const listener of [...this.#listeners]) listener(changed);
    return changed;
  }

  onApply(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
}

interface Change {
  readonly value: unknown;
  readonly changed: true | ChangedFields;
}

/** Returns undefined if nothing has changed. */
function compare(
  name: string,
  before: unknown,
  given: unknown,
  isWhole: boolean,
): Change | undefined {
  if (name === GRID && isObject(given)) return compareGrids(before, given, isWhole);
  if (name === PROPERTIES && isObject(given)) {
    const own = isObject(before) ? before : {};
    const { value, changed } = merge(own, given);
    return changed && { value, changed };
  }
  return compareStructural(before, given) ? undefined : { value: given, changed: true };
}

/** If the answer contains the whole grid, fields that it lacks are removed. */
function compareGrids(before: unknown, given: Values, isWhole: boolean): Change | undefined {
  const own = before instanceof ViewerRecord ? before.values : {};
  const isGone = (name: string) => isWhole && given[name] === undefined;
  const gone = Object.keys(own).filter(isGone);
  const { value, changed } = merge(own, given);
  if (!changed && gone.length === 0) return undefined;
  const left = Object.entries(value).filter(([name]) => !gone.includes(name));
  return {
    value: new ViewerRecord(Object.fromEntries(left)),
    changed: { ...changed, ...Object.fromEntries(gone.map((name) => [name, true as const])) },
  };
}

function merge(own: Values, given: Values): { value: Values; changed: ChangedFields | undefined } {
  const changes = Object.entries(given).filter(
    ([name, value]) => value !== undefined && !compareStructural(own[name], value),
  );
  if (changes.length === 0) return { value: own, changed: undefined };
  return {
    value: { ...own, ...Object.fromEntries(changes) },
    changed: Object.fromEntries(changes.map(([name]) => [name, true as const])),
  };
}
