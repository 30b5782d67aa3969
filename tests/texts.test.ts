import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { loadEmbeddedTexts } from "../src/embedded/text/embeddedTexts.ts";
import { english as embeddedEnglish } from "../src/embedded/text/english.ts";
import { languageOptions, loadTexts } from "../src/shared/text/texts.ts";

const SOURCE = resolve(import.meta.dirname, "../src");
// Contains the shared texts, too.
const english = await loadEmbeddedTexts("english");
const languages = languageOptions.map(({ value }) => value);

/**
 * Returns what must be the same in all languages: the placeholders, such as `{0}`, and the spaces at both
 * ends.
 */
function readUntranslatedParts(text: string) {
  return {
    places: (text.match(/\{\d+\}/g) ?? []).sort(),
    start: /^\s*/.exec(text)?.[0],
    end: /\s*$/.exec(text)?.[0],
  };
}

test.each(languages)(
  "%s texts have no markup, and the same placeholders and outer spaces as the English ones",
  async (language) => {
    const texts = new Map(Object.entries(await loadEmbeddedTexts(language)));
    const faults = Object.entries(english).filter(([key, original]) => {
      const text = texts.get(key) ?? "";
      const sameFrame =
        JSON.stringify(readUntranslatedParts(text)) ===
        JSON.stringify(readUntranslatedParts(original));
      return !sameFrame || text.trim() === "" || /[<>&]/.test(text);
    });
    expect(faults).toEqual([]);
  },
);

/**
 * Returns all names in the code of these folders. Texts in `isTextOf` don't count, because the user never
 * sees them: they are compared with texts from the server.
 */
function listNamesIn(folders: RegExp): ReadonlySet<string> {
  const code = readdirSync(SOURCE, { recursive: true, encoding: "utf8" })
    .filter((file) => folders.test(file))
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
    .map((file) => readFileSync(join(SOURCE, file), "utf8").replace(/isTextOf\("\w+"/g, ""));
  return new Set(code.join("\n").match(/\w+/g));
}

test("the phone client shows all of its texts somewhere", async () => {
  const names = listNamesIn(/^(client|shared\/(?!text\/))/);
  expect(Object.keys(await loadTexts("english")).filter((key) => !names.has(key))).toEqual([]);
});

test("the embedded views show all of their own texts somewhere", () => {
  const names = listNamesIn(/^embedded\/(?!text\/)/);
  const own = Object.keys(embeddedEnglish);
  expect(own.filter((key) => !names.has(key))).toEqual([]);
});

test("no text of the embedded views is also a shared one", async () => {
  const shared = await loadTexts("english");
  const own = Object.keys(embeddedEnglish);
  expect(own.filter((key) => key in shared)).toEqual([]);
});
