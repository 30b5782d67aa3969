/** Nobody sees them. Chats, address books and calculators put them around what is copied there. */
const UNSEEN = /[\u00ad\u061c\u200b\u200e\u200f\u202a-\u202e\u2060-\u206f\ufeff]/g;
/** Marks that people leave out. In Japanese, Thai or Hindi, marks make another letter, or are the vowels. */
const ACCENTS =
  /(?=\p{M})(?![\u3099\u309a])[\p{Script=Inherited}\p{Script=Arabic}\p{Script=Hebrew}]/gu;

/** Letters that are no others with an accent, as keyboards without them have them. */
const FOREIGN_LETTERS: Readonly<Record<string, string>> = {
  ß: "ss",
  æ: "ae",
  œ: "oe",
  ø: "o",
  ł: "l",
  đ: "d",
  ı: "i",
  ς: "σ",
  // Persian and Arabic keyboards have a yeh and a kaf each, and Egyptians write yeh without its dots, and heh
  // for teh marbuta.
  "\u06cc": "\u064a",
  "\u0649": "\u064a",
  "\u06a9": "\u0643",
  "\u0629": "\u0647",
  // They only stretch a word, or keep two of its letters apart.
  "\u0640": "",
  "\u200c": "",
};
const FOREIGN = new RegExp(`[${Object.keys(FOREIGN_LETTERS).join("")}]`, "g");

/** Arabic, Persian, Hindi, Bengali and Thai keyboards have digits of their own. They begin here. */
const ZEROS = [0x660, 0x6f0, 0x966, 0x9e6, 0xe50];

export function withoutUnseen(text: string): string {
  return text.replace(UNSEEN, "");
}

/** With the digits that programs know, whatever the keyboard. */
export function withPlainDigits(text: string): string {
  return text.replace(/(?!\d)\p{Nd}/gu, (digit) => {
    const values = ZEROS.map((zero) => digit.charCodeAt(0) - zero);
    return String(values.find((value) => value >= 0 && value < 10) ?? digit);
  });
}

/**
 * A name or a search as whoever has typed or pasted it means it. Macs part accents from their letters, pages
 * hold words together by blanks of their own, and phones put one behind each word that they offer.
 */
export function asMeant(typed: string): string {
  const text = withoutUnseen(typed).replace(/\s/g, " ").normalize("NFC");
  return text.trim() || text;
}

/** A name to save under. What is there already is replaced under the very name that it has. */
export function asMeantAmong(names: readonly string[], typed: string): string {
  return names.includes(typed) ? typed : asMeant(typed);
}

/**
 * A search as whoever has typed, pasted or said it means it. Dictation ends what it writes with a full stop,
 * and so do iPhones after two blanks.
 */
export function asSearched(typed: string): string {
  const text = asMeant(typed);
  return text.replace(/\s*[.。]$/, "") || text;
}

/**
 * A text as lists compare it with what is typed, whatever the capitals, accents, quotes and dashes of both, and
 * the width of their letters. "½" is "1/2", and "ß" is "ss".
 */
export function fold(text: string): string {
  const letters = asMeant(text).normalize("NFKD").replace(ACCENTS, "").normalize("NFC");
  // Word processors and phones write others than keyboards have: "Sales – North", 27”.
  const plain = letters
    .replace(/[‘’]/g, "'")
    .replace(/[“”„]|′′/g, '"')
    .replace(/[‐-―−]/g, "-")
    .replaceAll("⁄", "/")
    // Pages show several blanks as one.
    .replace(/ +/g, " ")
    .toLowerCase();
  return withPlainDigits(plain).replace(FOREIGN, (letter) => FOREIGN_LETTERS[letter] ?? letter);
}

let order: Intl.Collator | undefined;

/** The order in which people look for names: "É" stands near "E", and 9 before 10. */
export function compareNames(one: string, other: string): number {
  // It takes a browser longer to make than all else here, and the sign-in page loads this file.
  order ??= new Intl.Collator(undefined, { numeric: true });
  return order.compare(one, other);
}

/** Tells which texts have what was searched for in them. */
export function searchFor(typed: string): (text: string) => boolean {
  const wanted = fold(typed);
  return (text) => fold(text).includes(wanted);
}
