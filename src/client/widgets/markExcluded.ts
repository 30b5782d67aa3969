import { startsWithTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";

/** Marks the names of members as excluded, unless the server's text already does. */
export function markExcluded(names: string, texts: Texts): string {
  return names === "" || startsWithTranslationOf("EXCLUDED", names)
    ? names
    : `${texts.EXCLUDED} - ${names}`;
}
