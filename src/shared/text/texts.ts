import { english, type TextKey } from "./english.ts";
import { untranslated } from "./untranslated.ts";

/** Everything the interface says, in one language. */
export type Texts = Readonly<Record<TextKey | keyof typeof untranslated, string>>;

/** The languages in the order in which the user chooses among them. */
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

/** By which pages say what language they are in. */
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
  // Most begin with it, and one thing less to fetch brings their first page sooner.
  english: async () => english,
  german: async () => (await import("./german.ts")).german,
  spanish: async () => (await import("./spanish.ts")).spanish,
  portuguese: async () => (await import("./portuguese.ts")).portuguese,
  japanese: async () => (await import("./japanese.ts")).japanese,
  chinese: async () => (await import("./chinese.ts")).chinese,
  french: async () => (await import("./french.ts")).french,
};

/** The language of a stored or configured name; one that the client does not speak gives English. */
export function languageOf(name: string): Language {
  return languageOptions.find(({ value }) => value === name)?.value ?? "english";
}

/** Loads the texts of one language only. */
export async function loadTexts(language: string): Promise<Texts> {
  return { ...untranslated, ...(await loaders[languageOf(language)]()) };
}

/** Fills the places {0}, {1} … of a text. */
export function format(text: string, ...values: (string | number)[]): string {
  return text.replace(/\{(\d+)\}/g, (place, index) => String(values[Number(index)] ?? place));
}
