import { compareStructural } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { ChangedFields, WidgetRecord } from "../host/hostPage.ts";

/**
 * A widget record whose `apply` returns only the fields with a new value. Fields that an answer leaves out
 * stay as they are.
 */
export class QuietRecord implements WidgetRecord {
  #values: JsonObject = {};

  constructor(values: JsonObject) {
    this.apply(values);
  }

  get(field: string): unknown {
    return this.#values[field];
  }

  getPath(path: string): unknown {
    return path.split(".").reduce<unknown>((found, name) => {
      return found instanceof QuietRecord ? found.get(name) : toObject(found)[name];
    }, this);
  }

  set(field: string, value: unknown): void {
    this.#values = { ...this.#values, [field]: value };
  }

  apply(answer: object): ChangedFields {
    const changed: Record<string, true | ChangedFields> = {};
    for (const [name, value] of Object.entries(answer)) {
      const before = this.get(name);
      if (name === "swapGrid" || name === "properties") {
        const own = new QuietRecord(
          before instanceof QuietRecord ? before.#values : toObject(before),
        );
        const fields = own.apply(toObject(value));
        if (Object.keys(fields).length === 0) continue;
        this.set(name, name === "swapGrid" ? own : own.#values);
        changed[name] = fields;
      } else if (!compareStructural(before, value)) {
        this.set(name, value);
        changed[name] = true;
      }
    }
    return changed;
  }
}
