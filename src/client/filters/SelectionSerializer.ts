import { areShallowEqual } from "../../shared/core/areShallowEqual.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter } from "../widgets/Filter.ts";
import { selectionTextToFields, serializeSelections } from "./selections.ts";

/** The selections in all filters of a dashboard, as text. */
interface SerializedSelections {
  readonly fields: RequestFields;
  /** A shorter form for the browser's history, because browsers are slow to store long texts there. */
  readonly compressedText: string;
}

/**
 * Writes the selections in a dashboard's filters as text. Returns the last text again if nothing has changed,
 * because writing thousands of members is slow.
 */
export class SelectionSerializer {
  #lastSource: readonly unknown[] = [];
  #lastResult: SerializedSelections = { fields: {}, compressedText: "" };

  serialize(filters: readonly Filter[], features: Features): SerializedSelections {
    const before = this.#lastSource;
    const source = [
      features.flags,
      ...filters.flatMap((filter) => Object.values(filter.getSavedFields())),
    ];
    if (areShallowEqual(source, before)) return this.#lastResult;
    this.#lastSource = source;
    const text = serializeSelections(filters, features);
    const compressedText = compressSelections(text);
    // Each answer creates new `Filter` objects, but usually with the same selections. Then return the same
    // result.
    if (compressedText === this.#lastResult.compressedText && features.flags === before[0])
      return this.#lastResult;
    this.#lastResult = { fields: selectionTextToFields(text, features), compressedText };
    return this.#lastResult;
  }
}

/**
 * Texts that are repeated for each member, and the control character that replaces each of them. JSON never
 * contains these characters.
 */
const REPEATED_PARTS = [
  ['"},{"value":"', "\u0001"],
  ['","name":"', "\u0002"],
] as const;

function compressSelections(text: string): string {
  return REPEATED_PARTS.reduce((rest, [part, character]) => rest.replaceAll(part, character), text);
}

/** Returns the request fields for a compressed text from the browser's history. */
export function decompressSelections(compressedText: string, features: Features): RequestFields {
  const text = REPEATED_PARTS.reduce(
    (rest, [part, character]) => rest.replaceAll(character, part),
    compressedText,
  );
  return selectionTextToFields(text, features);
}
