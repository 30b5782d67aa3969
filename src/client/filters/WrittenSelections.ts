import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter } from "../widgets/Filter.ts";
import { selectionFields } from "./selections.ts";

/**
 * What is selected in the filters of a dashboard, as its requests and its entry of the history carry
 * it. It is written anew only after a change: thousands of members take their time.
 */
export class WrittenSelections {
  #source: readonly unknown[] = [];
  #fields: RequestFields = {};

  write(filters: readonly Filter[], features: Features): RequestFields {
    const source = [
      features.flags,
      ...filters.flatMap((filter) => Object.values(filter.toSaved())),
    ];
    const isSame =
      source.length === this.#source.length &&
      source.every((value, index) => value === this.#source[index]);
    if (!isSame) {
      this.#source = source;
      this.#fields = selectionFields(filters, features);
    }
    return this.#fields;
  }
}
