import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import type { Option } from "./Select.tsx";

/** Converts a table of values and their text keys to options, in the same order. */
export function toOptions<Value extends string>(
  texts: EmbeddedTexts,
  choices: Readonly<Record<Value, keyof EmbeddedTexts>>,
): readonly Option<Value>[] {
  const values = Object.keys(choices) as Value[];
  return values.map((value) => ({ value, label: texts[choices[value]] }));
}
