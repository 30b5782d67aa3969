import { FIELDS } from "../focus.ts";
import { ignoreRelease } from "./taps.ts";

/** What a held key presses once, and where it goes on instead: to write lines or blanks, or to scroll. */
const PRESSING: Readonly<Record<string, string>> = {
  Enter: "textarea, [contenteditable]",
  " ": ":not([role$=grid])",
  Escape: ":not(*)",
};
/** Whoever presses on sooner has not looked at the screen in between. */
export const LOOK_UP_MS = 600;
/** Browsers give this code to a key that the keyboard has used itself. */
const USED_CODE = 229;

/**
 * A key that is held down a little long is pressed again and again, wherever the focus is by then. In
 * these parts of the page, which a selector names, it presses only what it was meant for, and that once.
 * And only the field itself hears a key that was for its word.
 */
export function ignoreStrayKeys(parts: string): void {
  let meant: EventTarget | undefined;
  const check = (event: KeyboardEvent) => {
    const [target] = event.composedPath();
    if (!event.repeat) meant = target;
    if (!(target instanceof HTMLElement) || !target.closest(parts)) return;
    // Editors listen there. It is added once, however often.
    if (isForWord(event)) target.addEventListener("keydown", keep);
    const goesOn = PRESSING[event.key];
    if (!event.repeat || !goesOn) return;
    if (target === meant && target.matches(goesOn)) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  addEventListener("keydown", check, true);
  ignoreTypedAnswers(parts);
}

/** A message that comes over a field by itself is not answered by who goes on typing there. */
function ignoreTypedAnswers(parts: string): void {
  /** The last letter, and all that lay around its field. */
  let last: { readonly around: readonly EventTarget[]; readonly at: number } | undefined;
  const isTypedOn = (event: Event) => {
    const { timeStamp: at } = event;
    const [target] = event.composedPath();
    const dialog = target instanceof Element && target.closest(`:is(${parts}) dialog`);
    if (!last || !dialog || last.around.includes(dialog)) return false;
    return at - last.at <= LOOK_UP_MS;
  };
  const checkKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    const around = event.composedPath();
    const [field] = around;
    if (field instanceof Element && field.matches(FIELDS)) {
      // The keyboards of phones don't name their letters.
      last = key.length === 1 || isForWord(event) ? { around, at } : undefined;
      return;
    }
    if (!last || !isTypedOn(event)) return;
    last = { ...last, at };
    // Escape is for no text. Others may still have a use for these, such as a grid with an open figure.
    if (key === "Enter" || key === " ") event.preventDefault();
  };
  const checkPress = (event: PointerEvent) => {
    // The keyboard of a phone has gone by then, and the thumb meets what lies there. Whoever goes on
    // tapping has seen it. So has a mouse.
    if (event.pointerType === "touch" && isTypedOn(event)) ignoreRelease();
    else last = undefined;
  };
  addEventListener("keydown", checkKey, true);
  addEventListener("pointerdown", checkPress, true);
}

function keep(event: KeyboardEvent): void {
  if (isForWord(event)) event.stopPropagation();
}

/**
 * Whether a key was for the word that is being written, as in Japanese: Enter takes it, Escape gives it
 * up, arrows choose. Safari tells of such an Enter when the word has ended. `isComposing` says something
 * else: keyboards on the screen keep each word open, and their Enter is for the page.
 */
export function isForWord({ keyCode }: Pick<KeyboardEvent, "keyCode">): boolean {
  return keyCode === USED_CODE;
}
