/** Invisible characters that chat programs, address books and calculators add to copied text. */
const INVISIBLE_CHARACTERS = /[\u00ad\u061c\u200b\u200e\u200f\u202a-\u202e\u2060-\u206f\ufeff]/g;
/**
 * Accents, which users often leave out. In Japanese, Thai and Hindi, marks are vowels or change the letter,
 * so they are not included.
 */
const ACCENTS =
  /(?=\p{M})(?![\u3099\u309a])[\p{Script=Inherited}\p{Script=Arabic}\p{Script=Hebrew}]/gu;

/** Letters that Unicode normalisation doesn't split, with what users type instead. */
const LETTER_REPLACEMENTS: Readonly<Record<string, string>> = {
  ß: "ss",
  æ: "ae",
  œ: "oe",
  ø: "o",
  ł: "l",
  đ: "d",
  ı: "i",
  ς: "σ",
  // Persian and Arabic keyboards have different codes for yeh and kaf. In Egypt, yeh is typed without dots,
  // and heh in place of teh marbuta.
  "\u06cc": "\u064a",
  "\u0649": "\u064a",
  "\u06a9": "\u0643",
  "\u0629": "\u0647",
  // Tatweel and the zero-width non-joiner only change how a word looks.
  "\u0640": "",
  "\u200c": "",
};
const REPLACED_LETTERS = new RegExp(`[${Object.keys(LETTER_REPLACEMENTS).join("")}]`, "g");

/** The zeros of Arabic, Persian, Hindi, Bengali and Thai digits. */
const ZEROS = [0x660, 0x6f0, 0x966, 0x9e6, 0xe50];

export function removeInvisibleCharacters(text: string): string {
  return text.replace(INVISIBLE_CHARACTERS, "");
}

/** Replaces the digits of other scripts with 0 to 9. */
export function toAsciiDigits(text: string): string {
  return text.replace(/(?!\d)\p{Nd}/gu, (digit) => {
    const values = ZEROS.map((zero) => digit.charCodeAt(0) - zero);
    return String(values.find((value) => value >= 0 && value < 10) ?? digit);
  });
}

/**
 * Normalises a typed or pasted name or search. macOS separates accents from letters, web pages contain
 * non-breaking spaces, and phones add a space after each suggested word.
 */
export function normalizeInput(input: string): string {
  const text = removeInvisibleCharacters(input).replace(/\s/g, " ").normalize("NFC");
  return text.trim() || text;
}

/**
 * Normalises a new name. If it equals an existing name, returns it unchanged, because the user wants to
 * replace that entry.
 */
export function normalizeNewName(existingNames: readonly string[], input: string): string {
  return existingNames.includes(input) ? input : normalizeInput(input);
}

/**
 * Normalises a search. Removes a full stop at its end, because dictation adds one, and iPhones add one after
 * two spaces.
 */
export function normalizeSearchInput(input: string): string {
  const text = normalizeInput(input);
  return text.replace(/\s*[.。]$/, "") || text;
}

/**
 * Normalises a text for searching. Ignores case, accents, the width of letters, and the kind of quotes and
 * dashes. "½" becomes "1/2", and "ß" becomes "ss".
 */
export function normalizeForSearch(text: string): string {
  const letters = normalizeInput(text).normalize("NFKD").replace(ACCENTS, "").normalize("NFC");
  // Word processors and phones replace typed quotes and dashes: "Sales – North", 27”.
  const plain = letters
    .replace(/[‘’]/g, "'")
    .replace(/[“”„]|′′/g, '"')
    .replace(/[‐-―−]/g, "-")
    .replaceAll("⁄", "/")
    // Browsers show several spaces as one.
    .replace(/ +/g, " ")
    .toLowerCase();
  return toAsciiDigits(plain).replace(
    REPLACED_LETTERS,
    (letter) => LETTER_REPLACEMENTS[letter] ?? letter,
  );
}

let collator: Intl.Collator | undefined;

/** Sorts "É" next to "E", and 9 before 10. */
export function compareNames(one: string, other: string): number {
  // Created at the first call, because this takes browsers long. The sign-in page loads this file, but
  // doesn't sort names.
  collator ??= new Intl.Collator(undefined, { numeric: true });
  return collator.compare(one, other);
}

/** Returns a function that tells whether a text contains the searched words. */
export function makeSearchFilter(search: string): (text: string) => boolean {
  const normalizedSearch = normalizeForSearch(search);
  return (text) => normalizeForSearch(text).includes(normalizedSearch);
}
