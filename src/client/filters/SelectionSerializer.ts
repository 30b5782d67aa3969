import { isSameList } from "../../shared/core/isSameList.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter } from "../widgets/Filter.ts";
import { encodeSelectionText, selectionText } from "./selections.ts";

/** The selections in all filters of a dashboard, as text. */
interface SerializedSelections {
  readonly fields: RequestFields;
  /** For the browser's history, because browsers are slow to store long texts there. */
  readonly short: string;
}

/**
 * Writes the selections in a dashboard's filters as text. Returns the last text again if nothing has changed,
 * because writing thousands of members is slow.
 */
export class SelectionSerializer {
  #source: readonly unknown[] = [];
  #written: SerializedSelections = { fields: {}, short: "" };

  serialize(filters: readonly Filter[], features: Features): SerializedSelections {
    const before = this.#source;
    const source = [
      features.flags,
      ...filters.flatMap((filter) => Object.values(filter.toSaved())),
    ];
    if (isSameList(source, before)) return this.#written;
    this.#source = source;
    const text = selectionText(filters, features);
    const short = compressSelections(text);
    // Each answer creates new `Filter` objects, usually with the same selections.
    if (short === this.#written.short && features.flags === before[0]) return this.#written;
    this.#written = { fields: encodeSelectionText(text, features), short };
    return this.#written;
  }
}

/**
 * Texts that are repeated for each member, and the control character that replaces each of them. JSON never
 * contains these characters.
 */
const REPEATED = [
  ['"},{"value":"', "\u0001"],
  ['","name":"', "\u0002"],
] as const;

function compressSelections(text: string): string {
  return REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(part, sign), text);
}

/** Returns the request fields for a compressed text from the browser's history. */
export function decompressSelections(short: string, features: Features): RequestFields {
  const text = REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(sign, part), short);
  return encodeSelectionText(text, features);
}
