import { type HandPage, pause } from "./HandPage.ts";
import { isWordUnfinished, readFocusedField, watchUnfinishedWord } from "./inPage.ts";

type Page = Pick<HandPage<never>, "send" | "run">;

/** The codes that browsers send with the names of keys. Those of letters and digits are calculated. */
const CODES: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  " ": 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  F2: 113,
};
const MODIFIERS: Readonly<Record<string, number>> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };
/** If a phone's keyboard has handled a key itself, pages get this name and code instead of the key's own. */
const HANDLED_KEY = { key: "Unidentified", windowsVirtualKeyCode: 229 };
const KEY_MS = 30;
const FIRST_REPEAT_MS = 250;
const REPEAT_MS = 33;

export class DesktopKeyboard {
  readonly #page: Page;

  constructor(page: Page) {
    this.#page = page;
  }

  async type(text: string): Promise<void> {
    for (const letter of text) await this.press(letter);
  }

  async press(key: string): Promise<void> {
    await this.#send("keyDown", key);
    await pause(KEY_MS);
    await this.#send("keyUp", key);
  }

  async hold(key: string, ms: number): Promise<void> {
    await this.#send("keyDown", key);
    await pause(FIRST_REPEAT_MS);
    for (let held = FIRST_REPEAT_MS; held < ms; held += REPEAT_MS) {
      await this.#send("keyDown", key, { autoRepeat: true });
      await pause(REPEAT_MS);
    }
    await this.#send("keyUp", key);
  }

  async paste(): Promise<void> {
    await this.#send("keyDown", "Control+v", { commands: ["paste"] });
    await this.#send("keyUp", "Control+v");
  }

  async #send(type: "keyDown" | "keyUp", keys: string, more: object = {}): Promise<void> {
    const [key = "", ...held] = keys.split(/(?<=.)\+/).toReversed();
    const modifiers = held.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0);
    const text = key === "Enter" ? "\r" : key;
    const isWritten = type === "keyDown" && text.length === 1 && !held.length;
    const windowsVirtualKeyCode =
      CODES[key] ?? (/^\w$/.test(key) ? key.toUpperCase().charCodeAt(0) : 0);
    await this.#page.send("Input.dispatchKeyEvent", {
      type,
      key,
      modifiers,
      windowsVirtualKeyCode,
      ...(isWritten && { text }),
      ...more,
    });
  }
}

/** Simulates a phone's keyboard. It writes whole words, and can still change the last one. */
export class ScreenKeyboard {
  readonly #page: Page;
  readonly #keys: DesktopKeyboard;
  readonly #randomBelow: (limit: number) => number;
  #unfinishedWord = "";

  constructor(page: Page, keys: DesktopKeyboard, randomBelow: (limit: number) => number) {
    this.#page = page;
    this.#keys = keys;
    this.#randomBelow = randomBelow;
  }

  /**
   * Leaves the last word unfinished, or completes it with a space, as after a tap on a suggestion. This is
   * random.
   */
  async type(text: string): Promise<void> {
    await this.#finishWord();
    const { hasSuggestions, hasSpellcheck } = await this.#page.run(readFocusedField, undefined);
    if (!hasSuggestions) {
      for (const letter of text) await this.#pressUnnamedKey(() => this.#insertText(letter));
      return;
    }
    const words = (hasSpellcheck ? curlQuotes(text) : text).split(" ");
    for (const [index, word] of words.entries()) {
      await this.#typeUnfinished(word);
      const isCompleted = index < words.length - 1 || this.#randomBelow(2) === 0;
      if (isCompleted) await this.#insertText(`${word} `);
      else await this.#leaveUnfinished(word);
    }
  }

  /**
   * In fields with one line, Enter is pressed while the last word is still unfinished. Other keys finish the
   * word first.
   */
  async press(key: string): Promise<void> {
    const { isMultiline } = await this.#page.run(readFocusedField, undefined);
    if (key !== "Enter" || isMultiline) await this.#finishWord();
    await this.#keys.press(key);
    await this.#finishWord();
  }

  async #typeUnfinished(word: string): Promise<void> {
    for (let end = 1; end <= word.length; end += 1) {
      const caret = { selectionStart: end, selectionEnd: end };
      await this.#pressUnnamedKey(() =>
        this.#page.send("Input.imeSetComposition", { text: word.slice(0, end), ...caret }),
      );
    }
  }

  /** Presses a key without telling the page which one. */
  async #pressUnnamedKey(write: () => Promise<unknown>): Promise<void> {
    await this.#page.send("Input.dispatchKeyEvent", {
      type: "rawKeyDown",
      ...HANDLED_KEY,
    });
    await write();
    await pause(KEY_MS);
    await this.#page.send("Input.dispatchKeyEvent", { type: "keyUp", ...HANDLED_KEY });
  }

  async #leaveUnfinished(word: string): Promise<void> {
    this.#unfinishedWord = word;
    await this.#page.run(watchUnfinishedWord, undefined);
  }

  async #finishWord(): Promise<void> {
    const word = this.#unfinishedWord;
    this.#unfinishedWord = "";
    if (word && (await this.#page.run(isWordUnfinished, word))) await this.#insertText(word);
  }

  /** Replaces the unfinished word, if there is one. */
  async #insertText(text: string): Promise<void> {
    await this.#page.send("Input.insertText", { text });
  }
}

function curlQuotes(text: string): string {
  return text
    .replaceAll("'", "’")
    .replace(/(^|\s)"/g, "$1“")
    .replaceAll('"', "”");
}
