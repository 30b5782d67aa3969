import { type EmbeddedTexts, loadEmbeddedTexts } from "./embeddedTexts.ts";

declare global {
  /** The web viewer's table of texts, in the user's language. Ours fill its gaps. */
  var RESOURCES: Readonly<Record<string, string>> | undefined;
}

const LANGUAGES: Readonly<Record<string, string>> = {
  de: "german",
  es: "spanish",
  fr: "french",
  ja: "japanese",
  pt: "portuguese",
  zh: "chinese",
};

/** The language that the page says it is in. */
export function readPageLanguage(): string {
  const [language = ""] = document.documentElement.lang.toLowerCase().split("-");
  return LANGUAGES[language] ?? "english";
}

/** The page's texts in its own words, and in ours where it has none. */
export async function loadPageTexts(): Promise<EmbeddedTexts> {
  const texts = await loadEmbeddedTexts(readPageLanguage());
  globalThis.RESOURCES = { ...texts, ...globalThis.RESOURCES };
  return globalThis.RESOURCES as EmbeddedTexts;
}

/** For code that no view stands around. A text that nobody has is empty. */
export function getResourceText(key: string): string {
  return globalThis.RESOURCES?.[key] ?? "";
}
