import { english, type TextKey } from "./english.ts";
import { untranslated } from "./untranslated.ts";

/** All texts of the user interface, in one language. */
export type Texts = Readonly<Record<TextKey | keyof typeof untranslated, string>>;

/** In the order of the list on the screen. */
export const languageOptions = [
  { text: "English", value: "english" },
  { text: "Deutsch", value: "german" },
  { text: "Español", value: "spanish" },
  { text: "Português", value: "portuguese" },
  { text: "日本語", value: "japanese" },
  { text: "中文", value: "chinese" },
  { text: "Français", value: "french" },
] as const;

export type Language = (typeof languageOptions)[number]["value"];

/** The language codes for browsers, for example for the `lang` attribute. */
export const languageTags: Readonly<Record<Language, string>> = {
  english: "en",
  german: "de",
  spanish: "es",
  portuguese: "pt",
  japanese: "ja",
  chinese: "zh",
  french: "fr",
};

const loaders: Readonly<Record<Language, () => Promise<Record<TextKey, string>>>> = {
  // Loaded with the code, not separately. Most users start in English, and see the first page sooner without
  // another request.
  english: async () => english,
  german: async () => (await import("./german.ts")).german,
  spanish: async () => (await import("./spanish.ts")).spanish,
  portuguese: async () => (await import("./portuguese.ts")).portuguese,
  japanese: async () => (await import("./japanese.ts")).japanese,
  chinese: async () => (await import("./chinese.ts")).chinese,
  french: async () => (await import("./french.ts")).french,
};

/** Returns English if the client doesn't support the stored or configured language. */
export function toSupportedLanguage(name: string): Language {
  return languageOptions.find(({ value }) => value === name)?.value ?? "english";
}

export async function loadTexts(language: string): Promise<Texts> {
  return { ...untranslated, ...(await loaders[toSupportedLanguage(language)]()) };
}

/** Replaces the placeholders {0}, {1} … by these values. */
export function format(text: string, ...values: (string | number)[]): string {
  return text.replace(/\{(\d+)\}/g, (placeholder, index) =>
    String(values[Number(index)] ?? placeholder),
  );
}
