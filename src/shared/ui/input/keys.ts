import { FIELD_SELECTOR } from "../focus.ts";
import { ignoreClickOnRelease } from "./taps.ts";

/**
 * Keys that press a button only once while they are held. In elements that match the selector, they repeat,
 * for example to write several lines or spaces.
 */
const REPEAT_SELECTORS: Readonly<Record<string, string>> = {
  Enter: "textarea, [contenteditable]",
  " ": ":not([role$=grid])",
  Escape: ":not(*)",
};
/** Users who press a key sooner than this have not seen a new message yet. */
export const MIN_TIME_TO_NOTICE_MS = 600;
/** The code of a key that an input method has used itself. */
const INPUT_METHOD_KEY_CODE = 229;

/**
 * Ignores keys with effects that the user didn't intend, in all parts of the page that match the selector. A
 * held key presses a button only once, and never another one that has got the focus since. Keys that an input
 * method uses, for example to choose a Japanese word, only reach the field itself.
 */
export function ignoreStrayKeys(selector: string): void {
  let pressedTarget: EventTarget | undefined;
  const check = (event: KeyboardEvent) => {
    const [target] = event.composedPath();
    if (!event.repeat) pressedTarget = target;
    if (!(target instanceof HTMLElement) || !target.closest(selector)) return;
    // This listener hides the key from all elements around the field, but not from editors, which listen on
    // the field itself. Adding it again has no effect.
    if (isInputMethodKey(event)) target.addEventListener("keydown", stopInputMethodKey);
    const repeatSelector = REPEAT_SELECTORS[event.key];
    if (!event.repeat || !repeatSelector) return;
    if (target === pressedTarget && target.matches(repeatSelector)) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  addEventListener("keydown", check, true);
  ignoreKeysMeantForField(selector);
}

/**
 * If a message appears while the user is typing, ignores the next keys and taps, because they were meant for
 * the field.
 */
function ignoreKeysMeantForField(selector: string): void {
  /** The time of the last letter, and all elements around its field. */
  let lastTyped: { readonly around: readonly EventTarget[]; readonly at: number } | undefined;
  const isMeantForField = (event: Event) => {
    const { timeStamp: at } = event;
    const [target] = event.composedPath();
    const dialog = target instanceof Element && target.closest(`:is(${selector}) dialog`);
    if (!lastTyped || !dialog || lastTyped.around.includes(dialog)) return false;
    return at - lastTyped.at <= MIN_TIME_TO_NOTICE_MS;
  };
  const checkKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    const around = event.composedPath();
    const [field] = around;
    if (field instanceof Element && field.matches(FIELD_SELECTOR)) {
      // Phone keyboards don't say which letter was typed. They report all letters like keys of an input
      // method.
      lastTyped = key.length === 1 || isInputMethodKey(event) ? { around, at } : undefined;
      return;
    }
    if (!lastTyped || !isMeantForField(event)) return;
    lastTyped = { ...lastTyped, at };
    // Enter and Space belong to the typed text, so they must not press a button of the message. Other
    // listeners still get all keys, for example a grid in which the user is typing a number.
    if (key === "Enter" || key === " ") event.preventDefault();
  };
  const checkPress = (event: PointerEvent) => {
    // When the message appears, a phone's keyboard disappears, and the thumb hits the message instead. Such
    // taps are ignored for a moment. Mouse clicks always count.
    if (event.pointerType === "touch" && isMeantForField(event)) ignoreClickOnRelease();
    else lastTyped = undefined;
  };
  addEventListener("keydown", checkKey, true);
  addEventListener("pointerdown", checkPress, true);
}

function stopInputMethodKey(event: KeyboardEvent): void {
  if (isInputMethodKey(event)) event.stopPropagation();
}

/**
 * Whether an input method has used the key, for example in Japanese: Enter accepts a word, Escape cancels it,
 * and arrows choose one. `isComposing` doesn't say this. In Safari, it is false for such an Enter. With
 * on-screen keyboards, it is true for each word, although their Enter is meant for the page.
 */
export function isInputMethodKey({ keyCode }: Pick<KeyboardEvent, "keyCode">): boolean {
  return keyCode === INPUT_METHOD_KEY_CODE;
}
