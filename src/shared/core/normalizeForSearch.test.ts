import { expect, test } from "vitest";
import { makeSearchFilter } from "./normalizeForSearch.ts";

test.each([
  ["cafe l'orange", "Café L’Orange"],
  ["sales - north", "Sales – North"],
  ["t\u2011shirt", "T-Shirt"],
  ['27" "pro"', "TV 27″ “Pro”"],
  ["ﾊﾞｽ", "バス用品"],
  ["ハ\u3099ス", "バス用品"],
  ["Ｔシャツ", "Tシャツ (綿)"],
  ["パン", "ﾊﾟﾝ"],
  ["strasse 1/2", "Hauptstraße ½"],
  ["كتاب", "كِتَاب"],
  // Typed on Persian and Egyptian keyboards, or without special characters.
  ["علی", "علي"],
  ["کتابخانه", "كتاب\u200cخانه"],
  ["القاهره", "القاهرة"],
  ["محمد", "محمـــد"],
  ["فرع ٢", "فرع 2"],
  ["2024", "बजट २०२४"],
  ["net sales", "Net  Sales"],
  ["plan\u00a0 reached", "Plan reached"],
  ["ΜΕΣ", "Μεσολόγγι"],
  ["lodz", "Łódź"],
  ["tromso", "Tromsø"],
  // In Turkish, the lower case of "I" is "ı", and that of "İ" is "i".
  ["ısparta", "Isparta"],
  ["izmir", "İzmir"],
])("a search for %j finds %j", (typed, text) => {
  expect(makeSearchFilter(typed)(text)).toBe(true);
});

test.each([
  ["ハス", "バス用品"],
  ["パン", "バン"],
  ["ปี", "ปู"],
  ["कि", "कुल"],
])("a search for %j doesn't find %j, because the marks are not accents", (typed, text) => {
  expect(makeSearchFilter(typed)(text)).toBe(false);
});
