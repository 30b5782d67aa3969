import { beginsWithTextOf } from "../../shared/text/comparedTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";

/** Says of the names of members that these are left out, unless the server's text does so itself. */
export function markExcluded(names: string, texts: Texts): string {
  return names === "" || beginsWithTextOf("EXCLUDED", names)
    ? names
    : `${texts.EXCLUDED} - ${names}`;
}
