import { isSameList } from "../../shared/core/isSameList.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter } from "../widgets/Filter.ts";
import { encodeSelectionText, selectionText } from "./selections.ts";

/** The choices in all filters of a dashboard, as text. */
interface SerializedSelections {
  readonly fields: RequestFields;
  /** A shorter text for the browser's history, because browsers are slow to store long texts there. */
  readonly short: string;
}

/**
 * Writes the choices in a dashboard's filters as text. Repeats this only after a change, because it is slow
 * for thousands of members.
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
    // Each answer contains new filter objects, but mostly with the same choices.
    if (short === this.#written.short && features.flags === before[0]) return this.#written;
    this.#written = { fields: encodeSelectionText(text, features), short };
    return this.#written;
  }
}

/**
 * Parts of the text that are repeated for each member, and a control character that replaces each of them.
 * JSON texts never contain these characters.
 */
const REPEATED = [
  ['"},{"value":"', "\u0001"],
  ['","name":"', "\u0002"],
] as const;

function compressSelections(text: string): string {
  return REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(part, sign), text);
}

/** Returns the fields for requests from the short text in the browser's history. */
export function decompressSelections(short: string, features: Features): RequestFields {
  const text = REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(sign, part), short);
  return encodeSelectionText(text, features);
}
