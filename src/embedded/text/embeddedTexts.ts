import {
  type Language,
  loadTexts,
  type Texts,
  toSupportedLanguage,
} from "../../shared/text/texts.ts";
import { english, type TextKey } from "./english.ts";

/** All texts of the embedded views in one language: their own ones, and those that both products share. */
export type EmbeddedTexts = Texts & Readonly<Record<TextKey, string>>;

const loaders: Readonly<Record<Language, () => Promise<Record<TextKey, string>>>> = {
  english: async () => english,
  german: async () => (await import("./german.ts")).german,
  spanish: async () => (await import("./spanish.ts")).spanish,
  portuguese: async () => (await import("./portuguese.ts")).portuguese,
  japanese: async () => (await import("./japanese.ts")).japanese,
  chinese: async () => (await import("./chinese.ts")).chinese,
  french: async () => (await import("./french.ts")).french,
};

/** Only loads the texts of this language, or the English ones if it is unknown. */
export async function loadEmbeddedTexts(language: string): Promise<EmbeddedTexts> {
  const [shared, own] = await Promise.all([
    loadTexts(language),
    loaders[toSupportedLanguage(language)](),
  ]);
  return { ...shared, ...own };
}
