import { describe, expect, onTestFinished, test, vi } from "vitest";
import { dateFormatsOf, formatDate, formatDateTime, formatDay, formatUtc } from "./dateFormats.ts";
import { isTranslationOf } from "./serverTexts.ts";
import { format, languageOptions, loadTexts } from "./texts.ts";

const english = await loadTexts("english");
const languages = languageOptions.map(({ value }) => value);

test.each(["German", "", "constructor"])("English is used if the language is %j", async (name) => {
  expect(await loadTexts(name)).toMatchObject(english);
  expect(dateFormatsOf(name)).toEqual(dateFormatsOf("english"));
});

describe("isTranslationOf", () => {
  // The client never shows the other texts that it recognises, so its language files don't contain them.
  const keys = [
    "MORE_MEMBERS",
    "NO_DATA_AVAILABLE",
    "IDS_MOD_EQUIV_NONE",
    "EXCLUDED",
    "WIDGET_TYPE_DATA",
    "AVERAGE_ABREV",
  ] as const;

  test.each(languages)("recognises the server's texts in %s", async (language) => {
    const texts = await loadTexts(language);
    expect(keys.filter((key) => !isTranslationOf(key, texts[key]))).toEqual([]);
  });

  test.each([undefined, null, "", "more", "MORE..."])("returns false for %j", (value) => {
    expect(isTranslationOf("MORE_MEMBERS", value)).toBe(false);
  });
});

test("all placeholders of a text are replaced, and the values are inserted unchanged", () => {
  expect(format("{0} - {1}", "Sales", 2020)).toBe("Sales - 2020");
  expect(format("{0}, {0}", "$& {1}", "x")).toBe("$& {1}, $& {1}");
});

test.each([
  ["english", "06/2020", "06/05/2020", "June 05, 2020 at 3:07 PM"],
  ["german", "2020/06", "2020/06/05", "5. June 2020 15:07:09"],
  ["spanish", "06/2020", "05/06/2020", "5 de June de 2020 15:07:09"],
  ["portuguese", "06/2020", "05/06/2020", "5 de June de 2020 15:07:09"],
  ["japanese", "2020/06", "2020/06/05", "05 June 2020 15:07"],
  ["chinese", "2020/06", "2020/06/05", "05 June 2020 15:07"],
  ["french", "06/2020", "05/06/2020", "5 June 2020 15:07:09"],
])("dates are written in the format of the language: %s", (language, month, day, comment) => {
  const date = new Date(2020, 5, 5, 15, 7, 9);
  const formats = dateFormatsOf(language);
  expect(formatDate(date, formats.yearMonth)).toBe(month);
  expect(formatDate(date, formats.yearMonthDay)).toBe(day);
  expect(formatDate(date, formats.commentFormat)).toBe(comment);
});

test("without a format, dates and times are written like those of the server", () => {
  expect(formatDay("2024-03-09", "m/d/Y")).toBe("03/09/2024");
  expect(formatDay("", "m/d/Y")).toBe("");
  expect(formatDateTime(new Date(2026, 11, 5, 8, 3))).toBe("5 Dec 2026 8:03");
});

test.each([
  [0, "12 AM"],
  [11, "11 AM"],
  [12, "12 PM"],
])("%i o'clock is written as %s", (hour, text) => {
  expect(formatDate(new Date(2020, 0, 1, hour), "g A")).toBe(text);
});

test("UTC times include the hour that local time skips for daylight saving", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(formatUtc(new Date("2026-03-29T02:30:00Z"), "M j G:i")).toBe("Mar 29 2:30");
  expect(formatDate(new Date(2026, 2, 29, 3, 30), "M j G:i")).toBe("Mar 29 3:30");
});
