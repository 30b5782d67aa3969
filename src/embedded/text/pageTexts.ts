import { withoutNulls } from "../../shared/core/json.ts";
import { toDecimalString } from "../../shared/core/numbers.ts";
import { languageTags } from "../../shared/text/texts.ts";
import { type EmbeddedTexts, loadEmbeddedTexts } from "./embeddedTexts.ts";

declare global {
  /** The host page's own texts, in the user's language. `loadPageTexts` adds ours for all missing keys. */
  var RESOURCES: Readonly<Record<string, string>> | undefined;
}

export function readPageLanguage(): string {
  const [tag = ""] = document.documentElement.lang.toLowerCase().split("-");
  return Object.entries(languageTags).find(([, known]) => known === tag)?.[0] ?? "english";
}

let loading: Promise<EmbeddedTexts> | undefined;

/** Returns the host page's own texts, and ours for all missing keys. */
export function loadPageTexts(): Promise<EmbeddedTexts> {
  loading ??= mergePageTexts();
  return loading;
}

async function mergePageTexts(): Promise<EmbeddedTexts> {
  const inEnglish = () => loadEmbeddedTexts("english");
  // If the texts can't be loaded, use the English ones.
  const texts = await loadEmbeddedTexts(readPageLanguage()).catch(inEnglish);
  const filled = { ...texts, ...withoutNulls(globalThis.RESOURCES ?? readTextsFromService(texts)) };
  globalThis.RESOURCES = filled;
  return filled;
}

/** Some pages have no table of texts, but a function that returns a single text. */
function readTextsFromService(texts: object): Readonly<Record<string, string | null>> {
  const service = globalThis.orvane?.util?.Locale;
  if (!service?.getResource) return {};
  return Object.fromEntries(
    Object.keys(texts).map((key) => [key, service.getResource?.(key) || null]),
  );
}

/** Returns a text for code outside of views, or an empty one if the key is unknown. */
export function getResourceText(key: string): string {
  return globalThis.RESOURCES?.[key] ?? "";
}

export function getDecimalSeparator(): string {
  return getResourceText("NUMBER_DECIMAL_SEPARATOR") || ".";
}

/**
 * Writes a number with the decimal separator of this page. With another one, users could read 1.234 as more
 * than a thousand.
 */
export function formatNumber(value: number, decimalSign = getDecimalSeparator()): string {
  return toDecimalString(value).replace(".", decimalSign);
}
