import { isSameList } from "../../shared/core/isSameList.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { Filter } from "../widgets/Filter.ts";
import { encodeWritten, selectionText } from "./selections.ts";

/** What is selected in the filters of a dashboard. */
interface Written {
  /** As requests carry it. */
  readonly fields: RequestFields;
  /** As the history keeps it: browsers take long to write long texts there. */
  readonly short: string;
}

/** Writes selections anew only after a change: thousands of members take their time. */
export class WrittenSelections {
  #source: readonly unknown[] = [];
  #written: Written = { fields: {}, short: "" };

  write(filters: readonly Filter[], features: Features): Written {
    const before = this.#source;
    const source = [
      features.flags,
      ...filters.flatMap((filter) => Object.values(filter.toSaved())),
    ];
    if (isSameList(source, before)) return this.#written;
    this.#source = source;
    const text = selectionText(filters, features);
    const short = shorten(text);
    // Answers bring the filters anew, mostly with what was selected.
    if (short === this.#written.short && features.flags === before[0]) return this.#written;
    this.#written = { fields: encodeWritten(text, features), short };
    return this.#written;
  }
}

/** What the text repeats with each member, and for it a character that no JSON holds as it is. */
const REPEATED = [
  ['"},{"value":"', "\u0001"],
  ['","name":"', "\u0002"],
] as const;

function shorten(text: string): string {
  return REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(part, sign), text);
}

/** What requests carry, from what the history has kept. */
export function lengthenSelections(short: string, features: Features): RequestFields {
  const text = REPEATED.reduce((rest, [part, sign]) => rest.replaceAll(sign, part), short);
  return encodeWritten(text, features);
}
