import { startsWithTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";

/** Adds "Excluded - " before the names of members, unless the server has already added it. */
export function addExcludedLabel(names: string, texts: Texts): string {
  return names === "" || startsWithTranslationOf("EXCLUDED", names)
    ? names
    : `${texts.EXCLUDED} - ${names}`;
}
