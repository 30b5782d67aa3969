import { withoutNulls } from "../../shared/core/json.ts";
import { writePlain } from "../../shared/core/numbers.ts";
import { languageTags } from "../../shared/text/texts.ts";
import { type EmbeddedTexts, loadEmbeddedTexts } from "./embeddedTexts.ts";

declare global {
  /** The web viewer's table of texts, in the user's language. Ours fill its gaps. */
  var RESOURCES: Readonly<Record<string, string>> | undefined;
}

/** The language that the page says it is in. */
export function readPageLanguage(): string {
  const [tag = ""] = document.documentElement.lang.toLowerCase().split("-");
  return Object.entries(languageTags).find(([, known]) => known === tag)?.[0] ?? "english";
}

let loading: Promise<EmbeddedTexts> | undefined;

/** The page's texts in its own words, and in ours where it has none. */
export function loadPageTexts(): Promise<EmbeddedTexts> {
  loading ??= fillGaps();
  return loading;
}

async function fillGaps(): Promise<EmbeddedTexts> {
  const inEnglish = () => loadEmbeddedTexts("english");
  // A page without a line is better off in English than without a word.
  const texts = await loadEmbeddedTexts(readPageLanguage()).catch(inEnglish);
  const filled = { ...texts, ...withoutNulls(globalThis.RESOURCES ?? askForTexts(texts)) };
  globalThis.RESOURCES = filled;
  return filled;
}

/** Pages without the table may have a service that knows the texts one by one. */
function askForTexts(texts: object): Readonly<Record<string, string | null>> {
  const service = globalThis.orvane?.util?.Locale;
  if (!service?.getResource) return {};
  return Object.fromEntries(
    Object.keys(texts).map((key) => [key, service.getResource?.(key) || null]),
  );
}

/** For code that no view stands around. A text that nobody has is empty. */
export function getResourceText(key: string): string {
  return globalThis.RESOURCES?.[key] ?? "";
}

/** What parts whole numbers from their decimals on this page. */
export function getDecimalSign(): string {
  return getResourceText("NUMBER_DECIMAL_SEPARATOR") || ".";
}

/** A number that nobody has written yet. With another sign, 1.234 would be more than a thousand. */
export function writeNumber(value: number, decimalSign = getDecimalSign()): string {
  return writePlain(value).replace(".", decimalSign);
}
