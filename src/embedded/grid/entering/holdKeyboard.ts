import { isFocusLost, isReachable } from "../../../shared/ui/focus.ts";
import type { Entering } from "./Entering.ts";

/** The press that brings a window back to the front comes so soon after it. */
const RETURN_MS = 300;
const WINDOWS = "dialog, [role=dialog], [role=alertdialog], [aria-modal=true]";

/** Nothing else on the page has the keyboard, or only the grid around the field. */
export function hasFreeKeyboard(field: HTMLElement): boolean {
  return isFocusLost() || gridAround(field).contains(document.activeElement);
}

/**
 * Until the returned function is called, what is typed goes to a field, and its user ends it by a key or a
 * press elsewhere. Whatever else takes the keyboard for a while, such as another window, a message or a
 * mask, only interrupts: keys that are for nobody then are for the field.
 */
export function holdKeyboard(
  field: HTMLInputElement,
  entering: Entering,
  onLeft: () => void,
): () => void {
  const hold = new AbortController();
  const listening = { capture: true, signal: hold.signal };
  let isPressed = false;
  let returnedAt = Number.NEGATIVE_INFINITY;

  /** A message that has come over the page is answered, or somebody comes back from another window. */
  const isElsewhere = (target: Element) => {
    const isReturning = performance.now() - returnedAt < RETURN_MS;
    if (isReturning && !gridAround(field).contains(target)) return false;
    const over = target.closest(WINDOWS);
    return target !== field && (!over || over.contains(field));
  };
  const onMouseDown = ({ target }: Event) => {
    isPressed = target instanceof Element && isElsewhere(target);
    setTimeout(() => {
      isPressed = false;
    });
    const isLeft = document.activeElement !== field && hasFreeKeyboard(field);
    if (isPressed && isLeft) entering.finish();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.isComposing || !hasFreeKeyboard(field)) return;
    field.focus({ preventScroll: true });
    event.stopPropagation();
    // Behind a mask, a field gets no keys of its own.
    if (press(event, entering) || (!isReachable(field) && add(event, entering))) {
      event.preventDefault();
    }
    if (!entering.entry) onLeft();
  };

  document.addEventListener("mousedown", onMouseDown, listening);
  document.addEventListener("keydown", onKeyDown, listening);
  // A press that leaves the keyboard where it is, as on a scrollbar, ends nothing.
  field.addEventListener("blur", () => isPressed && entering.finish(), listening);
  addEventListener(
    "focus",
    ({ target }) => {
      if (target === window) returnedAt = performance.now();
    },
    { signal: hold.signal },
  );
  return () => hold.abort();
}

/** Tells whether the key does something, or is not to. */
function press({ key, ctrlKey, metaKey }: KeyboardEvent, entering: Entering): boolean {
  if (key === "Escape") entering.giveUp();
  else if (key === "Enter" || key === "Tab") entering.finish();
  else return /^\p{L}$/u.test(key) && !ctrlKey && !metaKey;
  return true;
}

function add({ key, ctrlKey, metaKey }: KeyboardEvent, entering: Entering): boolean {
  if (ctrlKey || metaKey) return false;
  if (key === "Backspace") entering.type(entering.text.slice(0, -1));
  else if (key.length === 1) entering.type(entering.text + key);
  return true;
}

function gridAround(field: Element): Element {
  return field.parentElement ?? field;
}
